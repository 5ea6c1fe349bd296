import type { Vector3 } from 'three';
import { BoxGrid } from '../../base/boxGrid';
import { type IndexTriple, triangulateRegions } from '../../base/delaunay';
import { hooks } from '../../base/hooks';
import { PairTable } from '../../base/pairTable';
import { edgeIdsOfFace, endsOfEdge } from '../../geometry/meshElements';
import { findBridges } from '../fill/bridges';
import { nameCorners } from '../fill/regionFaces';
import type { Point2 } from '../fill/triangulate';
import { flatten, unflatten } from '../planes/planeFrames';
import { UsedVertices } from '../profileBuilder';
import type { CutVertices } from './cutVertices';
import { boxAround, type FacePatch, sideOf } from './facePatch';

interface OutlineEdge {
  id: number;
  ends: [number, number];
  from: Point2;
  to: Point2;
}

/** A point of a line of the sketch; one outside the polygon has no vertex. */
interface Stop {
  point: Point2;
  vertex?: number;
}

/** A piece of a line whose middle is this close to the outline runs along it. */
const ON_OUTLINE = 1e-6;

export const middleOf = (points: readonly Point2[]): Point2 => [
  points.reduce((sum, [x]) => sum + x, 0) / points.length,
  points.reduce((sum, [, y]) => sum + y, 0) / points.length,
];

/** How far along the segment its point nearest to the given one lies, and how far that is. */
function footOf([x, y]: Point2, from: Point2, to: Point2): { share: number; distance: number } {
  const [dx, dy] = [to[0] - from[0], to[1] - from[1]];
  const share = Math.min(1, Math.max(0, ((x - from[0]) * dx + (y - from[1]) * dy) / (dx * dx + dy * dy || 1)));
  return { share, distance: Math.hypot(from[0] + dx * share - x, from[1] + dy * share - y) };
}

/** The lines of a sketch on one flat polygon. They bend to meet its outline, which itself never moves. */
export class PolygonCut {
  /** Two vertices for each piece of a line inside the polygon. */
  readonly #pieces: [number, number][] = [];
  readonly #outline: OutlineEdge[];
  readonly #grid = new BoxGrid();
  readonly #stops = new Map<Vector3, Stop>();

