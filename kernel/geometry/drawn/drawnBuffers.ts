import { type BufferGeometry, type Material, Mesh, type Object3D } from 'three';
import { SurfaceMaterial } from '../../materials/surfaceMaterial';

type Buffers = BufferGeometry['attributes'];

/** Smaller geometries are handed over whole sooner than they are looked into; in corners. */
const LARGE = 50_000;
const PICTURES = ['map', 'bumpMap', 'normalMap', 'roughnessMap'] as const;

const readsColors = (material: Material) => !(material instanceof SurfaceMaterial) || material.vertexColors;
const readsPictures = (material: Material) =>
  !(material instanceof SurfaceMaterial) || PICTURES.some((name) => material[name]);

/** What the materials read of a geometry: colours and places in pictures take far more room than most solids need. */
export function listDrawnBuffers(buffers: Buffers, material: Material | readonly Material[]): Buffers {
  if (!((buffers['position']?.count ?? 0) > LARGE)) return buffers;
  const materials = [material].flat();
  const drawn = { ...buffers };
  if (!materials.some(readsColors)) delete drawn['color'];
  if (!materials.some(readsPictures)) delete drawn['uv'];
  return drawn;
}

/** Keeps from the graphics card what nothing visible in the scene reads: the library would hand over every buffer. */
export function drawWithoutSpareBuffers(scene: Object3D, draw: () => void): void {
  const whole = new Map<BufferGeometry, Buffers>();
  scene.traverseVisible((object) => {
    if (!(object instanceof Mesh)) return;
    const { geometry, material } = object;
    const known = whole.get(geometry);
    const drawn = listDrawnBuffers(known ?? geometry.attributes, material);
    if (drawn === geometry.attributes) return;
    if (!known) whole.set(geometry, geometry.attributes);
    geometry.attributes = known ? { ...geometry.attributes, ...drawn } : drawn;
  });
  try {
    draw();
  } finally {
    for (const [geometry, buffers] of whole) geometry.attributes = buffers;
  }
}
