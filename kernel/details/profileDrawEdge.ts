/*
 * Draws a straight edge, divided into segments, between two points on the lines of a sketch. The
 * first click keeps its point as the start; from then on the preview shows the edge and its angle
 * to the lines at its ends. The second click looks for its end in the same way as the preview,
 * forgets the start and hands the edit to the desk. Points are kept in the object's own space and
 * brought into the scene only to be shown or noted.
 */
import { Vector3 } from 'three';
import type { Profile, ProfileGeometry } from '../geometry/contracts';
import { NO_ID } from '../geometry/layout';
import { type DrawnAngle, drawArc, measureAngle, meetEdge, toDegrees, toRadians, turnable } from './angles';
import type { DetailHits, DetailsDesk, Edit, EditOperation, LessonStep } from './contracts';
import { roundToStep } from './offsets';
import { GOOD, PLAIN } from './preview';
import { SketchEditor } from './sketchEditor';
import { nameLine, type SketchPoint, sketchPointOfHit } from './sketchPoints';

/** Clicks that are closer, in millimetres, make no edge. */
const LEAST_LENGTH = 2;
/**
 * Distances to the same place can differ a little when they are worked out from different edges;
 * within this they count as equal.
 */
const ROUNDING = 1e-6;

/** Two clicks draw a straight edge from one line of a sketch to another. */
export class ProfileDrawEdge implements EditOperation {
  readonly #desk: DetailsDesk;
  readonly #object: Profile;
  /**
   * Where the button went down. The click makes this the start, not the place where the button
   * came up.
   */
  #pressed: SketchPoint | undefined;
  #start: SketchPoint | undefined;

  constructor(desk: DetailsDesk, object: Profile) {
    this.#desk = desk;
    this.#object = object;
  }

  onMouseDown({ object: [hit] }: DetailHits): void {
    this.#pressed = sketchPointOfHit(this.#object, hit);
  }

