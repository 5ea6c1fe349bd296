/*
 * Turns the pointer's moves into strokes on planes, stores them in a FreehandContent and takes the
 * snapshots that undo works with. Hovering lays the drawing plane on what is under the pointer,
 * but an open stroke keeps its plane; in the mode updateDrawing the pointer goes to UpdateDrawing
 * instead. beginDrawingStroke must run before anything is written, since takeStroke and
 * revertStroke go back to the snapshot it keeps. restoreSnapshot swaps the content and takes up an
 * unfinished path again if the mode, erasing and the mirror axis agree.
 */
import { type Object3D, Vector3 } from 'three';
import type { ProfileVertex, SceneObject } from '../../geometry/contracts';
import type { IntersectionPlane } from '../../geometry/intersectionPlane';
import { simplifyPaths } from '../../profile/outlines/clip';
import type { PathSet } from '../../profile/outlines/paths';
import type { ViewCamera } from '../../scene/viewCamera';
import type { DrawingHit, DrawingHost, DrawingListener, DrawnClick, PointerPlace } from '../contracts';
import { Drawing } from '../drawing';
import type { LabelFields } from '../drawingLabels';
import type { DrawingPlane } from '../drawingPlane';
import type { FillPattern } from '../fillPattern';
import { isStored } from '../modes/baseMode';
import { CircleDrawing } from '../modes/circleDrawing';
import { LineDrawing } from '../modes/lineDrawing';
import { PathMode } from '../modes/pathMode';
import { SplineDrawing } from '../modes/splineDrawing';
import { TextDrawing } from '../modes/textDrawing';
import { DonutDrawing, ElipseDrawing, RectangleDrawing } from '../modes/threePointShapes';
import { BrushDrawing } from './brushDrawing';
import { FreehandContent } from './freehandContent';
import type { BrushState, ChainPoint, ChainState, DrawingSnapshot } from './snapshot';
import { UpdateDrawing } from './updateDrawing';

const SAME_PLANE = 0.05;
/**
 * Compared with the cosine between unit normals: 1 - 0.0001 allows a tilt of about 0.8 degrees.
 */
const SAME_DIRECTION = 1e-4;
/** Where the letters of a pattern have their tops: up, and on the floor at the back. */
const PAGE_TOP = new Vector3(0, 1, -0.01);

/**
 * The two kinds of state are told apart by this one key, so a ChainState must not get a field of
 * that name.
 */
const isBrushState = (state: BrushState | ChainState): state is BrushState => 'strokes' in state;

/**
 * Keeps the coordinates as a copy, and the id only of a vertex that is in a list, so that
 * #continueFrom can find that vertex again. Null stays null.
 */
const describe = (point: Vector3 | null): ChainPoint | null =>
  point && { at: point.toArray(), ...(isStored(point) ? { id: point._ID } : {}) };

/** Draws flat shapes on planes; they become objects when the drawing is applied. */
export class FreehandDrawing extends Drawing {
  readonly target = new FreehandContent();
  readonly brush = new BrushDrawing(this, this.target);
  readonly update: UpdateDrawing;
  /** Strokes show this pattern alone. */
  pattern: FillPattern | undefined;
  /** What a recording was like, kept with each stroke. */
  readTutorialData: () => unknown = () => null;
  /** The normal of the stroke's plane, to the side of who draws. */
  readonly #side = new Vector3(0, 1, 0);
  /**
   * Set from the beginning of a stroke until it is taken or reverted.
   */
  #before: DrawingSnapshot | undefined;
  #isBlocked = false;

  constructor(
    host: DrawingHost,
    listener: DrawingListener,
    fields: LabelFields,
    planes: readonly DrawingPlane[],
    getCamera: () => ViewCamera,
  ) {
    super(host, listener, fields, planes, 'brushDrawing');
    this.labels.takesPoints = false;
    this.update = new UpdateDrawing(this, this.target, getCamera);
    // The modes are given this, which exists only once super has returned, so the map is filled
    // here.
    Object.assign(this._modeMap, {
      brushDrawing: this.brush,
      lineDrawing: new LineDrawing(this),
      splineDrawing: new SplineDrawing(this),
      textDrawing: new TextDrawing(this),
      circleDrawing: new CircleDrawing(this),
      rectangleDrawing: new RectangleDrawing(this, true),
      ellipseDrawing: new ElipseDrawing(this),
      donutDrawing: new DonutDrawing(this),
      updateDrawing: this.update,
    });
    this.add(this.target, this.update);
  }

