import {
  BackSide,
  type BufferGeometry,
  DecrementWrapStencilOp,
  DoubleSide,
  FrontSide,
  IncrementWrapStencilOp,
  type MaterialParameters,
  Mesh,
  MeshBasicMaterial,
  NotEqualStencilFunc,
  Plane,
  PlaneGeometry,
  type Scene,
  Vector3,
} from 'three';
import { hashPoint } from '../../../kernel/base/weld';

/** What a picture shows. It is drawn with several materials, which have this in common. */
export interface Surface {
  mesh: Mesh;
  look: MaterialParameters;
}

/** Wider than any picture. */
const FACE_SIDE = 10;

function hashSide(from: number, to: number): number {
  const mixed = Math.imul(from, 0x85ebca6b) ^ to;
  return Math.imul(mixed ^ (mixed >>> 15), 0xc2b2ae35);
}

/** In a closed mesh every side has one that runs against it, so the sum is 0. A table would take seconds. */
function isSolid({ geometry }: Mesh): boolean {
  const { array } = geometry.attributes['position'];
  const { start, count } = geometry.drawRange;
  const hashAt = (at: number) => hashPoint(array[at], array[at + 1], array[at + 2]);
  const weigh = (from: number, to: number) => hashSide(from, to) - hashSide(to, from);
  let sum = 0;
  for (let at = start * 3; at < Math.min((start + count) * 3, array.length); at += 9) {
    const [a, b, c] = [hashAt(at), hashAt(at + 3), hashAt(at + 6)];
    sum = (sum + weigh(a, b) + weigh(b, c) + weigh(c, a)) | 0;
  }
  return sum === 0;
}

/** Whoever looks from the cut into material meets one far side more than near sides. */
function countSides(geometry: BufferGeometry, clippingPlanes: Plane[]): Mesh[] {
  return [
    { side: BackSide, stencilZPass: IncrementWrapStencilOp },
    { side: FrontSide, stencilZPass: DecrementWrapStencilOp },
  ].map((counting) => {
    const silent = { colorWrite: false, depthWrite: false, depthTest: false, stencilWrite: true };
    const mesh = new Mesh(geometry, new MeshBasicMaterial({ ...counting, ...silent, clippingPlanes }));
    mesh.frustumCulled = false;
    mesh.renderOrder = -1;
    return mesh;
  });
}

/** Takes away what lies before the plane at this z, and closes the solids there: else their far sides would show. */
export function cutOpen(scene: Scene, shapes: readonly Mesh[], z: number): Surface[] {
  const clippingPlanes = [new Plane(new Vector3(0, 0, -1), z)];
  for (const shape of shapes.filter(isSolid)) shape.add(...countSides(shape.geometry, clippingPlanes));
  const face = new Mesh(new PlaneGeometry(FACE_SIDE, FACE_SIDE));
  face.position.z = z;
  face.renderOrder = 1;
  scene.add(face);
  return [
    ...shapes.map((mesh) => ({ mesh, look: { side: DoubleSide, clippingPlanes } })),
    { mesh: face, look: { stencilWrite: true, stencilFunc: NotEqualStencilFunc } },
  ];
}
