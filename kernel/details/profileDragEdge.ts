/*
 * Pulls a copy of a sketch edge, or of the selected chain around it, out to the pointer. The press
 * picks the edge and lays a plane on which the pointer then moves. While dragging, the copies are
 * planned anew from that press and the current hit, and the release plans them once more and hands
 * them to the desk. A press that was refused leaves nothing to plan from, so the drag and the
 * release then do nothing.
 */
import type { Vector3 } from 'three';
import type { Profile, ProfileGeometry } from '../geometry/contracts';
import { IntersectionPlane } from '../geometry/intersectionPlane';
import { NO_ID } from '../geometry/layout';
import { placeInScene } from '../geometry/meshElements';
import { wayFrom } from './angles';
import type { DetailHit, DetailHits, DetailsDesk, EditOperation } from './contracts';
import { plainPlace, toLocal } from './elements';
import { LEAST_DISTANCE, roundToStep } from './offsets';
import { GOOD, PLAIN } from './preview';
import {
  addCopies,
  copyChain,
  copyEdge,
  type EdgeChain,
  findPlaneVertices,
  findSelectedChain,
  type SketchCopy,
  wayAcross,
} from './sketchCopies';

const PLANE_SIZE = 500_000;
/**
 * Between unit vectors this cosine stands for an angle of about 2.6 degrees.
 */
const ALONG_NORMAL = 0.999;

/** Drags a new edge out of one of a sketch, or a whole chain of selected ones. */
export class ProfileDragEdge implements EditOperation {
  /** The pointer moves on the plane of the sketch. */
  readonly #plane = new IntersectionPlane();
  readonly #desk: DetailsDesk;
  readonly #object: Profile;
  /**
   * Set only when a press has passed every check, and dropped on release or by clean.
   */
  #press: { hit: DetailHit; edgeId: number; chain: EdgeChain | undefined } | undefined;

  constructor(desk: DetailsDesk, object: Profile) {
    this.#desk = desk;
    this.#object = object;
  }

  get dragSurface() {
    return this.#plane._planeMesh;
  }

