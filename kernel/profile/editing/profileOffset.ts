import { Vector3 } from 'three';
import { THREEkv } from '../../base/namespace';
import { type LongOperation, nextTurn, runInSlices } from '../../base/slices';
import { publish } from '../../base/utilities';
import type { ProfileGeometry, ProfileVertex } from '../../geometry/contracts';
import { IntersectionPlane } from '../../geometry/intersectionPlane';
import { checkPointsOrientation } from '../../mesh/orientation';
import { findEdgePath, walkEdgePath } from '../edgePaths';
import { cellsPerUnit, copyParts, ProfileBuilder } from '../profileBuilder';
import '../utilities';

export interface OffsetOptions {
  /** In model units; a negative one goes to the other side. */
  thickness?: number;
  useVertexNormals?: boolean;
  /** The path itself moves as far to the other side. */
  useMirroredThickness?: boolean;
  /** Joins the ends of an open path to those of its copy. */
  addConnections?: boolean;
}

const SLICE = 10_000;
const DEFAULT_THICKNESS = 5;
/** Two unit directions whose sum is shorter turn straight back. */
const TURNING_BACK = 1e-6;

const plane = new IntersectionPlane(false);
const point = new Vector3();

const directionOf = (from: Vector3, to: Vector3) => new Vector3().subVectors(to, from).normalize();

/** Slides an offset vector along the incoming direction into the plane that halves the corner. */
function slideIntoMitre(carried: Vector3, incoming: Vector3, outgoing: Vector3): Vector3 {
  const halving = point.addVectors(incoming, outgoing);
  if (halving.length() < TURNING_BACK) return carried;
  return carried.clone().addScaledVector(incoming, -carried.dot(halving) / incoming.dot(halving));
}

/** For each point the way to its copy at a distance of 1, to the right of a walker whose head is at the normal. */
function findMitres(points: readonly Vector3[], isClosed: boolean, normal: Vector3): Vector3[] {
  if (points.length === 2) {
    const across = plane.setFromPointAndNormal(points[0], directionOf(points[1], points[0]))._dx.clone();
    return [across, across];
  }
  const sides = points.map((from, at) => directionOf(from, points[(at + 1) % points.length]));
  const last = points.length - 1;
  if (!isClosed) sides[last] = sides[last - 1];
  const intoFirst = isClosed ? sides[last] : sides[0];
  let carried = new Vector3().crossVectors(intoFirst, normal).normalize();
  return sides.map((outgoing, at) => {
    carried = slideIntoMitre(carried, at === 0 ? intoFirst : sides[at - 1], outgoing);
    return carried;
  });
}

function addWall(
  builder: ProfileBuilder,
  points: ProfileVertex[],
  isClosed: boolean,
  group: number,
  options: OffsetOptions,
) {
  plane.setFromNeighborPoints(points[0], points);
  const normal = plane._normal.clone();
  if (checkPointsOrientation(points, normal)) points.reverse();
  const mitres = options.useVertexNormals
    ? points.map(({ _normal }) => (points.length === 2 ? points[0]._normal : _normal))
    : findMitres(points, isClosed, normal);
  const thickness = options.thickness ?? DEFAULT_THICKNESS;
  const weldAt = (at: number, distance: number) =>
    builder.weld(point.copy(points[at]).addScaledVector(mitres[at], distance));
  const weldBase = (at: number) => weldAt(at, options.useMirroredThickness ? -thickness : 0);
  if (points.length === 2) {
    const [start, end, startCopy, endCopy] = [weldBase(0), weldBase(1), weldAt(0, thickness), weldAt(1, thickness)];
    builder.join(start, end, group);
    if (options.addConnections) builder.join(end, endCopy, group);
    builder.join(endCopy, startCopy, group);
    if (options.addConnections) builder.join(startCopy, start, group);
    return;
  }
  const pairs = points.map((_, at) => [weldBase(at), weldAt(at, thickness)]);
  for (let at = 0; at < (isClosed ? pairs.length : pairs.length - 1); at++) {
    for (const side of [0, 1]) builder.join(pairs[at][side], pairs[(at + 1) % pairs.length][side], group);
  }
  if (isClosed || !options.addConnections) return;
  for (const [base, copy] of [pairs[0], pairs[pairs.length - 1]]) builder.join(base, copy, group);
}

/**
 * Gives every chain of a raw profile a second one beside it, inside a closed chain. The result is not drawn; 0 when
 * the operation was cancelled.
 */
export async function offsetProfile(
  profile: ProfileGeometry,
  options: OffsetOptions,
  operation: LongOperation,
): Promise<ProfileGeometry | 0> {
  const builder = new ProfileBuilder(cellsPerUnit(100));
  const isVisited = new Uint8Array(profile.getEdgeAmount());
  const offsetPathThrough = (edge: number) => {
    const edgePath = findEdgePath(profile, edge);
    for (const id of edgePath) isVisited[id] = 1;
    const walked = walkEdgePath(profile, edgePath).map((vertex) => profile.getVertices()[vertex]);
    const points = walked.filter((vertex, at) => at === 0 || !vertex.equals(walked[at - 1]));
    if (points.length < 2) return;
    addWall(builder, points, walked.length === edgePath.length, profile.getEdges()[edge]._groupID, options);
  };
  const offsetSlice = (from: number, to: number) => {
    for (let edge = from; edge < to; edge++) if (isVisited[edge] === 0) offsetPathThrough(edge);
  };
  await runInSlices(isVisited.length, SLICE, offsetSlice, operation);
  await nextTurn();
  return operation.aborting ? 0 : copyParts(profile, builder.geometry);
}

const functions = { offsetProfile };

declare module '../utilities' {
  interface ProfileGeometryUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.ProfileGeometryUtils, functions);
