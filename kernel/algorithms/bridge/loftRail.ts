import { CatmullRomCurve3, type Vector3 } from 'three';
import type { Profile } from '../../geometry/contracts';
import { readVertex } from '../../geometry/meshElements';
import { measureDistances } from '../../mesh/paths/pathFrames';
import { findNonManifoldEdgePaths } from '../../profile/borders/meshBorders';
import { createRawProfileGeometryFromSelection } from '../../profile/rawProfile';
import type { LoftSegment } from './loftSegment';

export type RailRefusal = 'empty' | 'exists' | 'incorrect' | 'intersection';

/** The columns of a surface: ring by ring the points of each. */
export type Columns = Vector3[][];

const keyOf = ({ x, y, z }: Vector3) => [x, y, z].map((value) => Math.round(value * 100) + 0).join(';');

/** A line across segments that the surface follows between them. */
export class LoftRail {
  readonly #keys: ReadonlySet<string>;
  readonly #lengths: number[];

  constructor(
    readonly name: string,
    readonly _vertices3D: readonly Vector3[],
  ) {
    this.#keys = new Set(_vertices3D.map(keyOf));
    this.#lengths = measureDistances(_vertices3D);
  }

  passes = (point: Vector3): boolean => this.#keys.has(keyOf(point));

  /** Whether this rail runs over no other points than the other one. */
  liesWithin = (other: LoftRail): boolean => [...this.#keys].every((key) => other.#keys.has(key));

  /** The point at a share of the rail's length, from the end at which `start` lies. */
  getPointAt(share: number, start: Vector3): Vector3 {
    const points = this._vertices3D;
    const last = points.length - 1;
    const isReversed = points[last].distanceToSquared(start) < points[0].distanceToSquared(start);
    const wanted = (isReversed ? 1 - share : share) * this.#lengths[last];
    const next = Math.max(
      1,
      this.#lengths.findIndex((reached) => reached >= wanted - 1e-9),
    );
    const [from, to] = [this.#lengths[next - 1], this.#lengths[next]];
    return points[next - 1].clone().lerp(points[next], to > from ? Math.min(1, (wanted - from) / (to - from)) : 0);
  }
}

/** The rail along lines of a sketch, or why it can't be one. */
export function makeRail(
  object: Profile,
  ids: { edgeIds: number[]; splineIds: number[]; arcIds: number[] },
  segments: readonly LoftSegment[],
  rails: readonly LoftRail[],
): LoftRail | RailRefusal {
  const raw = createRawProfileGeometryFromSelection(object.geometry, {
    _selectedEdgeIds: ids.edgeIds,
    _selectedSplineIds: ids.splineIds,
    _selectedArcIds: ids.arcIds,
  });
  const [path] = findNonManifoldEdgePaths(raw);
  if (!path) return 'empty';
  const rail = new LoftRail(
    object.name,
    path.map((id) => readVertex(raw, id).applyMatrix4(object.matrix)),
  );
  if (rails.some((other) => other.liesWithin(rail))) return 'exists';
  const contacts = segments.map(({ _vertices3D }) => _vertices3D.filter(rail.passes).length);
  if (contacts.some((count) => count > 1)) return 'incorrect';
  return contacts.filter((count) => count === 1).length > 1 ? rail : 'intersection';
}

/** Lays a column on the rail between the first and the last ring that both meet; false when they don't. */
function followRail(rail: LoftRail, column: Vector3[], outlines: readonly Vector3[], smoothness: number): boolean {
  const met = outlines.flatMap((point, segment) => (rail.passes(point) ? segment : []));
  const [first, last] = [met[0], met[met.length - 1]];
  if (met.length < 2) return false;
  const rings = (last - first) * smoothness;
  for (let ring = 0; ring <= rings; ring++)
    column[first * smoothness + ring]?.copy(rail.getPointAt(ring / rings, outlines[first]));
  return true;
}

/** Draws the columns beside a rail after it, most of all half way between the ends. */
function easeRing(columns: Columns, ring: number, rail: number, reach: number, weight: number): void {
  const run = Array.from(
    { length: reach * 2 + 1 },
    (_, at) => columns[(rail - reach + at + columns.length) % columns.length],
  );
  const anchors = [run[0], run[reach], run[reach * 2]].map((column) => column[ring]);
  const curve = new CatmullRomCurve3(anchors.map((point) => point.clone()));
  for (const [at, column] of run.entries()) column[ring].lerp(curve.getPoint(at / (reach * 2)), weight);
}

/** Of `outlines` each column's points on the segments. `range` is the share of the columns that rails draw along. */
export function bendToRails(
  columns: Columns,
  outlines: readonly (readonly Vector3[])[],
  rails: readonly LoftRail[],
  smoothness: number,
  range: number,
): void {
  const reach = Math.floor((range * columns.length) / 2 / Math.max(1, rails.length));
  const onRail = columns.flatMap((column, at) =>
    rails.some((rail) => followRail(rail, column, outlines[at], smoothness)) ? at : [],
  );
  const last = columns[0].length - 1;
  for (let ring = 1; reach > 0 && ring < last; ring++) {
    const weight = Math.min(1, 1.5 * Math.sin((Math.min(ring, last - ring) / last) * Math.PI));
    for (const rail of onRail) easeRing(columns, ring, rail, reach, weight);
  }
}
