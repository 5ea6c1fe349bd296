/*
 * Adds an edge to a mesh with two clicks. The first click becomes a point on a vertex or an edge
 * and is kept in #start; from then on both the hover and the second click go through #plan, which
 * picks the way to the pointer and returns the points to show with a deferred edit. The preview
 * draws that plan without running the edit, and stroke hands the edit to the desk. onMouseDown has
 * to come before the first stroke for press and release to differ, and clean drops a half-drawn
 * edge.
 */
import { Vector3 } from 'three';
import type { Mesh } from '../geometry/contracts';
import { NO_ID } from '../geometry/layout';
import { edgeIdsOfFace, endsOfEdge } from '../geometry/meshElements';
import { pointToLineDistance } from '../mesh/orientation';
import { type DrawnAngle, drawArc, measureAngle, meetEdge, toDegrees, toRadians, turnable } from './angles';
import type { DetailHit, DetailHits, DetailsDesk, Edit, EditOperation, LessonStep } from './contracts';
import {
  addsEdges,
  type DrawnEdge,
  drawMeshEdge,
  drawMeshEdgePath,
  findCommonFace,
  findCommonHole,
  getDataForEdgeWrap,
  wrapAndDrawEdge,
} from './edgeDrawing';
import { edgesOfVertex, getEdgeIdFromAB } from './edgeWalks';
import { GOOD, PLAIN } from './preview';
import { openEdgesAt, pointOfHit, pointOnEdge, readVertex, type SurfacePoint } from './surfacePoints';

/** Clicks that are closer, in millimetres, make no edge. */
const LEAST_LENGTH = 2;
/** A chain this much of its length off the straight line, at most, lies on the sheet that the line runs over. */
const SAG = 0.1;

interface Start {
  point: SurfacePoint;
  /**
   * The face under the press; its normal helps to direct a chain that runs over the surface.
   */
  face: number;
}

/** The way of the new edge. */
interface Plan {
  end: SurfacePoint;
  /** From point to point. */
  chain: readonly SurfacePoint[];
  /**
   * Undefined where nothing could be measured; the label then shows 0 and no arc is drawn.
   */
  angle: DrawnAngle | undefined;
  edit(): Edit | undefined;
  /** True for an end that a typed angle can move. */
  isTurnable: boolean;
}

/** Two clicks draw an edge: within a face, across a hole, or over the surface. */
export class MeshDrawEdge implements EditOperation {
  readonly #desk: DetailsDesk;
  readonly #mesh: Mesh;
  #pressed: DetailHit | undefined;
  #start: Start | undefined;

  constructor(desk: DetailsDesk, mesh: Mesh) {
    this.#desk = desk;
    this.#mesh = mesh;
  }

  onMouseDown({ object: [hit] }: DetailHits): void {
    this.#pressed = hit;
  }

