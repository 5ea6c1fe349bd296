/*
 * Turns the points of a drag or of single clicks into bands as wide as the brush, and merges them
 * into the content or, when erasing, subtracts them. `draw` drops points that lie too close and
 * hands the others to `#take`, which extends the last stroke or opens another. `#updateOutline`
 * then widens the last stroke alone and unites it with the stored union of the earlier ones.
 * `finish` paints the result, but a lone point waits for a second click. `readState` and
 * `continueFrom` carry the strokes as plain numbers, from which the unions are made again.
 */
import { Vector2, Vector3 } from 'three';
import { THREEkv } from '../../base/namespace';
import { pathOffsetter, uniteByWinding } from '../../profile/outlines/clip';
import { processContourHoleRelations } from '../../profile/outlines/contourRelations';
import { circle, customPath } from '../../profile/outlines/pathShapes';
import { PATH_SCALE, type PathSet } from '../../profile/outlines/paths';
import type { SnapKind } from '../contracts';
import type { Drawing } from '../drawing';
import { type Aim, BaseMode, type Stage } from '../modes/baseMode';
import type { FreehandContent } from './freehandContent';
import type { BrushState } from './snapshot';

declare module '../../base/namespace' {
  interface KernelMembers {
    BrushDrawing: typeof BrushDrawing;
  }
}

interface Stroke {
  points: Vector2[];
  /** Half the width of the brush when the stroke began. */
  offset: number;
}

const DEFAULT_WIDTH = 10;
/**
 * A new point must lie more than half the width from the last, but this is the most that is asked:
 * 2 for a width of 4, and 5 for a width of 30.
 */
const LONGEST_STEP = 5;
const SAME = 0.001;
/** Longer strokes go on as new ones, which only round ends hide: widening takes longer with each point. */
const MOST_POINTS = 200;
/** The cosine of a turn so sharp that the stroke begins anew. */
const TURNS_BACK = -0.999;
const TIP_SEGMENTS = 48;
const STYLES = {
  rounded: { join: 'round', end: 'round' },
  square: { join: 'square', end: 'square' },
  flat: { join: 'miter', end: 'butt' },
} as const;

/**
 * Scratch vectors shared by all brushes; `#take` sets both before it reads them.
 */
const direction = new Vector2();
const lastDirection = new Vector2();

const toArray = (point: Vector3 | null) => point?.toArray() ?? null;
const toPoint = (numbers: [number, number, number] | null) => numbers && new Vector3().fromArray(numbers);

/** Paints bands with a broad tip: freely while dragging, straight from click to click. */
export class BrushDrawing extends BaseMode {
  override readonly dragKind = 'trail';
  protected readonly actionName = 'draw';
  #strokes: Stroke[] = [];
  /** What the open strokes cover, within the workspace and the pattern. */
  #outline: PathSet = [];
  /** What all strokes but the last cover. */
  #finished: PathSet = [];
  /**
   * Counts on across strokes that `#take` opens at a sharp turn or after many points, so 1 means a
   * lone first point. A dot clicked twice sets it to 0.
   */
  #strokePointCount = 0;
  /** After a single click, which paints nothing yet: the next one draws a straight band from it. */
  #drawsLine = false;
  /**
   * Set when the newest point falls on an earlier one of its stroke, or when a dot is clicked
   * again; `finish` then paints and ends the stroke.
   */
  #isClosed = false;

  constructor(
    drawing: Drawing,
    private readonly content: FreehandContent,
  ) {
    super(drawing);
  }

  override get beginsStroke(): boolean {
    return true;
  }

  override deactivate(): void {
    // `finish` left the waiting dot unpainted, so leaving the mode paints it as a stroke of its
    // own.
    if (this.#drawsLine) {
      this.drawing.beginDrawingStroke();
      this.#paint();
      this.clear();
      this.drawing.finishDrawingStroke();
    }
    super.deactivate();
  }

