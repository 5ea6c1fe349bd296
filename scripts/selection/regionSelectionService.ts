import type { SceneObject } from '../../kernel/geometry/contracts';
import type { RegionPickingModeName, RegionSelectionToolMode } from '../tools/regionPickingModes';

/** Every id list of the region selection, copied. */
export interface RegionSelectionIds {
  vertices: number[];
  edges: number[];
  arcs: number[];
  splines: number[];
  polygons: number[];
  faces: number[];
  materials: number[];
}

export type RegionKind = 'part' | 'material' | 'polygon' | 'face' | 'edge' | 'spline' | 'arc' | 'vertex';
/** What the selection cube's middle button picks. */
export type FacePickingKind = 'face' | 'polygon' | 'material';

/** Picks parts of one object: faces, edges, vertices and so on, one way of picking at a time. */
export interface RegionSelectionService {
  populatePickingModes(modes: Readonly<Record<RegionPickingModeName, RegionSelectionToolMode>>): void;
  resetPickingModesSettings(): void;
  populateChangeSelectionCubeHoverFunction(change: (mode: RegionPickingModeName) => void): void;
  populateToggleSelectionCubeActivity(toggle: (active: boolean) => void): void;
  populateToggleFacePolygonSelectionCubeHover(toggle: (kind: FacePickingKind) => void): void;
  getActiveMaterialPolygonFaceMode(): FacePickingKind;
  setActiveMaterialPolygonFaceMode(kind: FacePickingKind): void;

  /** Asks the tutorial and the tool in use first. */
  trySetPickingMode(
    mode: RegionPickingModeName,
    broadcast?: boolean,
    kind?: FacePickingKind,
    onDone?: (isSwitched: boolean) => void,
  ): void;
  setPickingMode(mode: RegionPickingModeName, broadcast?: boolean): void;
  getActivePickingMode(): RegionSelectionToolMode | undefined;
  getActivePickingModeName(): RegionPickingModeName;
  getPickingModeByName(mode: string): RegionSelectionToolMode | undefined;
  isPickingModePaused(): boolean;
  pickingModePauseState(paused: boolean): boolean;
  toggleVertexVisibility(mode?: RegionPickingModeName): void;

  hasSelection(): boolean;
  getSelectionContainer(): SceneObject | undefined;
  getAllSelectionIds(): RegionSelectionIds;
  getSelectionIds(): number[];
  getSelectionSize(): number;
  areAllElementsSelected(): boolean;
  clearHighlight(): void;
  clearLoopSelection(): void;

  selectRegion(object: SceneObject, ids: readonly number[], kind: RegionKind): unknown;
  deselectRegion(ids: readonly number[], kind: RegionKind): unknown;
  deselectRegions(keepTransform?: boolean): void;
  clearSelection(): void;
  inverseSelection(): void;
  selectAllRegionsByActivePickingMode(): void;
  updateSelection(): void;
  updateSelectionStates(): void;

  handlePartSelection(...args: unknown[]): unknown;
  handleMaterialSelection(...args: unknown[]): unknown;
  handlePolygonSelection(...args: unknown[]): unknown;
  handleFaceSelection(...args: unknown[]): unknown;
  handleEdgeSelection(...args: unknown[]): unknown;
  handleVertexSelection(...args: unknown[]): unknown;
}

declare module '../core/services' {
  interface ServiceMap {
    regionSelectionService: RegionSelectionService;
  }
}
