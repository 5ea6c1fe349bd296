import * as three from 'three';
import '../../kernel/threekv';
import { THREEkv } from '../../kernel/base/namespace';
import { makeBallObject, makeCubeObject, populateMaterials } from './quadCube';

/** A lit scene on the page's canvas, for looking at what the kernel makes. */
const canvas = document.querySelector('canvas') as HTMLCanvasElement;
const renderer = new three.WebGLRenderer({ canvas, preserveDrawingBuffer: true, logarithmicDepthBuffer: true });
renderer.outputColorSpace = three.LinearSRGBColorSpace;

const lamp = new three.DirectionalLight(0xffffff, 0.55);
lamp.position.set(1, 3, 2);

export interface Pixels {
  /** How many pixels have each colour, as six hexadecimal digits. */
  colors: Record<string, number>;
  /** The colour at a place, from the top left. */
  at: Record<string, string>;
}

function draw(object: three.Object3D, eye: [number, number, number] = [14, 12, 20], places: [number, number][] = []) {
  const scene = new three.Scene();
  const camera = new three.PerspectiveCamera(40, canvas.width / canvas.height, 0.1, 1000);
  camera.position.set(...eye);
  camera.lookAt(0, 0, 0);
  scene.add(object, lamp, new three.AmbientLight(0xffffff, 0.5));
  renderer.render(scene, camera);
  const gl = renderer.getContext();
  const bytes = new Uint8Array(canvas.width * canvas.height * 4);
  gl.readPixels(0, 0, canvas.width, canvas.height, gl.RGBA, gl.UNSIGNED_BYTE, bytes);
  const colorAt = (pixel: number) =>
    [...bytes.subarray(pixel * 4, pixel * 4 + 3)].map((byte) => byte.toString(16).padStart(2, '0')).join('');
  const pixels: Pixels = { colors: {}, at: {} };
  for (let pixel = 0; pixel < canvas.width * canvas.height; pixel++) {
    const color = colorAt(pixel);
    pixels.colors[color] = (pixels.colors[color] ?? 0) + 1;
  }
  for (const [x, y] of places) pixels.at[`${x},${y}`] = colorAt((canvas.height - 1 - y) * canvas.width + x);
  return pixels;
}

const drawing = { three, THREEkv, draw, makeBallObject, makeCubeObject, populateMaterials };

declare global {
  var kernelDrawing: typeof drawing;
}

globalThis.kernelDrawing = drawing;
