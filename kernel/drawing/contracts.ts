import type { Object3D, Vector3 } from 'three';
import type { Mesh, ProfileArc, ProfileVertex, SceneObject } from '../geometry/contracts';
import type { IntersectionPlane } from '../geometry/intersectionPlane';
import type { PathSet } from '../profile/outlines/paths';
import type { PreviewHelper } from '../scene/previewHelper';

export type DrawingModeId =
  | 'brushDrawing'
  | 'lineDrawing'
  | 'splineDrawing'
  | 'arcDrawing'
  | 'textDrawing'
  | 'circleDrawing'
  | 'rectangleDrawing'
  | 'ellipseDrawing'
  | 'donutDrawing'
  | 'updateDrawing';

export type ArcType = '1point' | '2point' | '3point';

/** What a point was moved onto; the middle of an edge counts as a vertex. */
export type SnapKind = 'none' | 'vertex' | 'edge';

/** What the pointer is over, in the scene. */
export interface DrawingHit {
  point: Vector3;
  object: Object3D;
  /** In the object's own frame; sketches have no faces. */
  face?: { normal: Vector3 } | null;
  distance: number;
  /** Which of many alike, when the object draws them in one go. */
  instanceId?: number;
}

/** Lengths in millimetres, angles in degrees. */
export interface DrawingSnapSettings {
  autoPrecision: boolean;
  decimalPrecision: number;
  autoAnglePrecision: boolean;
  anglePrecision: number;
  snapToActiveProfile: boolean;
  snapToAllProfiles: boolean;
  snapToObjects: boolean;
  snapToGridVertices: boolean;
  /** What lies near wins over the steps. */
  overrideStepSize: boolean;
}

export interface DrawingSymmetrySettings {
  symmetry: boolean;
  symmetryAxis: 'x' | 'y' | 'z';
}

/** The values of the active tool; each mode reads its own. */
export interface DrawingParameters {
  erase?: boolean;
  measurements?: boolean;
  edges?: number;
  points?: number;
  smoothness?: number;
  text?: string;
  textAlign?: string;
  /** Of the brush. */
  width?: number;
  cornerStyle?: string;
  /** Of the pattern that strokes show. */
  svgScale?: number;
  type?: ArcType;
}

/** Where a stroke goes: the plane it lies in, and whether it erases. */
export interface StrokePlace {
  plane: IntersectionPlane;
  isErasing?: boolean;
  /** It belongs to the mirror image, from which no stroke goes on. */
  isMirrored?: boolean;
  /** Strokes are laid onto this surface. */
  surface?: DrawingSurface;
  /** Points of the shape were typed: vertices nearby don't draw it. */
  isTyped?: boolean;
  /** The outlines with fewer points: to be drawn in their place, unless that changes what they cover. */
  thinned?: PathSet;
}

export interface DrawingSurface {
  mesh: Mesh;
  /** The side of the mesh that is drawn on, in the scene. */
  normal: Vector3;
}

/**
 * What the modes write into: the sketch in the scene, or the content of a freehand drawing. Points come in scene
 * coordinates; stored vertices are in the target's own.
 */
export interface DrawingTarget {
  /** Turns a stored point into scene coordinates, in place. */
  toScene(point: Vector3): Vector3;
  /** The other way, in place. */
  toLocal(point: Vector3): Vector3;
  /** A stored vertex near the point, or a mere place to snap to, which has no `_ID`. */
  checkForCloseVertex(point: Vector3, tolerance: number, place: StrokePlace): ProfileVertex | Vector3 | undefined;
  addVertex(point: Vector3, place: StrokePlace): ProfileVertex;
  /** Joins two stored vertices; those that are joined already stay so. */
  addEdge(firstId: number, secondId: number, place: StrokePlace): void;
  addSpline(smoothness: number, place: StrokePlace): void;
  addSplineVertex(vertex: ProfileVertex, place: StrokePlace): void;
  /** The vertices of the spline in progress, in the scene. */
  getSplinePoints(): Vector3[];
  addSymmetricalSpline(smoothness: number, place: StrokePlace): void;
  addSymmetricalSplineVertex(vertex: ProfileVertex, place: StrokePlace): void;
  /** Takes the arc with its centre and points in the scene. */
  addArc(arc: ProfileArc, place: StrokePlace): void;
  /**
   * Closed outlines in the coordinates of the plane, with their mirror images while symmetry is on. False when some lie
   * partly beside the surface, where they stay open.
   */
  addShapes(outlines: PathSet, place: StrokePlace): boolean;
  /** The chain of points has ended: the next one begins anew. */
  resetPrevPointsData(): void;
}

/** What a hover found under the pointer, after snapping and steps. */
export interface Cursor {
  point: Vector3;
  snap: SnapKind;
  isPressed: boolean;
}

/**
 * By the distance from the last point, or around the point before it; by the width beside the line through both, or half
 * of it; or each coordinate by itself.
 */
export type StepKind = 'length' | 'aroundFirst' | 'width' | 'halfWidth' | 'coordinates';

/** What a drag with the pointer adds: a trail of points, or the size of the shape that the press began. */
export type DragKind = 'none' | 'trail' | 'size';

