import { Triangle, Vector3 } from 'three';
import type { Mesh } from '../geometry/contracts';
import { NO_ID } from '../geometry/layout';
import { cornersOfFace, endsOfEdge, placeInScene } from '../geometry/meshElements';
import { facesOfEdge } from '../region/elements';
import type { DetailHit, DetailHits, DetailsDesk, EditOperation, FurtherHits, LessonStep } from './contracts';
import { edgeOfHit, toLocal } from './elements';
import { FaceRewriter } from './faceRewriter';
import { isNearMiddle, LEAST_DISTANCE } from './offsets';
import { fillOutline, normalOf, type PlaceOf } from './polygonFilling';
import { GOOD, PLAIN } from './preview';

/** So near to an edge, in millimetres, the pointer means the edge. */
const EDGE_REACH = 1;
const MOST_SNAP_TO_MIDDLE = 5;
/** A vertex lies on a side when the way over it is longer by this share at most. */
const MOST_DETOUR = 0.001;
/** The cosine of 20 degrees, between the triangles as which a quad is drawn. */
const FOLD = 0.94;
export const ADDING = 'add Vertex to the selected object';

const one = new Vector3();
const other = new Vector3();

/** Where a click puts a vertex: everything in the scene. */
interface Plan {
  lesson: Pick<LessonStep, 'kind' | 'detailType' | 'data' | 'purpose'>;
  place: Vector3;
  isExact: boolean;
  /** The corners that are joined to it. */
  joined: number[];
  write(rewriter: FaceRewriter): void;
}

/** How far along an edge a vertex goes, from 0 to 1, drawn to the middle; nothing next to an end. */
export function computeVertexAlphaValue(start: Vector3, end: Vector3, point: Vector3): number | undefined {
  const length = start.distanceTo(end);
  const distance = start.distanceTo(point);
  if (distance < LEAST_DISTANCE || length - distance < LEAST_DISTANCE) return undefined;
  return isNearMiddle(distance / length) ? 0.5 : distance / length;
}

/** Puts a vertex into a face or on an edge, or makes one that a neighbour has there a corner of the face. */
export class MeshAddVertex implements EditOperation {
  readonly #desk: DetailsDesk;
  readonly #mesh: Mesh;
  /** The edge on which the vertex slides while the button is down. */
  #edge = NO_ID;

  constructor(desk: DetailsDesk, mesh: Mesh) {
    this.#desk = desk;
    this.#mesh = mesh;
  }

  get furtherHits(): readonly FurtherHits[] {
    return this.#desk.settings.snapToNeighbors ? ['vertexPoints'] : [];
  }

  onMouseDown({ object: [hit] }: DetailHits): void {
    this.#edge = edgeOfHit(this.#mesh, hit, EDGE_REACH);
  }

