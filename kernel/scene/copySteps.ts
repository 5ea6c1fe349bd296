import { Matrix4, Quaternion, Vector3 } from 'three';
import { LEAST_LENGTH } from '../base/numbers';
import type { PlainPoint, SceneObject } from '../geometry/contracts';

export type CopyOperation = 'move' | 'scale' | 'rotate' | 'skew' | 'taper' | 'bend' | 'twist' | 'mirror' | 'pivot';

const SMALLEST_SCALE = 0.001;
const SMALLEST_TWIST = 0.0001;
const RADIANS = Math.PI / 180;
const AXES = ['x', 'y', 'z'] as const;

const OWN_MIDDLE = new Vector3();

const vertex = new Vector3();
const world = new Vector3();
const size = new Vector3();
const toLocal = new Matrix4();
const shear = new Matrix4();
const turnX = new Quaternion();
const turnZ = new Quaternion();
const unitX = new Vector3(1, 0, 0);
const unitZ = new Vector3(0, 0, 1);

/** Runs over the vertices in the object's own coordinates; what the function leaves in its argument is kept. */
function changeVertices({ geometry }: SceneObject, change: (vertex: Vector3) => void): void {
  if (geometry.isMesh()) {
    const vertices = geometry.getVertices();
    for (let at = 0; at < geometry.getVertexAmount() * 3; at += 3) {
      change(vertex.fromArray(vertices, at));
      vertex.toArray(vertices, at);
    }
  } else for (const point of geometry.getVertices()) change(point);
}

function showChangedVertices({ geometry }: SceneObject): void {
  if (geometry.isMesh()) {
    geometry.updateRenderingBuffers(null, true);
    geometry.updateFacesAabbAndNormal();
  } else geometry.updateRenderingBuffers();
  geometry.computeBoundingBox();
  geometry.computeBoundingSphere();
}

/** The middle and height of the box's corners as they stand in the scene; nothing for a flat object. */
function measureHeight(object: SceneObject): { center: Vector3; height: number } | undefined {
  const { geometry, matrix } = object;
  geometry.computeBoundingBox();
  if (!geometry.boundingBox) return undefined;
  const low = geometry.boundingBox.min.clone().applyMatrix4(matrix);
  const high = geometry.boundingBox.max.clone().applyMatrix4(matrix);
  const height = high.y - low.y;
  return height > 0 ? { center: low.add(high).multiplyScalar(0.5), height } : undefined;
}

function scale(object: SceneObject, change: Vector3): boolean {
  object.geometry.computeBoundingBox();
  object.geometry.boundingBox?.getSize(size).multiply(object.scale);
  const isPossible = AXES.every((axis) => size[axis] + change[axis] >= 0);
  for (const axis of AXES) {
    const factor = isPossible && size[axis] > LEAST_LENGTH ? (size[axis] + change[axis]) / size[axis] : 1;
    object.scale[axis] = Math.max(SMALLEST_SCALE, object.scale[axis] * factor);
  }
  object.updateMatrixWorld();
  return !isPossible;
}

function skew({ geometry }: SceneObject, { x, y, z }: Vector3): void {
  shear.set(1, x / 100, 0, 0, -y / 100, 1, 0, 0, 0, z / 100, 1, 0, 0, 0, 0, 1);
  geometry.applyMatrixTopology(shear);
}

function taper(object: SceneObject, { x, z }: Vector3): void {
  const measure = measureHeight(object);
  if (!measure) return;
  const { center, height } = measure;
  const isMesh = object.geometry.isMesh();
  toLocal.copy(object.matrix).invert();
  changeVertices(object, (point) => {
    world.copy(point).applyMatrix4(object.matrix);
    const share = (world.y - center.y) / height;
    const widened = isMesh ? point : world;
    const middle = isMesh ? OWN_MIDDLE : center;
    widened.x += ((widened.x - middle.x) * share * x) / 100;
    widened.z += ((widened.z - middle.z) * share * z) / 100;
    if (!isMesh) point.copy(world).applyMatrix4(toLocal);
  });
  showChangedVertices(object);
}