/** One way of drawing. The drawing passes it processed points; the labels pass it typed values. */
export interface DrawingMode extends Object3D {
  /** Ends of the stroke in progress, in the coordinates of the target. */
  _lastPoint: Vector3 | null;
  _prevPoint: Vector3 | null;
  _lastSymmetricalPoint: Vector3 | null;
  /** The stroke stays in the plane of its first point. */
  readonly _keepPlane: boolean;
  /** In the scene: the plane of the stroke turns about it with the surface under the pointer, until the last click. */
  readonly planePivot: Vector3 | undefined;
  /** The next point takes angle steps and the Shift lock. */
  _allowAnglePrecision: boolean;
  readonly dragKind: DragKind;
  /** How steps of length count for the next point. */
  readonly steps: StepKind;
  /** Whether a press begins an undoable stroke: always, or only with the first point of a shape. */
  readonly beginsStroke: boolean;

  activate(): void;
  /** Drops or completes what is pending, and hides preview and labels. */
  deactivate(): void;
  /** Forgets points, stroke and preview. */
  clear(): this;
  updatePreview(): void;
  hidePreview(): void;
  /** Without a cursor the preview is drawn again where it was. */
  showPreview(cursor?: Cursor): void;
  /** Adds a point; a drag adds points that are no presses. */
  draw(point: Vector3, isPress: boolean, snap: SnapKind): void;
  /** The press, or the Enter key, has ended. */
  finish(): void;
  cancelCurrentStroke(): void;
  /** Lengths in millimetres, angles in degrees. */
  handleLabel1Update(value: number | undefined): void;
  handleLabel2Update(value: number | undefined): void;
  /** Commits what is typed or shown. */
  handleKeyboardEnter(): void;
  /** Shows which labels take values now. */
  refreshLabels(): void;
  /** The same of the length and the angle alone; the focus stays where it is. */
  showMeasurements(): void;
}

/** A place on the canvas; the drawing only passes it on and compares it. */
export interface PointerPlace {
  readonly clientX: number;
  readonly clientY: number;
}

/** What a box beside the pointer is for. */
export type LabelName = 'label1' | 'label2' | 'pointLabel';
export type LabelTip = 'draw1Point' | 'draw2Point' | 'typeIn' | 'typeInPoint' | 'measurementsTogetherWithPoint';
export type MeasuredValue = 'length' | 'angle' | 'radius' | 'bulge' | 'width';

/** What is drawn only from a certain size on. */
export type SmallShape = 'circle' | 'text';

/** A click as a tutorial keeps it: it gives the same stroke from wherever the learner looks. */
export interface DrawnClick {
  point: Vector3;
  /** That of the stroke, from the side that was drawn on. */
  plane: { normal: Vector3; constant: number };
  /** What the pointer was on. Lines have no face, and are met from all sides. */
  met: { object?: Object3D; direction: Vector3 | null; faceNormal: Vector3 | null };
  /** Of the surface at the clicks of the stroke, the latest last. */
  faceNormals: readonly Vector3[];
}

/** A click that a playing tutorial asks for. */
export interface TaughtClick {
  point: Vector3;
  planeNormal: Vector3;
  /** What was clicked, and how its surface lay there and at the clicks before. */
  mesh?: Mesh;
  faceNormals: readonly Vector3[];
}

/** How tutorials take part: while one is recorded each step is told, while one plays only what it awaits counts. */
export interface DrawingTutorial {
  readonly isRecording: boolean;
  readonly isPlaying: boolean;
  canTypeInto(labelId: string): boolean;
  typed(labelId: string, value: number): void;
  recordTyped(labelId: string, caption: string, value: number): void;
  /** A straight one was locked by Shift. */
  recordClick(click: DrawnClick, action: string, isStraight: boolean): void;
  recordEscape(): void;
  /** The click that is awaited, when the pointer is on its mark; without a place, whatever the pointer does. */
  findClick(place?: PointerPlace): TaughtClick | undefined;
  clicked(point: Vector3): void;
}

/** What a drawing needs of the program around it. */
export interface DrawingHost {
  readonly preview: PreviewHelper;
  readonly tutorial: DrawingTutorial;
  /** Nearest first, in the given objects alone. */
  intersect(place: PointerPlace, objects: readonly Object3D[]): DrawingHit[];
  /** What the hand may have missed by a few pixels, the nearest to the place first. */
  intersectBeside(place: PointerPlace, objects: readonly SceneObject[]): Iterable<DrawingHit>;
  /** Which way the user looks at the point. */
  getViewDirection(point: Vector3): Vector3;
  moveRulersTo(point: Vector3): void;
  scalePreviewToCamera(): void;
  changeLabelTooltip(label: LabelName, tip: LabelTip, value: MeasuredValue): void;
  /** Nothing was drawn, since the radius or the length has to be more than this. */
  tellSmallest(shape: SmallShape, limit: number): void;
  /** A part of the shape lies beside the object, and was left out. */
  tellCutOff(): void;
  /** Blocks the page while strokes are laid onto a surface; the user hears of a failure. */
  runWrapping(work: () => void | Promise<void>): Promise<void>;
}

/** What a drawing tells the tool that runs it. */
export interface DrawingListener {
  strokeStarted(): void;
  strokeCompleted(): void;
  /** What was begun is let go: there is nothing that an undo would have to end first. */
  strokeDropped(): void;
  /** A write threw half way: the sketch is to be as before the stroke. The host tells of failures of its own. */
  strokeFailed(error: unknown, isTold?: boolean): void;
  optionBlockedByTutorial(): void;
  snappedToComplexObject(): void;
}
