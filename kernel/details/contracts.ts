import type { Object3D, Vector3 } from 'three';
import type { KernelHit, ProfileGeometry, SceneObject } from '../geometry/contracts';
import type { SlotArrays } from '../mesh/parts/faceSubsets';
import type { PlacedVertex } from './crossings';
import type { MeshArrays } from './meshArrays';
import type { AlphaData } from './offsets';
import type { DetailsPreview } from './preview';

/** What the panel of Add Details sets, under the names that lessons keep. */
export interface DetailSettings {
  addRemoveMode: 'add' | 'remove' | 'collapse';
  edgeVertexMode: 'face' | 'edge' | 'vertex';
  edgeMode: 'drag' | 'draw';
  /** Each dragged edge gets a twin on the other side. */
  offset: boolean;
  loopFinding: boolean;
  ringFinding: boolean;
  useSelectionOnly: boolean;
  basedOn: 'length' | 'percentage';
  autoPrecision: boolean;
  minStepSize: number;
  autoAnglePrecision: boolean;
  minAngleStep: number;
  /** Which of two collapsed vertices moves. */
  moveOption: 'start' | 'end' | 'both';
  removeMode: 'face' | 'edge' | 'vertex';
  removeModeProfile: 'edge' | 'vertex';
  keepObjectManifold: boolean;
  /** What stays between two collapsed vertices. */
  offsetValue: number;
  segmentsAmountValue: number;
  automaticPathFinding: boolean;
  snapToAllObjects: boolean;
  snapToNeighbors: boolean;
}

export const DEFAULT_SETTINGS: Readonly<DetailSettings> = {
  addRemoveMode: 'add',
  edgeVertexMode: 'edge',
  edgeMode: 'drag',
  offset: false,
  loopFinding: false,
  ringFinding: false,
  useSelectionOnly: false,
  basedOn: 'length',
  autoPrecision: false,
  minStepSize: 5,
  autoAnglePrecision: false,
  minAngleStep: 15,
  moveOption: 'start',
  removeMode: 'edge',
  removeModeProfile: 'edge',
  keepObjectManifold: true,
  offsetValue: 0,
  segmentsAmountValue: 1,
  automaticPathFinding: false,
  snapToAllObjects: false,
  snapToNeighbors: false,
};

/** What the points of a drawn face are drawn to. */
export interface SnapSettings {
  snapToGuides: boolean;
  snapToVertices: boolean;
  snapToProfiles: boolean;
}

/** What the pointer meets. A lesson names the edge or vertex itself; else the nearest one is taken. */
export interface DetailHit extends Partial<Omit<KernelHit, 'point'>> {
  /** In the scene. */
  point: Vector3;
  vertexId?: number;
  /** Of a marker on a vertex. */
  index?: number;
  /** What a lesson has measured stands in for the place of the pointer. */
  alphaData?: AlphaData;
}

/** Nearest first. The lists beside `object` are asked for by the operation. */
export interface DetailHits {
  object: readonly DetailHit[];
  guides?: readonly DetailHit[];
  profiles?: readonly DetailHit[];
  vertexPoints?: readonly DetailHit[];
  allObjects?: readonly DetailHit[];
}

/** What an operation wants to know beside the edited object. */
export type FurtherHits = Exclude<keyof DetailHits, 'object'>;

/** New vertices that a typed distance moves along the sides on which they lie. */
export interface LengthTarget {
  kind: 'length';
  vertexData: (PlacedVertex & {
    /** Of a sketch: the sine of the angle between the side and the dragged edge. */
    sinValue?: number;
    /** Of a sketch, when it slides on no side: its way for a distance of 1. */
    offset?: Vector3;
  })[];
  halfLimit?: boolean;
}

/** The end of a drawn edge, which a typed angle moves along the edge that it lies on. */
export interface AngleTarget {
  kind: 'angle';
  /** Its start. */
  center: Vector3;
  /** Unit vectors at the start: along the edge that the angle is read from, and across it. */
  along: Vector3;
  across: Vector3;
  /** In degrees. */
  min: number;
  max: number;
  vertexId: number;
  edgeA: number;
  edgeB: number;
  segmentVertexIds: number[];
}

export type TypedTarget = LengthTarget | AngleTarget;

