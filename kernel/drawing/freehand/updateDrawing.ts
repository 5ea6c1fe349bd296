/*
 * Lets the user select points of a freehand drawing and drag them, with an optional tutorial that
 * can refuse or steer each step. The content is listed as handles, and a point's number is its
 * place in that list, while a cube's number is its place among the points that show. A press
 * remembers a point, a drag moves the whole selection, and a release without a drag toggles the
 * point. The first selected point fixes the plane; its sheet then supplies the surface that drags
 * are measured on. Changes by the user run between the beginning and the finish of a drawing
 * stroke.
 */
import { type Object3D, Vector2, Vector3 } from 'three';
import { isClick } from '../../base/clicks';
import { THREEkv } from '../../base/namespace';
import type { IntersectionPlane } from '../../geometry/intersectionPlane';
import { toPathPoint } from '../../profile/outlines/paths';
import type { ViewCamera } from '../../scene/viewCamera';
import type { PointerPlace } from '../contracts';
import type { Drawing } from '../drawing';
import { BaseMode, type Stage } from '../modes/baseMode';
import type { FreehandContent } from './freehandContent';
import { HandleCubes, listHandles, type PointHandle } from './pointHandles';
import type { DrawingSnapshot } from './snapshot';

declare module '../../base/namespace' {
  interface KernelMembers {
    UpdateDrawing: typeof UpdateDrawing;
  }
}

/** How a tutorial takes part in moving points; the points go by their numbers. */
export interface PointsTutorial {
  canSelect(id: number): boolean;
  canDeselect(id: number): boolean;
  selected(ids: readonly number[]): void;
  dragBegan(from: Vector3): void;
  /** Where the lesson wants the dragged point, when the pointer is there. */
  findTarget(place: PointerPlace): Vector3 | undefined;
  /** False when the playing tutorial wants the points elsewhere. */
  moved(before: readonly number[], ids: readonly number[], delta: Vector3): boolean;
}

/**
 * Drags move in steps of a thousandth: 1.2344 becomes 1.234.
 */
const STEPS_PER_MILLIMETRE = 1000;

const place = new Vector3();

/** Moves the points of what is drawn. All that are selected lie on one plane. */
export class UpdateDrawing extends BaseMode {
  protected readonly actionName = 'move points';
  _drawingPoints: PointHandle[] = [];
  /**
   * Changed in place and never replaced, so whoever holds on to the list sees later changes;
   * #endDrag takes a copy for that reason.
   */
  readonly _selectedPoints: number[] = [];
  /** The selection at the last drag: a recording tells of it only then. */
  _prevSelectedPoints: readonly number[] = [];
  /** The plane of the selection; -1 without one, and then the points of all planes show. */
  _planeIndex = -1;
  tutorial: PointsTutorial | undefined;
  #cubes: HandleCubes | undefined;
  /** The numbers of the points that show. */
  #shown: number[] = [];
  /**
   * Points a tutorial waits for; each leaves the set once it is selected.
   */
  #awaited = new Set<number>();
  /**
   * The number of the point under the press, not of its cube; -1 for none.
   */
  #pressed = -1;
  #pressedAt: Vector2 | undefined;
  /**
   * Where the pressed point was when the drag began, and where the rounded steps have brought it.
   */
  #dragged: { from: Vector3; last: Vector3 } | undefined;

  constructor(
    drawing: Drawing,
    private readonly content: FreehandContent,
    private readonly getCamera: () => ViewCamera,
  ) {
    super(drawing);
  }

  override activate(): void {
    this.drawing.preview.hide();
    this.refreshLabels();
    this.populateSelectionPoints();
  }

  override deactivate(): void {
    this.clear();
    this.drawing.preview.hide();
  }

  override clear(): this {
    this._selectedPoints.length = 0;
    this._prevSelectedPoints = [];
    this._drawingPoints = [];
    this._planeIndex = -1;
    this.#pressed = -1;
    this.#dragged = this.#pressedAt = undefined;
    this.#showCubes([]);
    return super.clear();
  }