  override clear(): this {
    this.#strokes = [];
    this.#outline = this.#finished = [];
    this.#strokePointCount = 0;
    this.#drawsLine = this.#isClosed = false;
    return super.clear();
  }

  draw(given: Vector3, isPress: boolean, _snap: SnapKind): void {
    const point = this.choosePoint(given);
    // The stroke keeps this vector, so it gets a copy of its own.
    const place = this.drawing._intersectionPlane.projectPoint(point).clone();
    const last = this.#strokes.at(-1)?.points.at(-1);
    const step = Math.min(this.#width / 2, LONGEST_STEP);
    if (!last || !this._lastPoint) {
      // Pushed without points: `#take` adds the point itself, and needs a last stroke to add it
      // to.
      this.#strokes.push({ points: [], offset: this.#width / 2 });
      this.#take(point, place);
    } else if (last.distanceTo(place) > step) this.#take(point, place);
    else if (this.#drawsLine) {
      // A second click on a dot paints it, and that is all.
      this.#strokePointCount = 0;
      // With the count at 0 `finish` no longer sees a lone point: it paints the dot, and this flag
      // then ends the stroke.
      this.#isClosed = true;
    } else if (isPress) {
      // A press this close to the last point ends the line; a mere move this short is ignored
      // below.
      this.cancelCurrentStroke();
      this.drawing.host.tutorial.recordEscape();
      return;
    } else return;
    this.recordPoint(point);
    this.settle();
  }

  finish(): void {
    this.#drawsLine = this.#strokePointCount === 1;
    // Painting comes before the look at `#isClosed`, so a closed stroke is painted first and then
    // ended. Otherwise the strokes stay, and the next click goes on from their last point.
    if (!this.#drawsLine && this.#strokes.length > 0 && (!this.#paint() || this.#isClosed)) this.cancelCurrentStroke();
    this.drawing.finishDrawingStroke();
  }

  readState(plane: number): BrushState | null {
    if (this.#strokes.length === 0) return null;
    return {
      plane,
      strokes: this.#strokes.map(({ points, offset }) => ({ points: points.map(({ x, y }) => [x, y]), offset })),
      strokePointCount: this.#strokePointCount,
      drawsLine: this.#drawsLine,
      last: toArray(this._lastPoint),
      previous: toArray(this._prevPoint),
    };
  }

  continueFrom(state: BrushState): void {
    this.#strokes = state.strokes.map(({ points, offset }) => ({
      points: points.map(([x, y]) => new Vector2(x, y)),
      offset,
    }));
    this.#strokePointCount = state.strokePointCount;
    this.#drawsLine = state.drawsLine;
    this._lastPoint = toPoint(state.last);
    this._prevPoint = toPoint(state.previous);
    // The state does not hold this union. It has to be there before `#updateOutline`, which adds
    // only the last stroke to it.
    this.#finished = uniteByWinding(this.#strokes.slice(0, -1).flatMap((stroke) => this.#widen(stroke)));
    this.#updateOutline();
    this.refreshLabels();
  }

  protected describeStage(): Stage {
    return this.describeLine();
  }

  protected findTypedPoint(): Vector3 | undefined {
    return this.findTypedEnd();
  }

  /** The hand leads the brush, past all that lies near. */
  protected override aim(point: Vector3): Aim {
    return { point: point.clone(), near: undefined };
  }