function bend(object: SceneObject, { x, z }: Vector3): void {
  const measure = measureHeight(object);
  if (!measure) return;
  const { center, height } = measure;
  const isMesh = object.geometry.isMesh();
  const pivot = new Vector3();
  const bentPivot = new Vector3();
  /** A raised solid bends like one on the floor. */
  const bottom = center.y - height / 2;
  toLocal.copy(object.matrix).invert();
  changeVertices(object, (point) => {
    world.copy(point).applyMatrix4(object.matrix);
    const level = isMesh ? point.y + bottom : world.y;
    const share = (level - center.y) / height ** 2;
    pivot.set(center.x, level, center.z);
    turnZ.setFromAxisAngle(unitZ, -x * share * 2);
    turnX.setFromAxisAngle(unitX, z * share * 2);
    world.sub(pivot).applyQuaternion(turnZ).applyQuaternion(turnX).add(pivot);
    turnZ.setFromAxisAngle(unitZ, -x * share);
    turnX.setFromAxisAngle(unitX, z * share);
    bentPivot.copy(pivot).sub(center).applyQuaternion(turnZ).applyQuaternion(turnX).add(center);
    point.copy(world).add(bentPivot).sub(pivot).applyMatrix4(toLocal);
  });
  showChangedVertices(object);
}

function twist(object: SceneObject, degrees: Vector3): void {
  const { geometry } = object;
  const { x, y, z } = new Vector3().copy(degrees).multiplyScalar(RADIANS);
  const angles = { x, y, z };
  for (const axis of AXES.filter((name) => Math.abs(angles[name]) > SMALLEST_TWIST)) {
    geometry.computeBoundingBox();
    if (!geometry.boundingBox) break;
    const { min, max } = geometry.boundingBox;
    const length = (max[axis] - min[axis]) * object.scale[axis];
    if (length <= 0) continue;
    const middle = (min[axis] + max[axis]) / 2;
    changeVertices(object, (point) => {
      const share = (point[axis] - middle) / length;
      turnAboutAxes(point, x * share, y * share, z * share);
    });
    // A sketch is measured by what is drawn of it.
    if (!geometry.isMesh()) geometry.updateRenderingBuffers();
  }
  showChangedVertices(object);
}

/** First about x, then y, then z: plain numbers, since it runs once per vertex. */
function turnAboutAxes(point: Vector3, aboutX: number, aboutY: number, aboutZ: number): void {
  let { x, y, z } = point;
  let cos = Math.cos(aboutX);
  let sin = Math.sin(aboutX);
  [y, z] = [y * cos - z * sin, y * sin + z * cos];
  cos = Math.cos(aboutY);
  sin = Math.sin(aboutY);
  [x, z] = [x * cos + z * sin, z * cos - x * sin];
  cos = Math.cos(aboutZ);
  sin = Math.sin(aboutZ);
  point.set(x * cos - y * sin, x * sin + y * cos, z);
}

/**
 * Moves, scales, turns or deforms an object by a step of a series of copies. True when a scaling would have made it
 * smaller than nothing; its size then stays.
 */
export function applyCopyStep(object: SceneObject, step: PlainPoint, operation: string, multiplier = 1): boolean {
  const change = new Vector3(step.x, step.y, step.z).multiplyScalar(multiplier);
  object.updateMatrix();
  switch (operation) {
    case 'move':
      object.position.add(change);
      break;
    case 'scale':
      return scale(object, change);
    case 'rotate':
      object.rotation.set(
        object.rotation.x - change.x * RADIANS,
        object.rotation.y - change.y * RADIANS,
        object.rotation.z - change.z * RADIANS,
      );
      break;
    case 'skew':
      skew(object, change);
      break;
    case 'taper':
      taper(object, change);
      break;
    case 'bend':
      bend(object, change);
      break;
    case 'twist':
      twist(object, change);
      break;
  }
  object.updateMatrixWorld();
  return false;
}
