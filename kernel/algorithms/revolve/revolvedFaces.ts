import { Vector3 } from 'three';
import { GEOM_TOLERANCE } from '../../base/constants';
import { PointTable } from '../../base/weld';
import type { ProfileGeometry } from '../../geometry/contracts';
import { type PathRecord, sortCoplanarPaths } from '../../profile/coplanarPaths';
import { earClippingTriangulation, type Point2 } from '../../profile/fill/triangulate';
import { processContourHoleRelations } from '../../profile/outlines/contourRelations';
import { toPathPoint } from '../../profile/outlines/paths';

export interface Axis {
  /** Unit length. */
  direction: Vector3;
  pivot: Vector3;
}

export interface Turn {
  /** In degrees, up to 360. */
  angle: number;
  segments: number;
  fillStart: boolean;
  fillEnd: boolean;
  flip: boolean;
  flipOrientation: boolean;
}

/** A path that is turned, with the way its faces look. */
interface TurnedPath extends PathRecord {
  isHole: boolean;
}

const CELLS_PER_UNIT = 1e6;
const FULL_TURN = 360;

const foot = new Vector3();
const side = new Vector3();
const arm = new Vector3();
const middle = new Vector3();

const footOn = ({ direction, pivot }: Axis, point: Vector3, out: Vector3) =>
  out.copy(pivot).addScaledVector(direction, arm.subVectors(point, pivot).dot(direction));

/** What the face between an edge and its next place adds to the volume, but for a common factor. */
function sweptVolume(from: Vector3, to: Vector3, { direction, pivot }: Axis): number {
  side.subVectors(to, from);
  const at = (point: Vector3) => {
    arm.subVectors(point, pivot);
    return foot.copy(direction).cross(arm).dot(arm.clone().cross(side));
  };
  return at(from) + 4 * at(middle.addVectors(from, to).multiplyScalar(0.5)) + at(to);
}

/** Whether the faces of a turned path look at the axis. An open one is closed along the axis. */
function looksInward(points: readonly Vector3[], closed: boolean, axis: Axis): boolean {
  const outline = [...points];
  if (!closed) {
    const ends = [points[points.length - 1], points[0]];
    outline.push(...ends.map((end) => footOn(axis, end, new Vector3())));
  }
  return outline.reduce((sum, point, at) => sum + sweptVolume(point, outline[(at + 1) % outline.length], axis), 0) < 0;
}

interface Sheet {
  paths: TurnedPath[];
  /** Of the outlines without their holes, as ids of the structure's vertices. */
  triangles: number[][];
}

/** Sorts the paths of one plane into outlines and holes, and fills what is between them. */
function fillPlane(group: ReturnType<typeof sortCoplanarPaths>[number], points: readonly Vector3[]): Sheet {
  const { paths, plane } = group;
  const flat = paths.map(({ ids }) =>
    ids.map((id): Point2 => {
      const { x, y } = plane.projectPoint(points[id].clone());
      return [x, y];
    }),
  );
  const relations = processContourHoleRelations(flat.map((outline) => outline.map(([x, y]) => toPathPoint(x, y))));
  const holes = new Set(Object.values(relations).flatMap((entry) => entry.holes));
  const triangles: number[][] = [];
  for (const [outer, entry] of Object.entries(relations)) {
    if (entry.isHole || !group.isCoplanar) continue;
    const loops = [Number(outer), ...entry.holes];
    const ids = loops.flatMap((loop) => paths[loop].ids);
    const starts = loops.slice(1).map((_, at) => loops.slice(0, at + 1).flatMap((loop) => flat[loop]).length);
    const corners = earClippingTriangulation(
      loops.flatMap((loop) => flat[loop].flat()),
      starts,
    );
    for (let at = 0; at < corners.length; at += 3) triangles.push(corners.slice(at, at + 3).map((one) => ids[one]));
  }
  return { paths: paths.map((path, at) => ({ ...path, isHole: holes.has(at) })), triangles };
}

/** The paths with the way they have to run, and the triangles of a cut across the solid, which look along the turn. */
function layOut(structure: ProfileGeometry, paths: readonly PathRecord[], axis: Axis): Sheet {
  const points = structure.getVertices();
  const oriented = paths.map(({ ids, closed }) => {
    const isInward = looksInward(
      ids.map((id) => points[id]),
      closed,
      axis,
    );
    return { ids: isInward ? ids.toReversed() : ids, closed };
  });
  const sheets = sortCoplanarPaths(
    oriented.filter(({ closed }) => closed),
    structure,
  ).map((group) => fillPlane(group, points));
  const triangles = sheets.flatMap((sheet) => sheet.triangles);
  for (const triangle of triangles) {
    const [a, b, c] = triangle.map((id) => points[id]);
    const normal = new Vector3().subVectors(b, a).cross(side.subVectors(c, a));
    middle.addVectors(a, b).add(c).divideScalar(3).sub(axis.pivot);
    if (normal.dot(arm.copy(axis.direction).cross(middle)) < 0) triangle.reverse();
  }
  const open = oriented.filter(({ closed }) => !closed).map((path) => ({ ...path, isHole: false }));
  return { paths: [...sheets.flatMap((sheet) => sheet.paths), ...open], triangles };
}

