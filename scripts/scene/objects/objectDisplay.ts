import { DoubleSide, type Side } from 'three';
import type { Mesh, SceneObject } from '../../../kernel/geometry/contracts';
import type { KernelMaterial } from '../../../kernel/materials/contracts';

/** Numbers per slot of a mesh's material parameters, and the one that tells whether it is shaded smoothly. */
const SLOT_LENGTH = 20;
const SMOOTH_ENTRY = 16;
const PLAIN = { wireframe: 0, renderTriangles: 1, backColoring: 0, coloringState: 1 } as const;
const SWITCHES = Object.keys(PLAIN) as (keyof typeof PLAIN)[];

function applySwitches({ uniforms }: KernelMaterial, values: Readonly<Record<keyof typeof PLAIN, number>>): void {
  for (const name of SWITCHES) if (uniforms[name]) uniforms[name].value = values[name];
}

/** Gives a mesh plain, flat, closed and unmarked faces for a picture; answers what gives it its own look back. */
function showPlainly(mesh: Mesh): () => void {
  const looks = mesh.material.map((material) => ({
    material,
    side: material.side,
    values: Object.fromEntries(SWITCHES.map((name) => [name, material.uniforms[name]?.value])) as typeof PLAIN,
  }));
  const setSide = (material: KernelMaterial, side: Side) => {
    if (material.side === side) return;
    material.side = side;
    material.needsUpdate = true;
  };
  for (const { material } of looks) {
    applySwitches(material, PLAIN);
    setSide(material, DoubleSide);
  }
  const shadeAsBefore = shadeFlat(mesh);
  return () => {
    for (const { material, side, values } of looks) {
      applySwitches(material, values);
      setSide(material, side);
    }
    shadeAsBefore();
  };
}

/** Leaves a mesh alone that is flat already: its normals would take a pass over all faces. */
function shadeFlat(mesh: Mesh): () => void {
  const { geometry } = mesh;
  const parameters = mesh.getMaterialParameters();
  const smoothSlots = Array.from({ length: mesh.getMaterialCount() }, (_, slot) => slot * SLOT_LENGTH + SMOOTH_ENTRY)
    .map((at) => [at, parameters[at]])
    .filter(([, isSmooth]) => isSmooth);
  const wasSmooth = geometry._smoothRendering;
  if (!wasSmooth && smoothSlots.length === 0) return () => {};
  const shade = (smooth: boolean) => {
    geometry._smoothRendering = smooth;
    mesh.computeFaceNormals(false, parameters);
  };
  for (const [at] of smoothSlots) parameters[at] = 0;
  shade(false);
  return () => {
    for (const [at, isSmooth] of smoothSlots) parameters[at] = isSmooth;
    shade(wasSmooth);
  };
}

/** What the editor lays over objects: the light of selected ones, and the colours of picked and highlighted parts. */
export function showMarks(objects: Iterable<SceneObject>, on: boolean): void {
  for (const { material } of objects) {
    for (const { uniforms } of [material].flat()) uniforms.coloringState.value = on ? 0 : 1;
  }
}

export function showObjectsPlainly(objects: readonly SceneObject[]): () => void {
  const restores = objects.flatMap((object) => (object.geometry.isMesh() ? showPlainly(object as Mesh) : []));
  return () => {
    for (const restore of restores) restore();
  };
}
