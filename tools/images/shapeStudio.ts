import { AmbientLight, DirectionalLight, LinearSRGBColorSpace, OrthographicCamera, Scene, WebGLRenderer } from 'three';
import '../../kernel/threekv';
import type { Geometry } from '../../kernel/geometry/geometry';
import { Mesh } from '../../kernel/geometry/mesh';
import { PhongMaterial } from '../../kernel/materials/meshMaterials';
import { centerGeometry } from '../../kernel/mesh/placement/placement';
import { GENERATORS } from '../../scripts/create/generators';
import type { PictureSource } from '../../scripts/create/imageTo3D/imageTo3D';
import { type PrimitiveParameters, readValues } from '../../scripts/create/primitiveParameters';
import { SHAPES } from '../../scripts/create/shapes';

/** Runs in a page of its own: takes a picture of every shape of the catalogue. */

const SIZE = 96;
/** Light enough for the dark theme, dark enough for the light one. */
const COLOR = 0x2fa9c2;
const MARGIN = 1.06;

const ROUND = { numberOfEdges: 24, offsetSmoothness: 1, fillTop: true, fillBottom: true };
const FOOT = { ...ROUND, bottomRadius: 45, topRadius: 70, extrusionHeight: 70 };
const VASE = {
  ...FOOT,
  segments: JSON.stringify([
    FOOT,
    { ...ROUND, bottomRadius: 70, topRadius: 30, extrusionHeight: 80 },
    { ...ROUND, bottomRadius: 30, topRadius: 50, extrusionHeight: 40 },
  ]),
};

/** A light disc on a dark ground, which a relief shows as a bowl. */
const DISC: PictureSource = {
  readPixels() {
    const size = 64;
    const data = new Uint8ClampedArray(size * size * 4).fill(255);
    for (let at = 0; at < size * size; at++) {
      const reach = Math.hypot((at % size) - size / 2, Math.floor(at / size) - size / 2) / size;
      data.fill(reach < 0.36 ? 255 : 0, at * 4, at * 4 + 3);
    }
    return { width: size, height: size, data };
  },
  trace: async () => [],
};

/** With details that can be told apart at this size. */
const SAMPLES: Readonly<Record<string, PrimitiveParameters>> = {
  screwGenerator: { radius: 30, pitch: 26, rotations: 4 },
  spiralGenerator: { revolutions: 200, height: 110 },
  gearGenerator: { teethAmount: 14, height: 14 },
  shapeGenerator: VASE,
  imageTo3D: { picture: DISC, amount: 50, resolution: 60, flip: true },
  textGenerator: { text: 'Aa', height: 70, depth: 20 },
};

const renderer = new WebGLRenderer({ alpha: true, antialias: true, preserveDrawingBuffer: true });
renderer.setSize(SIZE, SIZE, false);
renderer.outputColorSpace = LinearSRGBColorSpace;

const lamp = new DirectionalLight(0xffffff, 0.9);
lamp.position.set(0.6, 2, 1.4);

const makeShape = (key: keyof typeof SHAPES) =>
  SHAPES[key].build(readValues(SHAPES[key], {}), key === 'plane' ? [-90, 0, 0] : [0, 0, 0]);

async function makeSample(key: string): Promise<Geometry> {
  const [{ geometry }] = await GENERATORS[key].build(readValues(GENERATORS[key], SAMPLES[key] ?? {}), [0, 0, 0]);
  return geometry as Geometry;
}

function takePicture(geometry: Geometry): string {
  centerGeometry(geometry);
  geometry.computeBoundingSphere();
  const mesh = new Mesh(geometry, new PhongMaterial({ color: COLOR, wireframe: 0, specular: 0x000000 }));
  const scene = new Scene();
  scene.add(mesh, lamp, new AmbientLight(0xffffff, 0.55));
  const reach = (geometry.boundingSphere?.radius ?? 1) * MARGIN;
  const camera = new OrthographicCamera(-reach, reach, reach, -reach, 0.1, 2000);
  camera.position.set(500, 400, 700);
  camera.lookAt(0, 0, 0);
  renderer.render(scene, camera);
  return renderer.domElement.toDataURL('image/png');
}

declare global {
  var takeShapePictures: () => Promise<Record<string, string>>;
}

globalThis.takeShapePictures = async () => {
  const pictures: Record<string, string> = {};
  for (const key of Object.keys(SHAPES) as (keyof typeof SHAPES)[]) pictures[key] = takePicture(await makeShape(key));
  for (const key of Object.keys(GENERATORS)) pictures[key] = takePicture(await makeSample(key));
  return pictures;
};