  protected drawPreview({ point }: Aim): void {
    const { preview, _intersectionPlane: plane, _drawingTools } = this.drawing;
    this.showSegment(point);
    // Holes are known by their index in `#outline`, so the filters below must run over that same
    // list.
    const holes = new Set(Object.values(processContourHoleRelations(this.#outline)).flatMap((entry) => entry.holes));
    const isHole = (_: unknown, index: number) => holes.has(index);
    const place = plane.projectPoint(new Vector3().copy(point)).clone();
    preview.showOutlines([...this.#outline.filter((_, index) => !holes.has(index)), ...this.#makeTip(place)], plane);
    const { _pathColor, _holeColor } = _drawingTools;
    preview.showHoles(this.#outline.filter(isHole), plane, this.place.isErasing ? _pathColor : _holeColor);
  }

  get #width(): number {
    return this.drawing.parameters.width ?? DEFAULT_WIDTH;
  }

  get #style(): (typeof STYLES)[keyof typeof STYLES] {
    const { cornerStyle } = this.drawing.parameters;
    return cornerStyle === 'square' || cornerStyle === 'flat' ? STYLES[cornerStyle] : STYLES.rounded;
  }

  #makeTip(center: Vector2): PathSet {
    if (this.#style === STYLES.rounded) return circle(center, this.#width / 2, TIP_SEGMENTS);
    return this.#widen({ points: [center], offset: this.#width / 2 });
  }

  #take(point: Vector3, place: Vector2): void {
    // Has to read `_lastPoint` before it is replaced below; without one the count begins at 1.
    this.#strokePointCount = this._lastPoint ? this.#strokePointCount + 1 : 1;
    let stroke = this.#strokes[this.#strokes.length - 1];
    const { points } = stroke;
    // Looked for before the new point joins the stroke, as it would otherwise match itself.
    // Earlier strokes are not searched.
    this.#isClosed = points.some(({ x, y }) => Math.abs(x - place.x) < SAME && Math.abs(y - place.y) < SAME);
    // While the stroke has a single point, `last` is undefined, so turns are looked for from the
    // third point on.
    const [beforeLast, last] = points.slice(-2);
    if (!this.#isClosed && beforeLast && last) {
      lastDirection.subVectors(last, beforeLast).normalize();
      const turnsBack = direction.subVectors(place, last).normalize().dot(lastDirection) < TURNS_BACK;
      // After (0, 0) and (10, 0), a point at (4, 0) gives a cosine of -1: the old stroke goes into
      // `#finished`, and a new one runs from (10, 0) to (4, 0). Beginning at the old end leaves no
      // gap between the two.
      if (turnsBack || (points.length >= MOST_POINTS && this.#style === STYLES.rounded)) {
        this.#finished = uniteByWinding([...this.#finished, ...this.#widen(stroke)]);
        stroke = { points: [last.clone()], offset: this.#width / 2 };
        this.#strokes.push(stroke);
      }
    }
    stroke.points.push(place);
    this._prevPoint = this._lastPoint;
    this._lastPoint = this.toLocal(point);
    this.#updateOutline();
  }

  /** Only the stroke that goes on is widened anew. */
  #updateOutline(): void {
    const latest = this.#strokes.slice(-1).flatMap((stroke) => this.#widen(stroke));
    const united = uniteByWinding([...this.#finished, ...latest]);
    this.#outline = united.length > 0 ? this.drawing.fillOutlines(united, this.drawing._intersectionPlane) : [];
  }

  #widen({ points, offset }: Stroke): PathSet {
    const { join, end } = this.#style;
    const outline: PathSet = [];
    // All strokes share one offsetter; paths left in it would be widened along with these.
    pathOffsetter.clear();
    pathOffsetter.addPaths(customPath(points), join, end);
    pathOffsetter.execute(outline, offset * PATH_SCALE);
    pathOffsetter.clear();
    return outline;
  }

  /** False when an erasing stroke has met nothing. */
  #paint(): boolean {
    const { plane, isErasing } = this.place;
    // An empty outline counts as painted, so that `finish` does not end the stroke for it.
    if (this.#outline.length === 0) return true;
    // `subtractPaths` answers true when there was nothing to erase, hence the negation.
    if (isErasing) return !this.content.subtractPaths(this.#outline, plane);
    this.content.mergePaths(this.#outline, plane);
    return true;
  }
}

THREEkv.BrushDrawing = BrushDrawing;