/** Every vertex of the structure at every step of the turn; what falls into one place is one vertex. */
function turnVertices(points: readonly Vector3[], axis: Axis, rings: number, step: number) {
  const table = new PointTable(points.length * rings);
  const vertices: number[] = [];
  const ids = new Int32Array(points.length * rings);
  const weld = ({ x, y, z }: Vector3) => {
    const known = table.size;
    const id = table.add(...([x, y, z].map((value) => Math.round(value * CELLS_PER_UNIT)) as [number, number, number]));
    if (id === known) vertices.push(x, y, z);
    return id;
  };
  for (let ring = 0; ring < rings; ring++) {
    for (const [at, point] of points.entries()) {
      const place = ring * points.length + at;
      const isOnAxis = footOn(axis, point, foot).distanceTo(point) < GEOM_TOLERANCE;
      if (isOnAxis && ring > 0) ids[place] = ids[at];
      else if (ring === 0) ids[place] = weld(point);
      else
        ids[place] = weld(
          middle
            .copy(point)
            .sub(axis.pivot)
            .applyAxisAngle(axis.direction, ring * step)
            .add(axis.pivot),
        );
    }
  }
  return { vertices: Float64Array.from(vertices), ids };
}

/**
 * Whether a line crosses the axis and ends soon behind it. The face looks where its first three corners do, so it has
 * to begin with the longer part.
 */
function endsBehindAxis(from: Vector3, to: Vector3, axis: Axis): boolean {
  arm.subVectors(from, footOn(axis, from, foot));
  const reach = arm.length();
  side.copy(arm);
  arm.subVectors(to, footOn(axis, to, foot));
  return side.dot(arm) < 0 && arm.length() < reach;
}

/** The face of a wall; where two corners fall together a triangle, and nothing where both pairs do. */
function pushWall(faces: number[], [a, b, c, d]: readonly number[]): void {
  if ((a === b && c === d) || (a === d && b === c)) return;
  if (a === d) faces.push(a, b, c, -1);
  else if (b === c) faces.push(a, b, d, -1);
  else faces.push(a, b, c, d);
}

/** Turns the paths of a structure about an axis. Closed outlines give solids that face outward. */
export function turnPaths(structure: ProfileGeometry, paths: readonly PathRecord[], axis: Axis, turn: Turn) {
  const points = structure.getVertices();
  const isWhole = turn.angle >= FULL_TURN;
  const rings = isWhole ? turn.segments : turn.segments + 1;
  const sense = turn.flipOrientation && !isWhole ? -1 : 1;
  const step = (sense * turn.angle * Math.PI) / 180 / turn.segments;
  // A turn the other way round would leave the faces looking inward.
  const flip = turn.flip !== sense < 0;
  const sheet = layOut(structure, paths, axis);
  const { vertices, ids } = turnVertices(points, axis, rings, step);
  const faces: number[] = [];
  const idAt = (ring: number, point: number) => ids[(ring % rings) * points.length + point];
  for (let ring = 1; ring <= turn.segments; ring++) {
    for (const path of sheet.paths) {
      const edges = path.closed ? path.ids.length : path.ids.length - 1;
      const isTurnedOver = flip !== path.isHole;
      for (let at = 0; at < edges; at++) {
        const [a, b] = [path.ids[at], path.ids[(at + 1) % path.ids.length]];
        const [first, second] = isTurnedOver ? [b, a] : [a, b];
        const before = [idAt(ring - 1, first), idAt(ring - 1, second)];
        const now = [idAt(ring, second), idAt(ring, first)];
        const isCrossed = endsBehindAxis(points[first], points[second], axis);
        pushWall(faces, isCrossed ? [...now, ...before] : [...before, ...now]);
      }
    }
  }
  const addCap = (ring: number, isStart: boolean) => {
    for (const triangle of sheet.triangles) {
      const corners = triangle.map((point) => idAt(ring, point));
      faces.push(...(isStart === flip ? corners : corners.reverse()), -1);
    }
  };
  if (!isWhole && turn.fillStart) addCap(0, true);
  if (!isWhole && turn.fillEnd) addCap(rings - 1, false);
  return { vertices, faces: Int32Array.from(faces) };
}
