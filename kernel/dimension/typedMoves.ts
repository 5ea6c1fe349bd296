import { Matrix4, Vector3 } from 'three';
import type { SceneObject } from '../geometry/contracts';
import { readVertex } from '../geometry/meshElements';
import { findAngleAxes, measureAngle } from './measureAngle';

export type MoveMode = 'start' | 'end' | 'both';

/** By how much the first and the last point of a measurement move. */
export type EndMoves = readonly [first: Vector3, last: Vector3];

const SHARES: Readonly<Record<MoveMode, readonly [number, number]>> = { start: [1, 0], end: [0, 1], both: [0.5, 0.5] };
/** An object is not scaled along an axis on which the measured direction has a smaller part than this. */
const ALONG_AXIS = 1e-6;

/** Moves the points until they are `length` apart; points at one place have no direction and stay. */
export function findLengthMoves(first: Vector3, last: Vector3, length: number, mode: MoveMode): EndMoves {
  const direction = new Vector3().subVectors(last, first).normalize();
  const change = length - first.distanceTo(last);
  const [ofFirst, ofLast] = SHARES[mode];
  return [direction.clone().multiplyScalar(-change * ofFirst), direction.multiplyScalar(change * ofLast)];
}

/** Moves the ends of the arms until these make the angle; each arm keeps its length. */
export function findAngleMoves(
  [first, middle, last]: readonly Vector3[],
  degrees: number,
  mode: MoveMode,
  drawingNormal: Vector3,
): EndMoves {
  const axes = findAngleAxes(first, middle, last, drawingNormal);
  const change = (degrees * Math.PI) / 180 - measureAngle(first, middle, last).angle;
  const normal = new Vector3().crossVectors(axes.x, axes.y).multiplyScalar(axes.isOuter ? -1 : 1);
  const turn = (point: Vector3, angle: number) =>
    new Vector3().subVectors(point, middle).applyAxisAngle(normal, angle).add(middle).sub(point);
  const [ofFirst, ofLast] = SHARES[mode];
  return [turn(first, -change * ofFirst), turn(last, change * ofLast)];
}

/** Stretches along the measured direction, about a point that stays. */
export function findStretch(first: Vector3, last: Vector3, length: number, mode: MoveMode): Matrix4 {
  const way = new Vector3().subVectors(last, first);
  const size = way.length();
  const factor = length > 0 && size > 0 ? length / size : 1;
  const [x, y, z] = way.toArray().map((part) => (Math.abs(part) < ALONG_AXIS * size ? 1 : factor));
  const fixed = first.clone().lerp(last, { start: 1, end: 0, both: 0.5 }[mode]);
  return new Matrix4()
    .makeTranslation(fixed)
    .multiply(new Matrix4().makeScale(x, y, z))
    .multiply(new Matrix4().makeTranslation(fixed.negate()));
}

/** A vertex and its way in the scene. */
export interface VertexMove {
  vertexId: number;
  way: Vector3;
}

/** The places of vertices in the coordinates of their object. */
export const readVertices = ({ geometry }: SceneObject, ids: readonly number[]): Vector3[] =>
  ids.map((id) => readVertex(geometry, id));

/** Places vertices and renews what follows from them, of a solid for the faces around them only. */
export function writeVertices({ geometry }: SceneObject, ids: readonly number[], places: readonly Vector3[]): void {
  if (geometry.isMesh()) {
    for (const [at, id] of ids.entries()) places[at].toArray(geometry.getVertices(), id * 3);
    const faces = geometry.facesFromVertices(ids);
    geometry.updateFacesAabbAndNormal(faces);
    geometry._vertexData.updateVertexNormals(ids);
    geometry.updateRenderingBuffers(faces, false, true);
  } else {
    for (const [at, id] of ids.entries()) geometry.getVertices()[id].copy(places[at]);
    // A spline may need more segments now than the buffers on the graphics card hold.
    geometry.dispose();
    geometry.drawGeometry();
    geometry.computeVertexRings();
  }
  geometry.computeBoundingBox();
  geometry.computeBoundingSphere();
}

export function moveVertices(object: SceneObject, moves: readonly VertexMove[]): void {
  const intoObject = object.matrix.clone().setPosition(0, 0, 0).invert();
  const ids = moves.map(({ vertexId }) => vertexId);
  const places = readVertices(object, ids);
  for (const [at, { way }] of moves.entries()) places[at].add(way.clone().applyMatrix4(intoObject));
  writeVertices(object, ids, places);
}
