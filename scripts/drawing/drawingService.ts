import type { Vector3 } from 'three';
import type {
  DrawingModeId,
  DrawingParameters,
  DrawingSnapSettings,
  DrawingSymmetrySettings,
  LabelName,
  LabelTip,
  MeasuredValue,
} from '../../kernel/drawing/contracts';
import type { DrawingPlane, DrawingPlaneType } from '../../kernel/drawing/drawingPlane';
import type { ParsedFont } from '../../kernel/drawing/typeface';
import type { SceneObject } from '../../kernel/geometry/contracts';
import type { IntersectionPlane } from '../../kernel/geometry/intersectionPlane';
import type { Profile } from '../../kernel/geometry/profile';

/** Why a dragged shape could not become an outline, or that it is becoming one. */
export const FLAT_SHAPE = { earlierDropRuns: 0, tooComplex: 1, wrongPlane: 2, started: 3 } as const;
export type FlatShapeAnswer = (typeof FLAT_SHAPE)[keyof typeof FLAT_SHAPE];

/** What the boxes beside the pointer say when it rests on them. */
export interface LabelsTooltips {
  label1Tooltip: string;
  label2Tooltip: string;
  pointLabeltooltip: string;
}

export type DrawingKey = 'tab' | 'esc' | 'return';

/** The planes that the two sketch tools draw on; each tool has a list of its own. */
export interface DrawingPlanesMembers {
  /** The live list. */
  getDrawingPlanes(): DrawingPlane[];
  getSortedDrawingPlanes(): DrawingPlane[];
  getBasicDrawingPlanes(): DrawingPlane[];
  getSortedBasicDrawingPlanes(): DrawingPlane[];
  /** After any change of the list: the drawing takes the new planes, and panels refresh. */
  updateDrawingPlanes(isFreehand?: boolean): void;
  updatePlanesVisibility(isFreehand?: boolean): void;
  addCustomPlane(first: Vector3, second: Vector3, third: Vector3, isFreehand?: boolean): void;
  addPlane(isFreehand: boolean, position: number): void;
  removePlane(position: number, isFreehand?: boolean): void;
  changePlaneType(position: number, type: DrawingPlaneType, isFreehand?: boolean): void;
  updatePlaneRotation(isFreehand: boolean, id: string): void;
  updatePlanesOffset(isFreehand: boolean, id: string): void;
  updatePlaneMap(isFreehand?: boolean): void;
  isAnyPlaneVisible(isFreehand?: boolean): boolean;
  resetDrawingPlanes(): void;
}

/** What both sketch tools ask of their drawing; without one, nothing happens. */
export interface RunningDrawingMembers {
  enableDrawingEvents(isFreehand?: boolean): void;
  pressedButtonHandler(key: DrawingKey, isFreehand?: boolean): void;
  cancelCurrentStroke(isFreehand?: boolean): void;
  undoRedoUsed(isFreehand?: boolean): void;
  /** The visible objects, which are drawn on and snapped to. */
  setIntersectionArray(isFreehand?: boolean): void;
  setSnapSettings(isFreehand: boolean, settings: DrawingSnapSettings): void;
  setSymmetrySettings(isFreehand: boolean, settings: DrawingSymmetrySettings, dropsStroke?: boolean): void;
  setFont(isFreehand: boolean, id: string): void;
  getLastUsedFont(isFreehand: boolean): string;
  setShiftButtonStatus(isPressed: boolean, isFreehand?: boolean): void;
  updatePlanesDimensions(): void;
  updateUnits(): void;
  updateOrientation(): void;
  updateDrawingDefaultColor(isFreehand?: boolean): void;
  updateCamera(isFreehand?: boolean): void;
  invokeMouseClickFromTutorialAutoPlaying(isFreehand?: boolean): void;
  invokeMeasureValueTypeInFromTutorialAutoPlaying(isFreehand?: boolean): void;
  /** One record for as long as the page lives; it changes in place. */
  getLabelsTooltips(): LabelsTooltips;
  changeLabelTooltip(label: LabelName, tip: LabelTip, value: MeasuredValue): void;
}

/** The sketch in space, which writes each stroke into an object of the scene. */
export interface SketchMembers {
  startDrawing(
    parameters: DrawingParameters,
    snapSettings: DrawingSnapSettings,
    symmetrySettings: DrawingSymmetrySettings,
  ): void;
  stopDrawing(): void;
  pauseDrawing(): void;
  resumeDrawing(): void;
  setDrawingMode(mode: DrawingModeId, toolName: string): void;
  setParameters(parameters: DrawingParameters, changedName?: string, value?: unknown, keepsStroke?: boolean): void;
  showArcDrawingLabels(type: DrawingParameters['type']): void;
  enableDrawOnObjectMode(): void;
  disableDrawOnObjectMode(): void;
  changeColor(color: unknown): void;
  getActiveProfile(): Profile | null;
  /** One selected sketch is drawn on; otherwise the next stroke begins a new one. */
  activeProfileNeedsUdpate(): void;
  updateVertexVisualization(): void;
  updateActiveProfileHelperPoint(): void;
  updatePrevDataFromGeometry(): void;
}

/** The flat drawing, whose outlines become objects when it is applied. */
export interface FreehandMembers {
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
}

export interface DrawingFontsMembers {
  /** The new font's id, false when it is there already. */
  addCustomFont(font: ParsedFont): Promise<string | false>;
  removeCustomFont(id: string): Promise<void>;
}

/** The engine behind the two sketch tools. */
export interface DrawingService
  extends DrawingPlanesMembers,
    RunningDrawingMembers,
    SketchMembers,
    FreehandMembers,
    DrawingFontsMembers {}

declare module '../core/services' {
  interface ServiceMap {
    drawingService: DrawingService;
  }
}
