import {
  Box3,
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
import { shareShownShape } from '../../../kernel/geometry/drawn/shownShape';
import { text } from '../../core/texts';
import { OutlineShader } from './outlineShader';
import type { SheetSize } from './records';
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
  /** Of the objects' box in the scene, in millimetres. */
  extent: Vector3;
}

/** In pixels; larger images are drawn in tiles, so that any graphics card has room for them. */
const TILE = 2000;
export const USUAL_SIDE = TILE;
/** An outline reaches one such part of the image to either side. */
const OUTLINE_PARTS = 1000;
/** The objects span 2 of it. */
const SPAN = 2.2;
const FAR = 1000;

function shareShape(object: SceneObject): Mesh {
  const { geometry, matrixWorld } = object;
  const shape = shareShownShape(object);
  shape.setDrawRange(geometry.drawRange.start, geometry.drawRange.count);
  const mesh = new Mesh(shape);
  matrixWorld.decompose(mesh.position, mesh.quaternion, mesh.scale);
  mesh.frustumCulled = false;
  return mesh;
}

function measure(objects: readonly SceneObject[]): { center: Vector3; extent: Vector3; scale: number } {
  const box = new Box3();
  for (const object of objects) {
    object.updateMatrixWorld();
    object.geometry.computeWorldBoundingBox(object.matrixWorld);
    box.union(object.geometry._worldBoundingBox);
  }
  const extent = box.getSize(new Vector3());
  const scale = 2 / Math.max(...extent.toArray());
  if (!(scale > 0 && Number.isFinite(scale))) throw new Error(text('projections/noExtent'));
  return { center: box.getCenter(new Vector3()), extent, scale };
}

function turnTo(direction: ViewDirection, sectionRotation: number | undefined): Matrix4 {
  const turn = new Matrix4().makeRotationFromEuler(TURNS[direction]);
  if (sectionRotation === undefined) return turn;
  return new Matrix4().makeRotationFromEuler(new Euler(sectionRotation, QUARTER, 0)).multiply(turn);
}

/** How much of an image the objects take up around its middle, in millimetres of the model. */
export function seenSize(extent: Vector3, direction: ViewDirection, sectionRotation?: number): SheetSize {
  const { min, max } = new Box3()
    .setFromCenterAndSize(new Vector3(), extent)
    .applyMatrix4(turnTo(direction, sectionRotation));
  return { width: max.x - min.x, height: max.y - min.y };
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

/** What the tiles need to find outlines: the shapes of the scene without its light. */
class OutlinePass extends ShaderPass {
  readonly #shapes: WebGLRenderTarget;

  constructor(side: number) {
    super(OutlineShader);
    const depthTexture = new DepthTexture(TILE, TILE, UnsignedInt248Type);
    depthTexture.format = DepthStencilFormat;
    const filters = { minFilter: NearestFilter, magFilter: NearestFilter };
    this.#shapes = new WebGLRenderTarget(TILE, TILE, { ...filters, stencilBuffer: true, depthTexture });
    this.uniforms['tNormals'].value = this.#shapes.texture;
    this.uniforms['tDepth'].value = depthTexture;
    this.uniforms['resolution'].value.setScalar((OUTLINE_PARTS * TILE) / side);
    this.uniforms['span'].value.set((SPAN * TILE) / side, FAR);
  }

  readShapes(renderer: WebGLRenderer, scene: Scene, camera: OrthographicCamera): void {
    renderer.setRenderTarget(this.#shapes);
    renderer.render(scene, camera);
    renderer.setRenderTarget(null);
  }
}

/** Draws parts of an image in a context of its own; with that context goes all that was made in it. */
class TileRenderer {
  readonly #camera = new OrthographicCamera(-SPAN / 2, SPAN / 2, SPAN / 2, -SPAN / 2, 0, FAR);
  readonly #renderer: WebGLRenderer;
  readonly #composer: EffectComposer;
  readonly #outlines: OutlinePass | undefined;

  constructor(
    readonly scene: Scene,
    readonly surfaces: readonly Surface[],
    outlined: boolean,
    readonly side: number,
  ) {
    this.#camera.position.z = 20;
    // The last pass draws straight to the canvas, and the face of a cut needs the stencil there as well.
    this.#renderer = new WebGLRenderer({ antialias: !outlined, alpha: true, stencil: true });
    this.#renderer.outputColorSpace = LinearSRGBColorSpace;
    this.#renderer.localClippingEnabled = true;
    this.#renderer.setSize(TILE, TILE, false);
    this.#composer = new EffectComposer(this.#renderer, new WebGLRenderTarget(TILE, TILE, { stencilBuffer: true }));
    this.#composer.addPass(new RenderPass(scene, this.#camera));
    if (!outlined) return;
    this.#outlines = new OutlinePass(side);
    this.#composer.addPass(this.#outlines);
  }

  draw(x: number, y: number): HTMLCanvasElement {
    this.#camera.setViewOffset(this.side, this.side, x, y, TILE, TILE);
    if (this.#outlines) {
      paint(this.surfaces, (look) => new MeshNormalMaterial({ ...look, flatShading: true }));
      this.#outlines.readShapes(this.#renderer, this.scene, this.#camera);
    }
    paint(this.surfaces, (look) => new MeshPhongMaterial({ ...look, color: 0xffffff, specular: 0 }));
    this.#composer.render();
    if (this.#renderer.getContext().isContextLost()) throw new Error(text('projections/noGraphics'));
    return this.#renderer.domElement;
  }

  dispose(): void {
    this.#composer.dispose();
    this.#renderer.dispose();
    this.#renderer.forceContextLoss();
  }
}

function drawImage(scene: Scene, surfaces: readonly Surface[], outlined: boolean, side: number): string {
  const image = Object.assign(document.createElement('canvas'), { width: side, height: side });
  const pen = image.getContext('2d');
  if (!pen) throw new Error(text('projections/noGraphics'));
  const tiles = new TileRenderer(scene, surfaces, outlined, side);
  // They overlap, since an outline is found from both of its sides.
  const margin = side > TILE ? Math.ceil(side / OUTLINE_PARTS) + 1 : 0;
  const step = TILE - 2 * margin;
  try {
    for (let y = 0; y < side; y += step) {
      for (let x = 0; x < side; x += step) {
        pen.drawImage(tiles.draw(x - margin, y - margin), margin, margin, step, step, x, y, step, step);
      }
    }
  } finally {
    tiles.dispose();
  }
  return image.toDataURL('image/png');
}

/** The objects seen from one side; with a rotation, cut and seen along the arrows of a section marker on that view. */
export function renderProjectionImage(
  objects: readonly SceneObject[],
  direction: ViewDirection,
  sectionRotation?: number,
  sectionOffset = 0,
  brightness = 0,
  outlined = false,
  side = USUAL_SIDE,
): ProjectionImage {
  const { center, extent, scale } = measure(objects);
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
  return { image: drawImage(scene, surfaces, outlined, side), scaleFactor: scale / SPAN, extent };
}
