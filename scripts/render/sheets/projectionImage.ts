import {
  Box3,
  BufferAttribute,
  BufferGeometry,
  Color,
  DepthStencilFormat,
  DepthTexture,
  DirectionalLight,
  DoubleSide,
  Euler,
  Group,
  LinearSRGBColorSpace,
  type Material,
  type MaterialParameters,
  Matrix4,
  Mesh,
  MeshNormalMaterial,
  MeshPhongMaterial,
  NearestFilter,
  OrthographicCamera,
  Scene,
  UnsignedInt248Type,
  Vector3,
  WebGLRenderer,
  WebGLRenderTarget,
} from 'three';
import { EffectComposer } from 'three/addons/postprocessing/EffectComposer.js';
import { RenderPass } from 'three/addons/postprocessing/RenderPass.js';
import { ShaderPass } from 'three/addons/postprocessing/ShaderPass.js';
import type { SceneObject } from '../../../kernel/geometry/contracts';
import { text } from '../../core/texts';
import { OutlineShader } from './outlineShader';
import { cutOpen, type Surface } from './sectionCut';

const QUARTER = Math.PI / 2;

const TURNS = {
  top: new Euler(QUARTER, 0, 0),
  front: new Euler(),
  right: new Euler(0, -QUARTER, 0),
  bottom: new Euler(-QUARTER, 0, 0),
  back: new Euler(0, Math.PI, 0),
  left: new Euler(0, QUARTER, 0),
};

export type ViewDirection = keyof typeof TURNS;
export const VIEW_DIRECTIONS = Object.keys(TURNS) as ViewDirection[];

interface ProjectionImage {
  /** A PNG as a data address. */
  image: string;
  /** One over the millimetres that the image spans. */
  scaleFactor: number;
}

const SIDE = 2000;
/** The objects span 2 of it. */
const SPAN = 2.2;
const FAR = 1000;

/** Shares the numbers, not the attributes: those remember what the editor's own renderer has uploaded. */
function shareShape({ geometry, matrixWorld }: SceneObject): Mesh {
  const shape = new BufferGeometry();
  for (const name of ['position', 'normal'])
    shape.setAttribute(name, new BufferAttribute(geometry.attributes[name].array, 3));
  shape.setDrawRange(geometry.drawRange.start, geometry.drawRange.count);
  const mesh = new Mesh(shape);
  matrixWorld.decompose(mesh.position, mesh.quaternion, mesh.scale);
  mesh.frustumCulled = false;
  return mesh;
}

function measure(objects: readonly SceneObject[]): { center: Vector3; scale: number } {
  const box = new Box3();
  for (const object of objects) {
    object.updateMatrixWorld();
    object.geometry.computeWorldBoundingBox(object.matrixWorld);
    box.union(object.geometry._worldBoundingBox);
  }
  const scale = 2 / Math.max(...box.getSize(new Vector3()).toArray());
  if (!(scale > 0 && Number.isFinite(scale))) throw new Error(text('projections/noExtent'));
  return { center: box.getCenter(new Vector3()), scale };
}

function turnTo(direction: ViewDirection, sectionRotation: number | undefined): Matrix4 {
  const turn = new Matrix4().makeRotationFromEuler(TURNS[direction]);
  if (sectionRotation === undefined) return turn;
  return new Matrix4().makeRotationFromEuler(new Euler(sectionRotation, QUARTER, 0)).multiply(turn);
}

function makeLights(brightness: number): DirectionalLight[] {
  const light = (x: number, y: number, intensity: number) => {
    const made = new DirectionalLight(0xffffff, Math.min(intensity, 1));
    made.position.set(x, y, 2);
    return made;
  };
  return [light(0, 0, brightness), ...[2, -2].flatMap((x) => [2, -2].map((y) => light(x, y, 3 * brightness)))];
}

function paint(surfaces: readonly Surface[], makeMaterial: (look: MaterialParameters) => Material): void {
  for (const { mesh, look } of surfaces) mesh.material = makeMaterial(look);
}

function makeOutlinePass(renderer: WebGLRenderer, scene: Scene, camera: OrthographicCamera) {
  const depthTexture = new DepthTexture(SIDE, SIDE, UnsignedInt248Type);
  depthTexture.format = DepthStencilFormat;
  const filters = { minFilter: NearestFilter, magFilter: NearestFilter };
  const shapes = new WebGLRenderTarget(SIDE, SIDE, { ...filters, stencilBuffer: true, depthTexture });
  renderer.setRenderTarget(shapes);
  renderer.render(scene, camera);
  renderer.setRenderTarget(null);
  const pass = new ShaderPass(OutlineShader);
  pass.uniforms['tNormals'].value = shapes.texture;
  pass.uniforms['tDepth'].value = shapes.depthTexture;
  pass.uniforms['resolution'].value.setScalar(SIDE / 2);
  pass.uniforms['span'].value.set(SPAN, FAR);
  return pass;
}

/** In a context of its own; with that context goes all that was made in it. */
function draw(scene: Scene, surfaces: readonly Surface[], outlined: boolean): string {
  const camera = new OrthographicCamera(-SPAN / 2, SPAN / 2, SPAN / 2, -SPAN / 2, 0, FAR);
  camera.position.z = 20;
  const renderer = new WebGLRenderer({ antialias: !outlined, alpha: true });
  const composer = new EffectComposer(renderer, new WebGLRenderTarget(SIDE, SIDE, { stencilBuffer: true }));
  try {
    renderer.outputColorSpace = LinearSRGBColorSpace;
    renderer.localClippingEnabled = true;
    renderer.setSize(SIDE, SIDE, false);
    composer.addPass(new RenderPass(scene, camera));
    if (outlined) {
      paint(surfaces, (look) => new MeshNormalMaterial({ ...look, flatShading: true }));
      composer.addPass(makeOutlinePass(renderer, scene, camera));
    }
    paint(surfaces, (look) => new MeshPhongMaterial({ ...look, color: 0xffffff, specular: 0 }));
    composer.render();
    if (renderer.getContext().isContextLost()) throw new Error(text('projections/noGraphics'));
    return renderer.domElement.toDataURL('image/png');
  } finally {
    composer.dispose();
    renderer.dispose();
    renderer.forceContextLoss();
  }
}

/** The objects seen from one side; with a rotation, cut and seen along the arrows of a section marker on that view. */
export function renderProjectionImage(
  objects: readonly SceneObject[],
  direction: ViewDirection,
  sectionRotation?: number,
  sectionOffset = 0,
  brightness = 0,
  outlined = false,
): ProjectionImage {
  const { center, scale } = measure(objects);
  const shapes = objects.map(shareShape);
  const centring = new Matrix4().makeTranslation(center.negate());
  const group = new Group().add(...shapes);
  group.applyMatrix4(turnTo(direction, sectionRotation).scale(new Vector3().setScalar(scale)).multiply(centring));
  const scene = new Scene().add(group, ...makeLights(brightness));
  scene.background = new Color(0xffffff);
  const surfaces =
    sectionRotation === undefined
      ? shapes.map((mesh) => ({ mesh, look: { side: DoubleSide } }))
      : cutOpen(scene, shapes, -sectionOffset * scale);
  return { image: draw(scene, surfaces, outlined), scaleFactor: scale / SPAN };
}