  onMouseDown({ object: [hit] }: DetailHits): void {
    const { marks, settings } = this.#desk;
    // Dropped before the checks, so that a refused press can't leave an older one for the drag to
    // go on with.
    this.#press = undefined;
    if (hit.type === 'arc' || hit.type === 'spline') {
      this.#desk.warn(hit.type);
      return;
    }
    const edgeId = hit.edgeId ?? NO_ID;
    const edge = this.#geometry.getEdges()[edgeId];
    if (!edge || (settings.useSelectionOnly && !edge._selected)) return;
    // Without a chain the pressed edge is copied alone.
    const chain = findSelectedChain(this.#geometry, edgeId);
    const places = findPlaneVertices(this.#geometry, chain).map((vertex) => placeInScene(this.#object, vertex));
    this.#plane.setFromNeighborPoints(places[0], places);
    this.#plane.updatePlaneMesh(PLANE_SIZE);
    const way = wayFrom(this.#geometry.getVertices()[edge.a], this.#geometry.getVertices()[edge.b]);
    if (Math.abs(way.dot(this.#plane._normal)) > ALONG_NORMAL) return;
    this.#press = { hit, edgeId, chain };
    marks.clear();
  }

  preview({ object: [hit] }: DetailHits, isDragging: boolean): void {
    const { marks, label, preview } = this.#desk;
    if (!isDragging) {
      if (hit?.type === 'edge') marks.highlightEdge(hit.edgeId ?? NO_ID);
      return;
    }
    const copies = this.#plan(hit);
    if (!copies) return;
    label.setValue(copies[0].distance);
    // Each place spreads into three numbers, so a pair gives the six that a segment needs.
    const lines = copies.flatMap((copy) => this.#listLines(copy).flatMap((place) => [...place]));
    preview.showLines('edges', lines, copies[0].snapped ? GOOD : PLAIN);
  }

  stroke({ object: [hit] }: DetailHits): Promise<void> | undefined {
    // The plan reads the press, so it has to be made before the press is dropped in the next step.
    const [press, copies] = [this.#press, this.#plan(hit)];
    this.#press = undefined;
    if (!press || !copies) return undefined;
    const { a: startId, b: endId } = this.#geometry.getEdges()[press.edgeId];
    // A chain copies more vertices than the lesson needs; only the copies of the pressed edge's
    // own two ends are kept, in the order in which the copy lists them.
    const ends = copies[0].vertices.filter(({ startId: id }) => id === startId || id === endId);
    const [a, b] = ends.map(({ place: { x, y, z } }) => ({ x, y, z }));
    const mouseDown = { point: plainPlace(this.#object, press.hit.point), edgeId: press.edgeId };
    const mouseUp = { point: plainPlace(this.#object, hit.point) };
    return this.#desk.run({
      work: 'adding',
      refusal: 'exists',
      lesson: {
        kind: 'drag',
        detailType: 'edge',
        point: hit.point,
        data: { detailType: 'edge', mouseDown, mouseUp, previewData: { a, b } },
        purpose: 'add edge',
      },
      measured: { value: copies[0].distance, max: this.#desk.gridSize },
      edit: () => addCopies(this.#geometry, copies),
    });
  }

  clean(): void {
    this.#press = undefined;
  }

  get #geometry(): ProfileGeometry {
    return this.#object.geometry;
  }

  /** Nothing on the edge itself. */
  #plan(hit: DetailHit | undefined): SketchCopy[] | undefined {
    if (!this.#press || !hit) return undefined;
    const { edgeId, chain } = this.#press;
    const { autoPrecision, minStepSize, offset } = this.#desk.settings;
    // The surface that the pointer meets is a little tilted.
    const { _normal } = this.#plane;
    // Taking the signed distance off along the normal puts the point on the plane: one that is 0.2
    // above it moves by 0.2 against the normal.
    const point = hit.point.clone().addScaledVector(_normal, -this.#plane.distanceToVectorWithoutAbs(hit.point));
    const across = wayAcross(this.#geometry, this.#geometry.getEdges()[edgeId], toLocal(this.#object, point));
    const wanted = autoPrecision ? roundToStep(across.length(), minStepSize) : across.length();
    // Both lengths count. With a step of 5, 2.4 rounds to 0 and there is nothing to add. With a
    // step of 0.1, 0.06 rounds up to 0.1, but the pointer is still too close to the edge to give a
    // direction.
    if (wanted < LEAST_DISTANCE || across.length() < LEAST_DISTANCE) return undefined;
    // This changes the vector in place, so its length must have been read before.
    const side = across.normalize();
    const copy = (way: Vector3, distance: number, maySnap: boolean) =>
      chain
        ? copyChain(this.#geometry, edgeId, chain, way, distance)
        : copyEdge(this.#geometry, edgeId, way, distance, maySnap);
    const first = copy(side, wanted, true);
    // The opposite copy takes the distance at which the first one ended and may not snap itself,
    // so both lie equally far from the edge.
    return offset ? [first, copy(side.clone().negate(), first.distance, false)] : [first];
  }

  /** Pairs of places in the scene. */
  #listLines({ vertices, isClosed }: SketchCopy): Vector3[] {
    const toScene = (place: Vector3) => place.clone().applyMatrix4(this.#object.matrixWorld);
    // Only a copy without an endId gets a line from its source vertex.
    const rungs = vertices.flatMap(({ startId, endId, place }) =>
      endId === undefined ? [placeInScene(this.#object, startId), toScene(place)] : [],
    );
    // The slice shifts the index by one, so each place is paired with the one before it. Three
    // vertices give two sides, and a closed copy gets a third from the last back to the first.
    const sides = vertices.slice(1).flatMap(({ place }, at) => [toScene(vertices[at].place), toScene(place)]);
    if (isClosed) sides.push(toScene(vertices[vertices.length - 1].place), toScene(vertices[0].place));
    return [...rungs, ...sides];
  }
}