  override fillOutlines(outlines: PathSet, plane: IntersectionPlane): PathSet {
    const own = this.clipOutlines(outlines, plane);
    if (!this.pattern) return own;
    // The sign of y that leads down the page. An upright y axis gives 1 against PAGE_TOP, so down
    // is -1. On the floor the small z part decides: a y axis of (0, 0, 1) gives -0.01, so down is
    // 1.
    const down = plane._dy.dot(PAGE_TOP) > 0 ? -1 : 1;
    // With x to the right and y up, the axes cross towards the viewer, so isSeenMirrored is true
    // and right becomes -(-1) = 1. Seen from behind, x runs to the left and right is -1.
    const right = this.isSeenMirrored ? -down : down;
    return simplifyPaths(this.pattern.clip(own, right, down));
  }

  protected override updateMirror(): void {
    super.updateMirror();
    // The content mirrors regions by itself, so it needs the new mirror once super has settled it.
    this.target.mirror = this.mirror;
  }

  // The pointer

  /** While a shape is dragged over the drawing, the pointer draws nothing. */
  block(): void {
    this.#isBlocked = true;
    this.mode?.hidePreview();
  }

  unblock(): void {
    this.#isBlocked = false;
  }

  override hover(place: PointerPlace): void {
    if (this.#isBlocked) return;
    if (this.#isUpdating) {
      this.update.hover(place);
      return;
    }
    // What is shown under the pointer lies in the plane there.
    const [hit] = this.#isStrokeOpen ? [] : this.host.intersect(place, this.listTargets());
    // Without a hit the plane stays where it was last laid. During an open stroke no hit is looked
    // for at all.
    if (hit) this.choosePlane(hit);
    super.hover(place);
  }

  override press(place: PointerPlace): boolean {
    if (this.#isBlocked) return true;
    return this.#isUpdating ? this.update.press(place) : super.press(place);
  }

  override drag(place: PointerPlace): void {
    if (this.#isUpdating) this.update.drag(place);
    else super.drag(place);
  }

  override release(): void {
    if (this.#isUpdating) this.update.release();
    else super.release();
  }

  /** A stroke begins where the pointer was, or near the origin on a plane that shows when that one is hidden by now. */
  override pressEnter(): void {
    if (this.#isUpdating) return;
    // An open stroke goes on in its plane even if that is hidden by now; only a new one looks for
    // a plane that shows, and gives up when there is none.
    if (!this.#isStrokeOpen && !this.findShownPlane(this._intersectionPlane._center)) {
      const [shown] = this._planesArray;
      if (!shown) return;
      this.#layOn(shown);
      // The point of the plane nearest the origin: a normal of (0, 1, 0) with the constant -5
      // gives (0, 5, 0).
      const point = shown._normal.clone().multiplyScalar(-shown._constant);
      // Puts the preview on the new plane before super begins the stroke, which would otherwise
      // start from a place on the hidden one.
      this.mode?.showPreview({ point, snap: 'none', isPressed: false });
    }
    super.pressEnter();
  }

  override releasedBeside(place: PointerPlace | undefined): void {
    if (this.#isUpdating && place) this.update.releasedBeside(place);
  }

  /** Only while points are being moved. */
  pickPoints(planes: readonly IntersectionPlane[]): void {
    if (this.#isUpdating) this.update.pickPoints(planes);
  }

  // Strokes

  beginDrawingStroke(): void {
    // Taken before the listener hears of the stroke, so nothing that it does in response gets into
    // the earlier state.
    this.#before = this.collectUndoRedoSnapshot();
    this.listener.strokeStarted();
  }

  finishDrawingStroke(): void {
    this.listener.strokeCompleted();
  }

  /** The drawing before and after the latest stroke. */
  takeStroke(): { before: DrawingSnapshot; after: DrawingSnapshot } | undefined {
    const before = this.#before;
    // A stroke can be taken once; a second call gives undefined until another has begun.
    this.#before = undefined;
    return before && { before, after: this.collectUndoRedoSnapshot() };
  }

  /** Takes back what a stroke that failed half way has written. */
  revertStroke(): void {
    if (this.#before) this.restoreSnapshot(this.#before);
    this.#before = undefined;
  }

  /** A step of the drawing where an undo can go on from it. */
  override cancelStroke(tell?: () => void): void {
    // Read in advance, because super may end the chain, and asking again afterwards would leave
    // the stroke begun here unfinished.
    const isChain = this.#chain !== undefined;
    if (isChain) this.beginDrawingStroke();
    super.cancelStroke(tell);
    if (isChain) this.finishDrawingStroke();
  }

  override get lines(): readonly SceneObject[] {
    const { _shape, _eraserShape, _lines, _eraserLines } = this.target;
    return [_shape, _eraserShape, _lines, _eraserLines];
  }

  get isAnythingDrawn(): boolean {
    return !this.target.isEmpty;
  }

  collectUndoRedoSnapshot(): DrawingSnapshot {
    // It may name a plane on which nothing is stored yet, and adds that.
    const prevPointData = this.#readChain();
    return {
      ...this.target.pack(),
      mode: this._mode,
      isErasing: this.parameters.erase === true,
      mirrorAxis: this.mirror?.axis,
      prevPointData,
      selection: this.#isUpdating ? [...this.update._selectedPoints] : [],
      toldSelection: this.update._prevSelectedPoints,
      tutorialData: this.readTutorialData(),
    };
  }

  restoreSnapshot(snapshot: DrawingSnapshot): void {
    const { mode } = this;
    // The mode may hold vertices of the sheets that are about to be replaced, so it lets go of
    // them first.
    mode?.clear();
    this.target.unpack(snapshot);
    if (this.#isUpdating) this.update.updateSelectionFromUndoRedo(snapshot);
    else {
      mode?.updatePreview();
      const isSameWay =
        snapshot.mode === this._mode &&
        snapshot.isErasing === (this.parameters.erase === true) &&
        snapshot.mirrorAxis === this.mirror?.axis;
      // A path goes on only in the way it was drawn. If the user has since changed the mode,
      // erasing or the mirror, the content comes back but the next point begins a new path.
      if (isSameWay && snapshot.prevPointData) this.#continueFrom(snapshot.prevPointData);
      mode?.showPreview();
    }
    this.releaseTypedPoint();
  }

  // What can be drawn on

  /** The plane under the pointer stays. */
  protected override layStartPlane(): void {}

  protected listTargets(): Object3D[] {
    // During a stroke only its own plane can be hit, so a point cannot land on another plane that
    // lies in front. Planes without a mesh drop out below.
    const planes = this.#isStrokeOpen ? [this._intersectionPlane] : this._planesArray;
    return planes.flatMap(({ _planeMesh }) => _planeMesh ?? []);
  }

  protected chooseHit(hits: readonly DrawingHit[]): DrawingHit | undefined {
    return hits[0];
  }

  canSnapTo(): boolean {
    return false;
  }

  override get isSeenMirrored(): boolean {
    const { _dx, _dy } = this._intersectionPlane;
    // True when the cross product of x and y points to the side of the viewer, that is, when y
    // lies a quarter turn anticlockwise from x as seen from there.
    return new Vector3().crossVectors(_dx, _dy).dot(this.#side) > 0;
  }

  override describeClick(point: Vector3): DrawnClick {
    // Chosen so that normal · p + constant is 0 on the plane: a centre at height 5 gives -5 when
    // seen from above, and 5 from below, where the normal points down.
    const constant = -this._intersectionPlane._center.dot(this.#side);
    return { ...super.describeClick(point), plane: { normal: this.#side, constant } };
  }

  protected choosePlane({ object, point }: DrawingHit): void {
    const plane = this.planeOf(object);
    // The view direction is turned round to point back at the viewer, which picks the side of the
    // plane that is drawn on.
    if (plane && !this.#isStrokeOpen) this.#layOn(plane, this.host.getViewDirection(point).negate());
  }

  /** Of the planes that can be drawn on, the one that is meant keeps its axes. */
  protected override setStrokePlane(point: Vector3, normal: Vector3): void {
    // Takes a known plane that passes within 0.05 of the point and is nearly parallel. The
    // absolute value lets an opposite normal match as well: a dot product of -1 passes, 0.99 does
    // not.
    const plane = this._planesArray.find(
      (one) => one.distanceToVector(point) < SAME_PLANE && Math.abs(one._normal.dot(normal)) > 1 - SAME_DIRECTION,
    );
    if (plane) this.#layOn(plane, normal);
    else super.setStrokePlane(point, normal);
  }

  get #isUpdating(): boolean {
    return this._mode === 'updateDrawing';
  }

  /** Its next points lie in the plane of the first. */
  get #isStrokeOpen(): boolean {
    // One point is enough, whichever of the two the mode keeps.
    return !!this.mode?._lastPoint || !!this.mode?._prevPoint;
  }

  #layOn(plane: IntersectionPlane, from = this.#side): void {
    // Copied into the same object, so the listed plane is not altered by what the stroke does with
    // its own.
    this._intersectionPlane.copy(plane);
    this.#side.copy(plane._normal).multiplyScalar(plane._normal.dot(from) < 0 ? -1 : 1);
    // While a stroke is open, listTargets offers this mesh to the pointer, so it has to follow the
    // plane.
    this._intersectionPlane.updatePlaneMesh(this._gridSize);
  }

  /** Bands and paths that go on from their last point. */
  get #chain(): BrushDrawing | PathMode | undefined {
    const { mode } = this;
    // Without a last point there is nothing to go on from, and other modes have no chain even in
    // the middle of a shape.
    return mode?._lastPoint && (mode instanceof BrushDrawing || mode instanceof PathMode) ? mode : undefined;
  }

  #readChain(): ChainState | BrushState | null {
    const { target, mirror } = this;
    const mode = this.#chain;
    if (!mode) return null;
    // Adds the sheet if need be, so that the number is valid in the lists packed after this.
    const plane = target.addDrawingPlane(this._intersectionPlane);
    if (mode instanceof BrushDrawing) return mode.readState(plane);
    // -1 stands for none. Reading place -1 of an array gives undefined, so #continueFrom needs no
    // case of its own for it. The mirrored plane is only looked up, not added.
    return {
      plane,
      mirroredPlane: mirror ? target.getDrawingPlaneIndex(mirror.getSymmetricalPlane(this._intersectionPlane)) : -1,
      last: describe(mode._lastPoint),
      previous: describe(mode._prevPoint),
      mirrored: describe(mode._lastSymmetricalPoint),
      spline: target._spline?._ID ?? -1,
      mirroredSpline: target._symmetricalSpline?._ID ?? -1,
    };
  }

  #continueFrom(state: ChainState | BrushState): void {
    const { mode, target } = this;
    const sheet = target.sheets[state.plane];
    // The path's next points are to lie in its own plane, wherever the pointer has been since.
    if (sheet) this.#layOn(sheet.plane);
    if (isBrushState(state)) {
      this.brush.continueFrom(state);
      return;
    }
    if (!(mode instanceof PathMode)) return;
    const kind = this.parameters.erase ? 'erasing' : 'drawn';
    const find = (point: ChainPoint | null, plane: number): Vector3 | ProfileVertex | null => {
      // Compared with undefined because 0 is a valid id. With id 4 the result is vertex 4 of the
      // restored sheet, so new edges join it; without an id it is a new vector at the kept
      // coordinates.
      const stored = point?.id === undefined ? undefined : target.sheets[plane]?.[kind].vertices[point.id];
      return stored ?? (point && new Vector3().fromArray(point.at));
    };
    const previous = find(state.previous, state.plane);
    mode.continueFrom(find(state.last, state.plane), previous, find(state.mirrored, state.mirroredPlane));
    // unpack has set both curves to null, so they are taken from the restored lists, where later
    // vertices must be added.
    target._spline = sheet?.[kind].splines[state.spline] ?? null;
    target._symmetricalSpline = target.sheets[state.mirroredPlane]?.[kind].splines[state.mirroredSpline] ?? null;
    // A curve of a single vertex was in no list and so not in the snapshot: the mode starts a new
    // one.
    if (mode instanceof SplineDrawing && !target._spline) mode.beginAnew();
  }
}