  override refreshLabels(): void {
    this.drawing.labels.hideAll();
  }

  override updatePreview(): void {}
  override hidePreview(): void {}
  override showPreview(): void {}
  override cancelCurrentStroke(): void {}
  override handleKeyboardEnter(): void {}

  draw(): void {}
  finish(): void {}

  /**
   * Points are numbered anew here, so a selection made with the old list has to be cleared before.
   */
  populateSelectionPoints(): void {
    this._drawingPoints = listHandles(this.content.sheets);
    this.#showPlane(-1);
  }

  /** Undo brings the selection back with the points. */
  updateSelectionFromUndoRedo({
    selection,
    toldSelection,
  }: Pick<DrawingSnapshot, 'selection' | 'toldSelection'>): void {
    // Clearing also empties the told selection, so that one is restored last.
    this.clear();
    this.populateSelectionPoints();
    this.#select(selection);
    this._prevSelectedPoints = toldSelection;
  }

  selectPoint(id: number): void {
    // Without a tutorial this is undefined, not false, and the point may be selected.
    if (this.tutorial?.canSelect(id) === false) return;
    this.#asStroke(() => this.#select([id]));
  }

  deselectPoint(id: number): void {
    if (this.tutorial?.canDeselect(id) === false) return;
    this.#asStroke(() => this.#deselect([id]));
  }

  deselectAllPoints(): void {
    const free = this._selectedPoints.filter((id) => this.tutorial?.canDeselect(id) !== false);
    // Without this test a click beside the points would make a stroke that changes nothing.
    if (free.length > 0) this.#asStroke(() => this.#deselect(free));
  }

  /** Adds the points within the planes; of several planes of the drawing only the first counts. */
  pickPoints(planes: readonly IntersectionPlane[]): void {
    // Side 1 counts as outside, so a point exactly on a plane is still picked.
    const isInside = (id: number) =>
      this.tutorial?.canSelect(id) !== false &&
      planes.every((plane) => plane.classifyPointSide(this._drawingPoints[id].position) !== 1);
    const inside = this.#shown.filter((id) => !this._selectedPoints.includes(id) && isInside(id));
    if (inside.length === 0) return;
    // If the points found lie on sheets 0, 0 and 1, the two on sheet 0 are selected.
    const { sheet } = this._drawingPoints[inside[0]];
    this.#asStroke(() => this.#select(inside.filter((id) => this._drawingPoints[id].sheet === sheet)));
  }

  // The pointer

  hover(at: PointerPlace): void {
    this.#cubes?.hover(this.#findCube(at));
  }

  /** False beside the points: then the press turns the view. */
  press(at: PointerPlace): boolean {
    const cube = this.#findCube(at);
    this.#pressed = cube < 0 ? -1 : this.#shown[cube];
    // Kept for a miss as well, because releasedBeside needs it to tell a click from a drag.
    this.#pressedAt = new Vector2(at.clientX, at.clientY);
    return cube >= 0;
  }