  preview({ object: [hit] }: DetailHits): void {
    if (!hit) return;
    const { preview, label } = this.#desk;
    // Points are kept in mesh coordinates, the preview needs scene ones. The clone matters because
    // applyMatrix4 changes its vector in place.
    const place = (point: Vector3) => point.clone().applyMatrix4(this.#mesh.matrixWorld);
    const plan = this.#start && this.#plan(this.#start, hit);
    const end = plan?.end ?? pointOfHit(this.#mesh, hit);
    // With a start but no way to the pointer, nothing new is shown, not even the marker.
    if (this.#start && !plan) return;
    preview.showMarker(place(end.place), end.isExact ? GOOD : PLAIN);
    if (!plan) return;
    const places = plan.chain.map((point) => [...place(point.place)]);
    preview.showLines(
      'edges',
      places.slice(1).flatMap((to, at) => [...places[at], ...to]),
      PLAIN,
    );
    label.setValue(toDegrees(plan.angle?.angle ?? 0));
    if (!plan.angle) return;
    const arc = { ...plan.angle, center: place(plan.angle.center) };
    preview.showLines('arc', drawArc(arc, plan.chain[0].place.distanceTo(plan.chain[1].place) / 4), PLAIN);
  }

  stroke({ object: [hit] }: DetailHits): Promise<void> | undefined {
    if (!hit) return undefined;
    if (!this.#start) {
      this.#begin(hit);
      return undefined;
    }
    const plan = this.#plan(this.#start, hit);
    if (!plan) return undefined;
    // Has to be worked out while #start is still set. A refused edge still goes through run, with
    // an edit that returns undefined, and the next click begins a new edge either way.
    const isAllowed = this.#canEdgeBeDraw(this.#start.point, plan);
    this.#start = undefined;
    const { angle, isTurnable } = plan;
    return this.#desk.run({
      work: 'adding',
      refusal: 'exists',
      lesson: this.#describe(plan.end, hit.faceIndex ?? NO_ID, 'finish edge drawing'),
      measured: { value: toDegrees(angle?.angle ?? 0), ...(isTurnable && angle && { max: toDegrees(angle.max) }) },
      edit: () => (isAllowed ? plan.edit() : undefined),
    });
  }

  /**
   * The undo flag is touched only when an edge was begun, since #begin is what sets it.
   */
  clean(): void {
    this.#pressed = undefined;
    if (!this.#start) return;
    this.#start = undefined;
    this.#desk.setCancelToolPreviewOnUndo(false);
  }

  /** The press chooses the edge, the release the place on it. */
  #begin(release: DetailHit): void {
    const pressed = this.#pressed ?? release;
    const picked = pointOfHit(this.#mesh, pressed);
    // The matrix is cloned before it is inverted, as invert would overwrite the mesh's own
    // matrixWorld.
    const place = release.point.clone().applyMatrix4(this.#mesh.matrixWorld.clone().invert());
    // A pressed vertex stays as it is. Otherwise the release place is put on the pressed edge, so
    // dragging along an edge before letting go shifts the start without changing the edge.
    const point = picked.vertex === NO_ID ? pointOnEdge(this.#mesh.geometry, picked.edge, place) : picked;
    this.#start = { point, face: pressed.faceIndex ?? NO_ID };
    this.#desk.noteClick(this.#describe(point, this.#start.face, 'start edge drawing'));
    this.#desk.setCancelToolPreviewOnUndo(true);
  }

  #describe({ vertex, edge, place }: SurfacePoint, face: number, purpose: string): LessonStep {
    const point = place.clone().applyMatrix4(this.#mesh.matrixWorld);
    return { kind: 'click', point, data: { faceId: face, edgeId: edge, vertexId: vertex }, purpose };
  }

  /**
   * Rejects edges that are too short or already there. Two points on edges need different edges, a
   * vertex must not be an end of the other point's edge, and two vertices must not be joined yet.
   * A distance of 1.5 fails, exactly 2 passes. Longer chains are left to addsEdges, since part of
   * their way may run along existing edges.
   */
  #canEdgeBeDraw({ vertex, edge, place }: SurfacePoint, { end, chain }: Plan): boolean {
    const { geometry } = this.#mesh;
    if (place.distanceTo(end.place) < LEAST_LENGTH) return false;
    if (chain.length > 2) return addsEdges(geometry, chain);
    const isOn = (point: number, line: number) => point !== NO_ID && endsOfEdge(geometry, line).includes(point);
    if (vertex === NO_ID && end.vertex === NO_ID) return edge !== end.edge;
    if (vertex === NO_ID) return !isOn(end.vertex, edge);
    return end.vertex === NO_ID ? !isOn(vertex, end.edge) : getEdgeIdFromAB(geometry, vertex, end.vertex) === NO_ID;
  }

  /** Nothing where no way leads there. */
  #plan({ point: start, face: startFace }: Start, hit: DetailHit): Plan | undefined {
    const { geometry } = this.#mesh;
    const face = hit.faceIndex ?? NO_ID;
    const end = this.#turnToStep(start, pointOfHit(this.#mesh, hit), face);
    const segments = this.#desk.settings.segmentsAmountValue;
    const angle = this.#measure(start, end);
    // Drawing is passed as a function because a plan is made on each hover, while the new arrays
    // are needed only after a click.
    const straight = (draw: () => DrawnEdge | undefined): Plan => ({
      end,
      chain: [start, end],
      angle,
      isTurnable: end.vertex === NO_ID,
      edit: () => this.#finish(draw(), end, angle),
    });
    if (findCommonFace(geometry, start, end) !== NO_ID)
      return straight(() => drawMeshEdge(geometry, { start, end, segments }));
    const normals = geometry.getFaceNormals();
    // The sum of the start and end face normals; each normal takes three numbers, so face 4 begins
    // at index 12.
    const up = new Vector3().fromArray(normals, startFace * 3).add(new Vector3().fromArray(normals, face * 3));
    const chain = getDataForEdgeWrap(geometry, start, end, up);
    const hole = findCommonHole(geometry, start, end);
    // A chain that stays near the straight line shows that faces already fill the gap, so the hole
    // is crossed only when there is no such chain.
    if (hole && !(chain && liesOnLine(chain)))
      return straight(() => drawMeshEdgePath(geometry, hole, { start, end, segments }));
    // Two points would make a straight edge, and the checks above found no face or hole to carry
    // one.
    if (!chain || chain.length < 3) return undefined;
    const edit = () => ({ mesh: wrapAndDrawEdge(geometry, chain) });
    // The angle belongs to the first leg, as the chain may bend after it. Its end can't be turned
    // by a typed angle.
    return { end, chain, angle: this.#measure(start, chain[1]), isTurnable: false, edit };
  }

  /**
   * Adds a target for later turning only when the end lies inside an edge and an angle was
   * measured. The two ends of that edge are handed over with it; an end on a vertex gets the mesh
   * alone.
   */
  #finish(drawn: DrawnEdge | undefined, end: SurfacePoint, angle: DrawnAngle | undefined): Edit | undefined {
    if (!drawn) return undefined;
    const { arrays, vertexId, segmentVertexIds } = drawn;
    if (end.vertex !== NO_ID || !angle) return { mesh: arrays };
    const [edgeA, edgeB] = endsOfEdge(this.#mesh.geometry, end.edge);
    return { mesh: arrays, targets: [turnable(angle, { vertexId, segmentVertexIds, edgeA, edgeB })] };
  }

  #placesOf(edge: number): [Vector3, Vector3] {
    const [a, b] = endsOfEdge(this.#mesh.geometry, edge);
    return [readVertex(this.#mesh.geometry, a), readVertex(this.#mesh.geometry, b)];
  }

  /** Of the edges at the start, the one from which the angle is read. */
  #findReference(start: SurfacePoint, end: SurfacePoint): number {
    const { geometry } = this.#mesh;
    if (start.vertex === NO_ID) return start.edge;
    const face = findCommonFace(geometry, start, end);
    const near = face === NO_ID ? openEdgesAt(geometry, start.vertex) : [...edgeIdsOfFace(geometry, face)];
    const around = [...edgesOfVertex(geometry, start.vertex)];
    // The start's own edge is tried first, so it wins when it touches the vertex and belongs to
    // the shared face, or is open where no face is shared. The first edge around the vertex is the
    // last resort.
    return [start.edge, ...around].find((edge) => around.includes(edge) && near.includes(edge)) ?? around[0];
  }

  #measure(start: SurfacePoint, end: SurfacePoint): DrawnAngle | undefined {
    const reference = this.#placesOf(this.#findReference(start, end));
    return measureAngle(start.place, end.place, reference, this.#placesOf(end.edge));
  }

  /** With steps on, the edge turns to the next lower one, where that still meets the face. */
  #turnToStep(start: SurfacePoint, end: SurfacePoint, face: number): SurfacePoint {
    const { autoAnglePrecision, minAngleStep } = this.#desk.settings;
    const angle = autoAnglePrecision && end.vertex === NO_ID ? this.#measure(start, end) : undefined;
    if (!angle) return end;
    const { geometry } = this.#mesh;
    // With a step of 15, 52 degrees gives floor(3.47) = 3 and so 45. The small addition keeps an
    // angle of 44.9999999, which is 45 but for rounding, from dropping to 30.
    const stepped = toRadians(minAngleStep * Math.floor(toDegrees(angle.angle) / minAngleStep + 1e-6));
    for (const edge of edgeIdsOfFace(geometry, face)) {
      // Edges that touch the start can't be the far side of the new edge.
      if (edge === start.edge || endsOfEdge(geometry, edge).includes(start.vertex)) continue;
      const place = meetEdge(angle, stepped, this.#placesOf(edge));
      const point = place && pointOnEdge(geometry, edge, place);
      // A result that lands on a vertex is kept as that vertex. Elsewhere the computed meeting
      // place replaces the one from pointOnEdge, so the stepped angle holds exactly. The first
      // edge that is met ends the search.
      if (point) return point.vertex === NO_ID ? { ...point, place, isExact: true } : point;
    }
    return end;
  }
}

/** True when the faces under the chain already fill what lies between its ends. */
function liesOnLine(chain: readonly SurfacePoint[]): boolean {
  const [start, end] = [chain[0].place, chain[chain.length - 1].place];
  // For ends 100 apart, each point must be less than 10 from the line. Ends at the same place give
  // false, since 0 is not less than 0.
  return chain.every(({ place }) => pointToLineDistance(place, start, end) < SAG * start.distanceTo(end));
}