  constructor(
    private readonly vertices: CutVertices,
    readonly patch: FacePatch,
    faceIds: readonly number[],
  ) {
    const { geometry } = vertices;
    const edgeIds = faceIds.flatMap((face) => [...edgeIdsOfFace(geometry, face)]);
    this.#outline = edgeIds
      .filter((id) => geometry.getEdgeInnerFlags()[id] !== 1)
      .map((id) => {
        const ends = endsOfEdge(geometry, id);
        return { id, ends, from: this.pointOf(ends[0]), to: this.pointOf(ends[1]) };
      });
    for (const { from, to } of this.#outline) this.#grid.add(boxAround([from, to], vertices.near));
  }

  readonly pointOf = (vertex: number): Point2 => flatten(this.vertices.positionOf(vertex), this.patch.plane);

  addLine(from: Vector3, to: Vector3): void {
    const [start, end] = [this.#stopAt(from), this.#stopAt(to)];
    const between = this.#outlineNear(start.point, end.point).flatMap((edge) =>
      this.#meet(edge, start.point, end.point),
    );
    const shareOf = ({ point }: Stop) => footOf(point, start.point, end.point).share;
    const stops = [start, ...between.sort((one, other) => shareOf(one) - shareOf(other)), end];
    for (let at = 1; at < stops.length; at++) {
      const [a, b] = [stops[at - 1].vertex, stops[at].vertex];
      if (a === undefined || b === undefined || a === b) continue;
      if (this.#isInside(middleOf([stops[at - 1].point, stops[at].point]))) this.#pieces.push([a, b]);
    }
  }

  /** The triangles of each part, once every line has met every polygon; none when the polygon stays whole. */
  findParts(): IndexTriple[][] {
    if (this.#pieces.length === 0) return [];
    const used = new UsedVertices();
    const sides = this.#listSides().map(([a, b]): Point2 => [used.use(a), used.use(b)]);
    const isLoose = findBridges(sides.flat(), used.newToOld.length);
    const kept = new UsedVertices();
    const bounds = sides
      .filter((_, side) => isLoose[side] === 0)
      .map(([a, b]): Point2 => [kept.use(used.newToOld[a]), kept.use(used.newToOld[b])]);
    try {
      const regions = triangulateRegions(kept.newToOld.map(this.pointOf), bounds);
      const parts = regions.map(({ triangles }) => nameCorners(triangles, [kept.newToOld])).filter(this.#covers);
      return parts.length > 1 ? parts : [];
    } catch (error) {
      hooks.trace('A polygon could not be divided', error);
      return [];
    }
  }

  /** False for a region in a hole of the polygon. Its largest triangle is the least likely to be a sliver. */
  readonly #covers = (triangles: IndexTriple[]): boolean => {
    const flat = triangles.map((corners) => corners.map(this.pointOf));
    const areaOf = ([a, b, c]: Point2[]) => sideOf(a, b, c);
    const largest = flat.reduce((best, triangle) => (areaOf(triangle) > areaOf(best) ? triangle : best));
    return this.patch.halfAt(middleOf(largest)) !== undefined;
  };

  #listSides(): [number, number][] {
    const outline = this.#outline.flatMap(({ id }) => {
      const stops = this.vertices.along(id);
      return stops.slice(1).map((stop, at): [number, number] => [stops[at], stop]);
    });
    const pairs = new PairTable();
    return [...outline, ...this.#pieces].filter(([a, b]) => pairs.size === pairs.add(a, b));
  }

  #outlineNear(...points: Point2[]): OutlineEdge[] {
    return this.#grid.find(boxAround(points)).map((place) => this.#outline[place]);
  }

  #isInside(point: Point2): boolean {
    const isOn = ({ from, to }: OutlineEdge) => footOf(point, from, to).distance < ON_OUTLINE;
    return !this.#outlineNear(point).some(isOn) && this.patch.halfAt(point) !== undefined;
  }

  #onVertex(vertex: number): Stop {
    return { point: this.pointOf(vertex), vertex };
  }

  #stopAt(position: Vector3): Stop {
    const stop = this.#stops.get(position) ?? this.#makeStop(flatten(position, this.patch.plane));
    this.#stops.set(position, stop);
    return stop;
  }

  #makeStop(point: Point2): Stop {
    const [nearest] = this.#outlineNear(point)
      .map(({ id, from, to }) => ({ id, ...footOf(point, from, to) }))
      .sort((one, other) => one.distance - other.distance);
    if (nearest?.distance < this.vertices.near) return this.#onVertex(this.vertices.divide(nearest.id, nearest.share));
    const half = this.patch.halfAt(point);
    return { point, vertex: half && this.vertices.add(unflatten(point, this.patch.plane), half.blendAt(point)) };
  }

  /** Where a line passes the ends of an edge of the outline, or else crosses it. */
  #meet({ id, ends, from, to }: OutlineEdge, start: Point2, end: Point2): Stop[] {
    const passed = ends.filter((_, at) => footOf(at === 0 ? from : to, start, end).distance < this.vertices.near);
    if (passed.length > 0) return passed.map((vertex) => this.#onVertex(vertex));
    const [atFrom, atTo] = [sideOf(start, end, from), sideOf(start, end, to)];
    const runsAlong = [start, end].some((point) => footOf(point, from, to).distance < ON_OUTLINE);
    if (runsAlong || atFrom * atTo >= 0 || sideOf(from, to, start) * sideOf(from, to, end) >= 0) return [];
    return [this.#onVertex(this.vertices.divide(id, atFrom / (atFrom - atTo)))];
  }
}