  drag(at: PointerPlace): void {
    // Small movements within a click do not start a drag, but once it has begun each movement
    // counts, even back at the start.
    if (this.#pressed < 0 || (!this.#dragged && !this.#hasLeft(at))) return;
    // Has to come before the plane is hit: selecting the first point is what moves the plane to
    // its sheet.
    if (!this.#dragged && !this.#beginDrag()) return;
    const { _planeMesh } = this.drawing._intersectionPlane;
    const [hit] = _planeMesh ? this.drawing.host.intersect(at, [_planeMesh]) : [];
    // The tutorial's target wins over the place under the pointer.
    const to = this.tutorial?.findTarget(at) ?? hit?.point;
    if (!to || !this.#dragged) return;
    const delta = new Vector3().subVectors(to, this.#dragged.last);
    delta.multiplyScalar(STEPS_PER_MILLIMETRE).round().divideScalar(STEPS_PER_MILLIMETRE);
    // Advances by the rounded step, so remainders are not lost: a target of 1.2344 brings it from
    // 0 to 1.234, and one of 1.2351 then adds 0.001.
    this.#dragged.last.add(delta);
    this.addToPointsPosition(delta);
  }

  release(): void {
    const [dragged, pressed] = [this.#dragged, this.#pressed];
    // The state is reset before the drag is ended or the point toggled, both of which work from
    // the local copies.
    this.#dragged = this.#pressedAt = undefined;
    this.#pressed = -1;
    if (dragged) this.#endDrag(dragged);
    else if (pressed >= 0) this.#toggle(pressed);
  }

  /** A click on nothing clears the selection, and a drag there turns the view. */
  releasedBeside(at: PointerPlace): void {
    // Without a remembered press there is no click, and the selection stays.
    const isClick = this.#pressedAt && !this.#hasLeft(at);
    this.#pressedAt = undefined;
    if (isClick) this.deselectAllPoints();
  }

  addToPointsPosition(delta: Vector3): void {
    for (const id of this._selectedPoints) {
      const handle = this._drawingPoints[id];
      handle.position.add(delta);
      this.#write(handle);
    }
    // Told once after all points are written, not for each of them.
    this.content.pointsMoved();
    const places = new Set(this._selectedPoints);
    // The cubes go by their places: with points 4, 5 and 6 showing and 5 selected, cube 1 follows.
    this.#cubes?.follow([...this.#shown.keys()].filter((at) => places.has(this.#shown[at])));
  }

  /** Does the awaited selection for the learner. */
  replaySelection(ids: readonly number[], isSelected: boolean): void {
    // Goes past the tutorial's permission and opens no stroke, unlike selectPoint and
    // deselectPoint.
    if (isSelected) this.#select(ids);
    else this.#deselect(ids);
    this.tutorial?.selected(this._selectedPoints);
  }

  /** Does the awaited drag for the learner. */
  replayDrag(delta: Vector3): void {
    // Moves the points that are selected already, so the awaited selection has to be replayed
    // first.
    this.drawing.beginDrawingStroke();
    this.addToPointsPosition(delta);
    this.drawing.finishDrawingStroke();
    this.tutorial?.moved([], this._selectedPoints, delta);
  }

  updateCamera(): void {
    this.#cubes?.updateCamera(this.getCamera());
  }

  /** Points that a playing tutorial wants picked. */
  tutorialHighlightPoints(ids: readonly number[]): void {
    // Replaces the earlier set; an empty list takes the highlights away.
    this.#awaited = new Set(ids);
    this.#paint();
  }

  protected describeStage(): Stage {
    return { point: 'pointPosition', allowsAngle: false };
  }

  protected findTypedPoint(): undefined {
    return undefined;
  }

  protected drawPreview(): void {}

  #hasLeft({ clientX, clientY }: PointerPlace): boolean {
    const from = this.#pressedAt;
    return !!from && !isClick(clientX - from.x, clientY - from.y);
  }

  #findCube(at: PointerPlace): number {
    const cubes: Object3D[] = this.#cubes ? [this.#cubes] : [];
    // The place of the cube in #shown, which callers have to turn into a point number.
    return this.drawing.host.intersect(at, cubes)[0]?.instanceId ?? -1;
  }

  #toggle(id: number): void {
    if (this._selectedPoints.includes(id)) this.deselectPoint(id);
    else this.selectPoint(id);
  }

  /** A point that is not selected yet joins the others. */
  #beginDrag(): boolean {
    const id = this.#pressed;
    const isSelected = this._selectedPoints.includes(id);
    // Refused before the stroke begins, so none is left open.
    if (!isSelected && this.tutorial?.canSelect(id) === false) return false;
    this.drawing.beginDrawingStroke();
    if (!isSelected) this.#select([id]);
    // Cloned because addToPointsPosition changes the handle's own vector.
    const from = this._drawingPoints[id].position.clone();
    this.#dragged = { from, last: from.clone() };
    this.tutorial?.dragBegan(from);
    return true;
  }

  #endDrag({ from, last }: { from: Vector3; last: Vector3 }): void {
    const delta = new Vector3().subVectors(last, from);
    const selected = [...this._selectedPoints];
    // Gets the selection of the drag before, so the new one is stored only afterwards.
    const isWanted = this.tutorial?.moved(this._prevSelectedPoints, selected, delta) !== false;
    this._prevSelectedPoints = selected;
    // A refused drag of 2 along x is undone by one of -2, still within the same stroke.
    if (!isWanted) this.addToPointsPosition(delta.negate());
    this.drawing.finishDrawingStroke();
  }