  preview(hits: DetailHits, isDragging: boolean): void {
    const [hit] = hits.object;
    if (!hit) return;
    const plan = this.#plan(hits, isDragging ? this.#edge : edgeOfHit(this.#mesh, hit, EDGE_REACH));
    if (!plan) return;
    const color = plan.isExact ? GOOD : PLAIN;
    const lines = plan.joined.flatMap((corner) => [...placeInScene(this.#mesh, corner), ...plan.place]);
    this.#desk.preview.showLines('edges', lines, color);
    this.#desk.preview.showMarker(plan.place, color);
  }

  stroke(hits: DetailHits): Promise<void> | undefined {
    if (hits.object.length === 0) return undefined;
    const plan = this.#plan(hits, this.#edge);
    if (!plan) {
      this.#desk.warn('exists');
      return undefined;
    }
    return this.#desk.run({
      work: 'adding',
      refusal: 'exists',
      lesson: { ...plan.lesson, point: plan.place },
      edit: () => {
        const rewriter = new FaceRewriter(this.#mesh.geometry);
        plan.write(rewriter);
        return { mesh: rewriter.finish() };
      },
    });
  }

  clean(): void {
    this.#edge = NO_ID;
  }

  #plan({ object: [hit], vertexPoints = [] }: DetailHits, edge: number): Plan | undefined {
    const face = hit.faceIndex ?? NO_ID;
    const neighbour = vertexPoints[0]?.index ?? NO_ID;
    const corners = cornersOfFace(this.#mesh.geometry, face);
    if (neighbour !== NO_ID && !corners.includes(neighbour) && this.#isOnSide(hit, neighbour))
      return this.#planNeighbour(hit, face, neighbour);
    return edge === NO_ID ? this.#planInFace(hit, face) : this.#planOnEdge(hit, edge);
  }

  /** The marker of a vertex elsewhere can lie before the face, too. */
  #isOnSide(hit: DetailHit, vertex: number): boolean {
    const [start, end, place] = [...endsOfEdge(this.#mesh.geometry, edgeOfHit(this.#mesh, hit)), vertex].map((id) =>
      placeInScene(this.#mesh, id),
    );
    return start.distanceTo(place) + place.distanceTo(end) < start.distanceTo(end) * (1 + MOST_DETOUR);
  }

  /** Closes the gap that a vertex on a side leaves between the faces there. */
  #planNeighbour(hit: DetailHit, face: number, vertex: number): Plan {
    const [a, b] = endsOfEdge(this.#mesh.geometry, edgeOfHit(this.#mesh, hit));
    const corners = [...cornersOfFace(this.#mesh.geometry, face)];
    return {
      lesson: {
        kind: 'clickDetail',
        detailType: 'vertex',
        data: { detailType: 'vertex', vertexId: vertex, faceId: face, edgeId: edgeOfHit(this.#mesh, hit) },
        purpose: 'combine vertices from neighboring into a unified topology',
      },
      place: placeInScene(this.#mesh, vertex),
      isExact: true,
      joined: corners.filter((corner) => corner !== a && corner !== b),
      write: (rewriter) => rewriter.splitSideOf(face, a, b, vertex),
    };
  }

  #planOnEdge({ point, alphaData, faceIndex }: DetailHit, edge: number): Plan | undefined {
    const { geometry } = this.#mesh;
    const [a, b] = endsOfEdge(geometry, edge);
    const [start, end] = [placeInScene(this.#mesh, a), placeInScene(this.#mesh, b)];
    const alpha = alphaData?.alpha ?? computeVertexAlphaValue(start, end, point);
    if (alpha === undefined) return undefined;
    const faces = facesOfEdge(geometry, edge).filter((face) => face !== NO_ID);
    const place = start.lerp(end, alpha);
    return {
      lesson: { kind: 'click', data: { alpha, edgeId: edge, faceId: faceIndex }, purpose: ADDING },
      place,
      isExact: alpha === 0.5,
      joined: faces.flatMap((face) => [...cornersOfFace(geometry, face)].filter((id) => id !== a && id !== b)),
      write: (rewriter) => rewriter.splitSide(a, b, rewriter.addVertex(toLocal(this.#mesh, place), a)),
    };
  }

  #planInFace({ point }: DetailHit, face: number): Plan {
    const whole = [...cornersOfFace(this.#mesh.geometry, face)];
    const placeOf = (corner: number) => placeInScene(this.#mesh, corner);
    const parts = divideForVertex(whole, (corner, out) => out.copy(placeOf(corner)));
    if (parts.length > 1) {
      const [start, end] = parts[0].filter((corner) => parts[1].includes(corner)).map(placeOf);
      const alpha = computeVertexAlphaValue(start, end, point);
      const place = start.lerp(end, alpha ?? 0);
      if (place.distanceTo(point) < EDGE_REACH) return this.#planFan(face, whole, [], place, alpha === 0.5);
    }
    const distanceTo = (part: number[]) => {
      const [a, b, c] = part.map(placeOf);
      return new Triangle(a, b, c).closestPointToPoint(point, one).distanceTo(point);
    };
    const corners = parts.length > 1 && distanceTo(parts[1]) < distanceTo(parts[0]) ? parts[1] : parts[0];
    const places = corners.map(placeOf);
    const middle = places.reduce((sum, place) => sum.add(place), new Vector3()).divideScalar(corners.length);
    const isExact = point.distanceTo(middle) < Math.min(measureArea(places) * 0.005, MOST_SNAP_TO_MIDDLE);
    const others = parts.filter((part) => part !== corners);
    return this.#planFan(face, corners, others, isExact ? middle : point.clone(), isExact);
  }

  /** Joins the corners to a vertex between them; the other parts stand for the rest of the face. */
  #planFan(face: number, corners: number[], others: number[][], place: Vector3, isExact: boolean): Plan {
    return {
      lesson: { kind: 'click', data: { alpha: 1, edgeId: NO_ID, faceId: face }, purpose: ADDING },
      place,
      isExact,
      joined: corners,
      write: (rewriter) => {
        const vertex = rewriter.addVertex(toLocal(this.#mesh, place), corners[0]);
        const fan = corners.map((corner, at) => [corner, corners[(at + 1) % corners.length], vertex]);
        rewriter.replaceFace(face, [...others, ...fan]);
      },
    };
  }
}

/**
 * The face itself, or the two triangles that take its place: not every place in a quad with a hollow corner sees all
 * corners, and one that is folded like a roof would lose its ridge.
 */
function divideForVertex(corners: number[], placeOf: PlaceOf): number[][] {
  const [a, b, c, d] = corners;
  const isFolded = d !== undefined && normalOf([a, b, c], placeOf).dot(normalOf([a, c, d], placeOf)) < FOLD;
  if (isFolded)
    return [
      [a, b, c],
      [a, c, d],
    ];
  return fillOutline(corners, placeOf) ?? [corners];
}

function measureArea(places: readonly Vector3[]): number {
  let area = 0;
  for (let at = 2; at < places.length; at++) {
    one.subVectors(places[at - 1], places[0]);
    area += one.cross(other.subVectors(places[at], places[0])).length() / 2;
  }
  return area;
}