  preview({ object: [hit] }: DetailHits): void {
    const end = hit && this.#findEnd(hit);
    if (!end) return;
    const { preview, label } = this.#desk;
    const toScene = (place: Vector3) => place.clone().applyMatrix4(this.#object.matrixWorld);
    preview.showMarker(toScene(end.place), end.isExact ? GOOD : PLAIN);
    if (!this.#start) return;
    preview.showLines('edges', [...toScene(this.#start.place), ...toScene(end.place)], PLAIN);
    const angle = this.#measure(this.#start, end);
    label.setValue(toDegrees(angle?.angle ?? 0));
    // A quarter of the edge's length: an edge of 80 gets an arc of radius 20.
    const radius = this.#start.place.distanceTo(end.place) / 4;
    if (angle) preview.showLines('arc', drawArc({ ...angle, center: toScene(angle.center) }, radius), PLAIN);
  }

  stroke({ object: [hit] }: DetailHits): Promise<void> | undefined {
    const start = this.#start;
    if (!start) {
      this.#start = this.#pressed;
      if (!this.#start) return undefined;
      this.#desk.noteClick(this.#describe(this.#start, 'start edge drawing'));
      // Stays on for as long as there is a start; clean turns it off.
      this.#desk.setCancelToolPreviewOnUndo(true);
      return undefined;
    }
    // The end has to be found while the start is still set, because stepping the angle needs both.
    // Without an end the start is kept, and the next click can try again.
    const end = hit && this.#findEnd(hit);
    if (!end) return undefined;
    // Comes before the check of the length, so a second click too close to the first also ends the
    // drawing.
    this.clean();
    if (start.place.distanceTo(end.place) < LEAST_LENGTH) return undefined;
    const angle = this.#measure(start, end);
    // An end on an existing vertex is fixed, so only a new vertex with a measured angle gets an
    // upper limit.
    const isTurnable = end.vertex === NO_ID && angle !== undefined;
    return this.#desk.run({
      work: 'adding',
      refusal: 'exists',
      lesson: this.#describe(end, 'finish edge drawing'),
      measured: { value: toDegrees(angle?.angle ?? 0), ...(isTurnable && { max: toDegrees(angle.max) }) },
      edit: () => (this.#areOnOneEdge(start, end) ? undefined : this.#drawEdge(start, end, angle)),
    });
  }

  clean(): void {
    this.#pressed = undefined;
    // Without a start nothing was switched on, so the desk is not told.
    if (!this.#start) return;
    this.#start = undefined;
    this.#desk.setCancelToolPreviewOnUndo(false);
  }

  get #geometry(): ProfileGeometry {
    return this.#object.geometry;
  }

  #describe({ place, vertex, line }: SketchPoint, purpose: string): LessonStep {
    const point = place.clone().applyMatrix4(this.#object.matrixWorld);
    return { kind: 'click', point, data: { ...nameLine(line), vertexId: vertex }, purpose };
  }

  /** Then the new edge would lie on that one. */
  #areOnOneEdge(...points: SketchPoint[]): boolean {
    // A point on a vertex belongs to each edge that ends there, any other point only to the edge
    // it lies on. With an edge from 3 to 7, a start at vertex 3 and an end at vertex 7 or anywhere
    // between them are on one edge.
    return this.#geometry
      .getEdges()
      .some(({ a, b }, id) =>
        points.every(({ vertex, edge }) => (vertex === NO_ID ? edge === id : vertex === a || vertex === b)),
      );
  }

  #placesOf(edgeId: number): [Vector3, Vector3] {
    const { a, b } = this.#geometry.getEdges()[edgeId];
    return [this.#geometry.getVertices()[a], this.#geometry.getVertices()[b]];
  }

  /** Only between edges: curves have no angle of their own. */
  #measure(start: SketchPoint, end: SketchPoint): DrawnAngle | undefined {
    if (start.edge === NO_ID || end.edge === NO_ID) return undefined;
    return measureAngle(start.place, end.place, this.#placesOf(start.edge), this.#placesOf(end.edge));
  }

  /** With steps on, the edge turns to the nearest one and ends at the edge that it meets there. */
  #findEnd(hit: DetailHits['object'][number]): SketchPoint | undefined {
    const end = sketchPointOfHit(this.#object, hit);
    const { autoAnglePrecision, minAngleStep } = this.#desk.settings;
    const angle =
      autoAnglePrecision && this.#start && end?.vertex === NO_ID ? this.#measure(this.#start, end) : undefined;
    // With steps off, no start yet, an end on a vertex or a curve at either end, the point under
    // the pointer stands as it is.
    if (!end || !angle) return end;
    // The step is in degrees, the angle in radians: with a step of 15, 52 degrees become 45.
    const stepped = toRadians(roundToStep(toDegrees(angle.angle), minAngleStep));
    const offers = this.#geometry.getEdges().flatMap((edge, id) => {
      // The start's own edge is passed over, since it meets the new line at the start itself.
      const place = id === this.#start?.edge ? undefined : meetEdge(angle, stepped, this.#placesOf(id));
      return place ? [{ ...end, edge: id, group: edge._groupID, place, isExact: true }] : [];
    });
    const distance = ({ place }: SketchPoint) => place.distanceTo(end.place);
    // Without offers this is Infinity and the list below stays empty, so the end under the pointer
    // is used.
    const least = Math.min(...offers.map(distance));
    const nearest = offers.filter((offer) => distance(offer) < least + ROUNDING);
    // In a corner, a typed angle moves the end along the edge under the pointer.
    return nearest.find(({ edge }) => edge === end.edge) ?? nearest[0] ?? end;
  }

  #drawEdge(start: SketchPoint, end: SketchPoint, angle: DrawnAngle | undefined): Edit | undefined {
    const editor = new SketchEditor(this.#geometry);
    const segments = this.#desk.settings.segmentsAmountValue;
    const vertexAt = ({ vertex, place }: SketchPoint) => (vertex === NO_ID ? editor.addVertex(place) : vertex);
    // A point on an existing vertex uses that vertex, so the new edge is joined to it; any other
    // point gets a new one.
    const [first, vertexId] = [vertexAt(start), vertexAt(end)];
    // Four segments need three vertices in between, at 1/4, 2/4 and 3/4 of the way; one segment
    // needs none.
    const segmentVertexIds = Array.from({ length: segments - 1 }, (_, at) =>
      editor.addVertex(new Vector3().lerpVectors(start.place, end.place, (at + 1) / segments)),
    );
    const row = [first, ...segmentVertexIds, vertexId];
    // Joins each vertex of the row to the next, so four segments make five vertices and four
    // edges, all in the start's group.
    for (const [at, vertex] of row.slice(1).entries()) editor.addEdge(row[at], vertex, start.group);
    const edit = editor.finish();
    // The edge can be turned afterwards only if its end is a new vertex on another edge; otherwise
    // the edit goes back without targets.
    if (!edit || !angle || end.vertex !== NO_ID) return edit;
    const { a: edgeA, b: edgeB } = this.#geometry.getEdges()[end.edge];
    return { ...edit, targets: [turnable(angle, { vertexId, segmentVertexIds, edgeA, edgeB })] };
  }
}