export interface MovedVertex {
  vertexId: number;
  /** In the object's own space. */
  place: Vector3;
}

/** What becomes of the object, computed without touching it. */
export interface Edit {
  mesh?: MeshArrays;
  /** When faces went, the slots that are left. */
  slots?: SlotArrays;
  profile?: ProfileGeometry;
  targets?: TypedTarget[];
  /** What becomes of a sketch when a typed value moves the new vertices. */
  redraw?(moved: readonly MovedVertex[]): SketchEdit | undefined;
  /** Edges between these vertices come out selected. */
  selectedEdges?: [number, number][];
}

export interface SketchEdit extends Edit {
  profile: ProfileGeometry;
}

/** Names of the texts that tell why nothing was done. */
export type DetailWarning = 'exists' | 'notRemovable' | 'notDrawable' | 'notCollapsible' | 'arc' | 'spline';

/** What is shown in the measurement label after a stroke; with a maximum the user may type another value. */
export interface MeasuredValue {
  value: number;
  max?: number;
}

/** What the user did, for a lesson that is recorded or played. Ids are those before the change. */
export interface LessonStep {
  /** A click on a place, a click on an element, or the drag of one. */
  kind: 'click' | 'clickDetail' | 'drag';
  /** That the step is about; the edited one when absent. */
  object?: SceneObject;
  /** In the scene. */
  point: Vector3;
  /** Of a click: beside all objects, on a guide line. */
  isOnGuide?: boolean;
  detailType?: 'vertex' | 'edge' | 'spline' | 'arc' | 'face';
  data: Record<string, unknown>;
  purpose: string;
}

/** One change of the object: one step of the tool's history. */
export interface Stroke {
  work: 'adding' | 'removing' | 'collapsing';
  /** Nothing when the edit can't be made. */
  edit(): Edit | undefined;
  refusal: DetailWarning;
  measured?: MeasuredValue;
  lesson: LessonStep;
  /** The user reads how many elements have gone. */
  tellsCounts?: boolean;
  /** The object has changed. */
  done?(): void;
}

/** The edges that are picked on the object, and what lights up under the pointer. */
export interface DetailMarks {
  highlightEdge(edge: number): void;
  highlightVertex(vertex: number): void;
  clear(): void;
}

/** The measurement label beside the pointer. */
interface MeasureLabel {
  show(kind: string, caption: string): void;
  hide(): void;
  enable(): void;
  disable(): void;
  focus(): void;
  setMin(value: number): void;
  setMax(value: number): void;
  setValue(value: number): void;
}

/** What the editor gives to the controller. */
export interface DetailsSurroundings {
  readonly object: SceneObject;
  readonly label: MeasureLabel;
  readonly marks: DetailMarks;
  readonly preview: DetailsPreview;
  /** The width of the workspace. */
  readonly gridSize: number;
  captionOf(kind: 'length' | 'angle'): string;
  warn(warning: DetailWarning): void;
  /** One of several clicks that make a stroke. */
  noteClick(step: LessonStep): void;
  /** Runs the edit, puts its result in place and records it. */
  run(stroke: Stroke): Promise<void>;
  /** While set, the next undo only drops what was begun. */
  setCancelToolPreviewOnUndo(isPending: boolean): void;
}

/** What operations share: the surroundings, and the settings of the panel. */
export interface DetailsDesk extends DetailsSurroundings {
  readonly settings: Readonly<DetailSettings>;
  readonly snapSettings: Readonly<SnapSettings>;
}

/** What the pointer does in one mode of the tool. It draws previews, and changes the object by strokes only. */
export interface EditOperation {
  readonly furtherHits?: readonly FurtherHits[];
  /** What the pointer is followed on while it drags; the object itself when absent. */
  readonly dragSurface?: Object3D;
  /** The marker of the first pick stays while the pointer is elsewhere. */
  readonly keepsFirstMarker?: boolean;
  activate?(): void;
  preview(hits: DetailHits, isDragging: boolean): void;
  onMouseDown?(hits: DetailHits): void;
  stroke(hits: DetailHits): Promise<void> | void;
  /** Enter ends the typing only, not what was begun. */
  readonly keepsOnReturn?: boolean;
  /** For what is not in the object yet. */
  takeTypedValue?(value: number): void;
  /** Drops what was begun. */
  clean?(): void;
}