  #asStroke(change: () => void): void {
    this.drawing.beginDrawingStroke();
    change();
    // Told while the stroke is still open, after the selection has changed.
    this.tutorial?.selected(this._selectedPoints);
    this.drawing.finishDrawingStroke();
  }

  #select(ids: readonly number[]): void {
    const known = new Set(this._selectedPoints);
    // Numbers beyond the list are dropped, as are points already selected.
    const added = ids.filter((id) => id < this._drawingPoints.length && !known.has(id));
    if (added.length === 0) return;
    this._selectedPoints.push(...added);
    for (const id of added) this.#awaited.delete(id);
    // The first new point decides the plane, so the numbers passed have to belong to one sheet.
    if (this._planeIndex < 0) this.#showPlane(this._drawingPoints[added[0]].sheet);
    else this.#paint();
  }

  #deselect(ids: readonly number[]): void {
    const removed = new Set(ids);
    const kept = this._selectedPoints.filter((id) => !removed.has(id));
    this._selectedPoints.splice(0, this._selectedPoints.length, ...kept);
    // With nothing left the points of all planes show again, and the next selection may choose
    // another plane.
    if (kept.length === 0) this.#showPlane(-1);
    else this.#paint();
  }

  #showPlane(index: number): void {
    this._planeIndex = index;
    const sheet = this.content.sheets[index];
    if (sheet) {
      const { _intersectionPlane: plane, _gridSize } = this.drawing;
      // This is the plane that drag intersects; with index -1 there is no sheet and it stays as it
      // was.
      plane.copy(sheet.plane);
      // The pointer may lead far beyond the workspace.
      plane.updatePlaneMesh(_gridSize * 10);
    }
    const ids = [...this._drawingPoints.keys()];
    this.#showCubes(sheet ? ids.filter((id) => this._drawingPoints[id].sheet === index) : ids);
  }

  #showCubes(ids: number[]): void {
    this.#cubes?.removeFromParent();
    this.#cubes?.dispose();
    this.#cubes = undefined;
    // The order of this list is the order of the cubes, on which the step from cube to point
    // relies.
    this.#shown = ids;
    if (ids.length === 0) return;
    this.#cubes = new HandleCubes(ids.map((id) => this._drawingPoints[id]));
    this.add(this.#cubes);
    this.updateCamera();
    this.#cubes.updateMatrixWorld(true);
    this.#paint();
  }

  #paint(): void {
    const selected = new Set(this._selectedPoints);
    // A selected point looks selected even while it is awaited.
    for (const [at, id] of this.#shown.entries())
      this.#cubes?.paint(at, selected.has(id) ? 'selected' : this.#awaited.has(id) ? 'awaited' : 'unselected');
  }

  #write({ sheet: index, kind, item, corner, position }: PointHandle): void {
    const sheet = this.content.sheets[index];
    if (kind !== 'corner') {
      // The other kinds name a set of lines on the sheet, whose vertices lie in the scene and take
      // the position as it is.
      sheet[kind].vertices[item].copy(position);
      return;
    }
    // Outline corners are stored in the coordinates of the plane, so the position is projected and
    // converted first.
    const { x, y } = sheet.plane.projectPoint(place.copy(position));
    sheet.paths[item][corner] = toPathPoint(x, y);
  }
}

THREEkv.UpdateDrawing = UpdateDrawing;
