import type { Vector3 } from 'three';
import type { SceneObject } from '../../kernel/geometry/contracts';
import type { IntersectionPlane } from '../../kernel/geometry/intersectionPlane';

/** Why a dragged shape could not become an outline, or that it is becoming one. */
export const FLAT_SHAPE = { earlierDropRuns: 0, tooComplex: 1, wrongPlane: 2, started: 3 } as const;
export type FlatShapeAnswer = (typeof FLAT_SHAPE)[keyof typeof FLAT_SHAPE];

/** What the boxes beside the pointer say when it rests on them. */
export interface LabelsTooltips {
  label1Tooltip: string;
  label2Tooltip: string;
  pointLabeltooltip: string;
}

/** The drawing that is being made: shapes dropped into it become flat outlines. */
export interface DrawingService {
  /** Selects the points of the drawing that lie inside all the planes. */
  pickPoints(planes: readonly IntersectionPlane[]): void;
  getBasicDrawingVisiblePlanes(): IntersectionPlane[];
  /** Remembers the drawing as it is before a drop. */
  newDNDStarted(): void;
  canceledDND(): void;
  /** Makes the drop one step of the drawing. */
  dndCompleted(): void;
  convertToFlatShape(shape: SceneObject, plane?: IntersectionPlane, onDone?: () => void): FlatShapeAnswer;
  /** Snaps the point, keeps the outline inside the grid, and moves it there. */
  updateShapePosition(position: Vector3, skipSnap?: boolean): void;
  mouseReleased(): Promise<void>;
  /** One record for as long as the page lives; it changes in place. */
  getLabelsTooltips(): LabelsTooltips;
}

declare module '../core/services' {
  interface ServiceMap {
    drawingService: DrawingService;
  }
}
