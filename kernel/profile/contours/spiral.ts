import { Box3, CatmullRomCurve3, Matrix3, Matrix4, type Vector3 } from 'three';
import { THREEkv } from '../../base/namespace';
import { publish } from '../../base/utilities';
import { InstancedGeometry } from '../../geometry/instanced/instancedGeometry';
import { ProfileGeometry } from '../../geometry/sketch/profileGeometry';
import { linearInterpolation } from '../../mesh/vertexLayers';
import { SpiralGeometry } from '../../shapes/spiralGeometry';
import { appendEdge, appendVertex } from '../profileBuilder';
import '../utilities';
import { toSixDecimals, turnByDegrees } from './shapeMesh';

/** Stretches the points to the height, then turns them. */
function placing(points: Vector3[], height: number, turn: Matrix4): Matrix4 {
  const { min, max } = new Box3().setFromPoints(points);
  const stretch = height / (max.y - min.y);
  if (!Number.isFinite(stretch)) throw new Error('Cannot build a spiral whose measures give it no height.');
  return turn.multiply(new Matrix4().makeScale(1, stretch, 1));
}

function makeWire(points: Vector3[], matrix: Matrix4): ProfileGeometry {
  const wire = new ProfileGeometry();
  for (const point of points) {
    const vertex = appendVertex(wire.getVertices(), point.applyMatrix4(matrix));
    if (vertex > 0) appendEdge(wire.getEdges(), vertex - 1, vertex);
  }
  wire.drawGeometry();
  wire.computeVertexRings();
  return wire;
}

/** Where the tube shall be, with the normals of its faces. */
function placeTube(tube: SpiralGeometry, height: number, turn: Matrix4): SpiralGeometry {
  tube.mergeVertices();
  tube.computeFaceNormals();
  const matrix = placing(tube.vertices, height, turn);
  const normalMatrix = new Matrix3().getNormalMatrix(matrix);
  for (const vertex of tube.vertices) {
    vertex.applyMatrix4(matrix);
    vertex.set(toSixDecimals(vertex.x), toSixDecimals(vertex.y), toSixDecimals(vertex.z));
  }
  for (const { normal } of tube.faces) normal.applyNormalMatrix(normalMatrix);
  return tube;
}

/** A tube along a helix, exactly `height` tall before its turns in degrees; with at most one edge round it a wire. */
export function makeSpiral(
  bottomRadius: number,
  topRadius: number,
  height: number,
  revolves: number,
  topThickness: number,
  bottomThickness: number,
  rotationAmount: number,
  edges: number,
  radialSegments: number,
  turnX = 0,
  turnY = 0,
  turnZ = 0,
): SpiralGeometry | ProfileGeometry {
  const steps = Math.floor(radialSegments);
  if (!(steps >= 1)) throw new Error(`Cannot build a spiral of ${radialSegments} segments: it needs at least one.`);
  if (!(height > 0)) throw new Error(`Cannot build a spiral with a height of ${height}: it must be above 0.`);
  if (!rotationAmount) throw new Error('Cannot build a spiral whose turns have no height: the rotation amount is 0.');
  if (!revolves) throw new Error('Cannot build a spiral of 0 revolutions: it would have no height.');
  const shares = Array.from({ length: steps + 1 }, (_, step) => step / steps);
  const turn = turnByDegrees(turnX, turnY, turnZ);
  if (edges <= 1) {
    const points = shares.map((share) =>
      SpiralGeometry.getPoint(share, linearInterpolation(bottomRadius, topRadius, share), revolves, rotationAmount),
    );
    return makeWire(points, placing(points, height, turn));
  }
  const guide = new CatmullRomCurve3(
    shares.map((share) => SpiralGeometry.getPoint(share, topRadius, revolves, rotationAmount)),
  );
  const tube = new SpiralGeometry(
    guide,
    steps,
    topRadius,
    bottomRadius,
    topThickness,
    bottomThickness,
    edges,
    revolves,
    rotationAmount,
  );
  return placeTube(tube, height, turn);
}

/** The same as a geometry; of a long tube that takes far more time and memory. */
export function prepareSpiralGeometry(...measures: Parameters<typeof makeSpiral>): InstancedGeometry | ProfileGeometry {
  const spiral = makeSpiral(...measures);
  return spiral instanceof SpiralGeometry ? new InstancedGeometry().convertFromThreeGeometry(spiral) : spiral;
}

const functions = { prepareSpiralGeometry };

declare module '../utilities' {
  interface ContourUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.ContourUtils, functions);
