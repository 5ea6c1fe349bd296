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
import { weldCorners } from '../../../kernel/base/solids/healing';
import { isClosed } from '../../../kernel/base/solids/triangles';
import { countUp } from '../../../kernel/base/sorting';

/** What a picture shows. It is drawn with several materials, which have this in common. */
export interface Surface {
  mesh: Mesh;
  look: MaterialParameters;
}

/** Wider than any picture. */
const FACE_SIDE = 10;

function isSolid({ geometry }: Mesh): boolean {
  const { start, count } = geometry.drawRange;
  const positions = Float64Array.from(geometry.attributes['position'].array.slice(start * 3, (start + count) * 3));
  return isClosed(weldCorners(positions, countUp(positions.length / 3)));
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
