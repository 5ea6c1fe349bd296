import type { PlaneName } from '../../kernel/scene/planes';

export type OrientationMode = 'XZY' | 'XYZ';

/** A reference image as the grid settings keep it. */
export interface ReferenceImageSettings {
  plane: string;
  scale: number;
  x: number;
  y: number;
  z: number;
  rotation: number;
  isVisible: boolean;
  isLocked: boolean;
  id: string;
  name: string;
  /** Percent. */
  opacity: number;
}

/** The workspace settings, stored with every scene and in the panel settings "gridSettings". */
export interface GridSettings {
  show: {
    lines: boolean;
    colors: boolean;
    measurements: boolean;
    labels: boolean;
    pfront: boolean;
    ptop: boolean;
    pright: boolean;
  };
  /** Edge of the workspace cube. */
  size: number;
  step: number;
  viewports: number;
  /** Six hexadecimal digits per plane. */
  planeColor: Record<PlaneName, string>;
  lineColor: Record<PlaneName, string>;
  envColor: string;
  /** Percent, as is `intensity`. */
  opacity: number;
  intensity: number;
  orientationMode: OrientationMode;
  themeMode: string;
  applyThemeModeToGrid: boolean;
  applyThemeModeToBackground: boolean;
  positionCubeMode: string | null;
  referenceImages: Record<string, ReferenceImageSettings>;
  selectionColor: string;
  highlightColor: string;
  wireframeColor: string;
  backFaceColor: string;
  envMap: string;
  environmentMaps?: EnvironmentMapSettings;
}

export interface EnvironmentMapSettings {
  environmentMapUsed: boolean;
  currentEnvironmentMapName: string;
}
