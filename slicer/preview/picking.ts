import {
  Color,
  DoubleSide,
  Matrix4,
  Mesh,
  MeshBasicMaterial,
  Raycaster,
  Scene,
  Vector2,
  Vector3,
  WebGLRenderTarget,
} from 'three';
import type { SlicerObject } from '../objects/slicerObject';
import type { Renderer } from './renderer';

/** In millimetres: depths are no more exact than that where a single pixel is drawn. */
const SAME_PLACE = 0.3;

/** Draws every object in the colour of its index, into the one pixel under the pointer. */
export function pickObject(
  view: Renderer,
  objects: readonly SlicerObject[],
  event: MouseEvent,
): SlicerObject | undefined {
  const { renderer, camera, domElement } = view;
  view.scene.updateMatrixWorld();
  const scene = new Scene();
  scene.background = new Color(0xffffff);
  const nearest = new MeshBasicMaterial({ colorWrite: false, side: DoubleSide });
  const towardsEye = camera.getWorldDirection(new Vector3()).multiplyScalar(-SAME_PLACE);
  const add = ({ geometry, matrixWorld }: Mesh, material: MeshBasicMaterial, order: number): Mesh => {
    const copy = new Mesh(geometry, material);
    copy.matrix.copy(matrixWorld);
    copy.matrixAutoUpdate = false;
    copy.renderOrder = order;
    scene.add(copy);
    return copy;
  };
  const materials = objects.map(({ meshes }, index) => {
    const material = new MeshBasicMaterial({ color: index, side: DoubleSide, depthWrite: false });
    for (const mesh of meshes) {
      add(mesh, nearest, 0);
      // Of all that end there the oldest is drawn last, and taken: it is the one to be rid of.
      add(mesh, material, objects.length - index).matrix.premultiply(new Matrix4().makeTranslation(towardsEye));
    }
    return material;
  });
  const target = new WebGLRenderTarget(1, 1);
  const pixel = new Uint8Array(4);
  const [x, y] = [event.offsetX, event.offsetY].map((offset) => Math.floor(offset * renderer.getPixelRatio()));
  camera.setViewOffset(domElement.width, domElement.height, x, y, 1, 1);
  renderer.setRenderTarget(target);
  renderer.render(scene, camera);
  renderer.readRenderTargetPixels(target, 0, 0, 1, 1, pixel);
  renderer.setRenderTarget(null);
  camera.clearViewOffset();
  for (const made of [target, nearest, ...materials]) made.dispose();
  return objects.at((pixel[0] << 16) | (pixel[1] << 8) | pixel[2]);
}

/** Of the triangle under the pointer, on the side that is seen, in the object's own frame. */
export function pickSurfaceNormal(view: Renderer, { meshes }: SlicerObject, event: MouseEvent): Vector3 | undefined {
  const { clientWidth, clientHeight } = view.domElement;
  view.scene.updateMatrixWorld();
  const caster = new Raycaster();
  caster.setFromCamera(
    new Vector2((event.offsetX / clientWidth) * 2 - 1, 1 - (event.offsetY / clientHeight) * 2),
    view.camera,
  );
  const hit = caster.intersectObjects([...meshes], false).at(0);
  if (!hit?.face) return undefined;
  const isAverted = hit.face.normal.clone().transformDirection(hit.object.matrixWorld).dot(caster.ray.direction) > 0;
  return hit.face.normal.transformDirection(hit.object.matrix).multiplyScalar(isAverted ? -1 : 1);
}
