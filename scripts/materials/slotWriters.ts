/*
 * Changes single values of a material slot in two places at once: in the number arrays of the
 * mesh, from which materials are built anew, and in the materials that are drawn now. Most writers
 * are made by small factories that take the name of the parameter and of the uniform or setter,
 * store the value first and then pass it to the materials of the slot. The type and the smooth
 * shading can't be set on a material in this way, so they rebuild the material or the normals from
 * the stored numbers.
 */
import { Color, type ColorRepresentation, CubeReflectionMapping, CubeRefractionMapping, type Texture } from 'three';
import { THREEkv } from '../../kernel/base/namespace';
import type { Mesh } from '../../kernel/geometry/contracts';
import type { KernelMaterial } from '../../kernel/materials/contracts';
import { ImageMaps, MAP_KINDS, type MapKind } from '../../kernel/materials/imageMaps';
import { leaveEdgesToView, switchEdges } from '../../kernel/materials/slotEdges';
import {
  COLORS_PER_SLOT,
  EMISSIVE,
  MAPS_PER_SLOT,
  PARAMETER,
  PARAMETERS_PER_SLOT,
  SPECULAR,
} from '../../kernel/materials/slotNumbers';
import { shareTexture } from '../../kernel/materials/texturesLoading';

type TextureSetter = 'setMap' | 'setBumpMap' | 'setNormalMap' | 'setRoughnessMap' | 'setMatcap' | 'setEnvMap';

/** Which of these a slot's material has depends on its type; callers write only what it takes. */
type SlotMaterial = KernelMaterial & {
  [Setter in TextureSetter]?: (texture: Texture | null) => void;
} & {
  envMap?: Texture | null;
  setEmissive?(color: Color): void;
  setSpecular?(color: Color): void;
};

type ValueWriter<Value> = (mesh: Mesh, slot: number, value: Value) => void;
/** With `dataOnly` the picture is stored, but the material shows it only once it is built anew. */
type MapWriter = (mesh: Mesh, slot: number, key: string, dataOnly?: 0 | 1 | boolean) => void;

/** Write one value of one slot into its numbers and into the material that is drawn. */
export interface SlotWriters {
  applyType: ValueWriter<number>;
  applyColor: ValueWriter<ColorRepresentation>;
  applyEmissive: ValueWriter<ColorRepresentation>;
  applySpecular: ValueWriter<ColorRepresentation>;
  applyOpacity: ValueWriter<number>;
  applyShininess: ValueWriter<number>;
  applyRoughness: ValueWriter<number>;
  applyMetalness: ValueWriter<number>;
  applyBumpScale: ValueWriter<number>;
  applyNormalScaleX: ValueWriter<number>;
  applyNormalScaleY: ValueWriter<number>;
  applyReflectivity: ValueWriter<number>;
  applyRefractivityFlag: ValueWriter<boolean | number>;
  applyRefractivity: ValueWriter<number>;
  applyWireframeVisibility: ValueWriter<boolean | number>;
  /** Takes back what the user has switched. */
  leaveWireframeToView(mesh: Mesh, slot: number): void;
  applyWireframeColor: ValueWriter<ColorRepresentation>;
  applyWireframeThickness: ValueWriter<number>;
  applySmoothShadingFlag: ValueWriter<boolean | number>;
  applyTextureMap: MapWriter;
  applyBumpMap: MapWriter;
  applyNormalMap: MapWriter;
  applyRoughnessMap: MapWriter;
  applyMatcapMap: MapWriter;
  applyEnvironmentMap: MapWriter;
}

/** While parts are hidden or picked, a slot has a material for each state of a part. */
function materialsOf(mesh: Mesh, slot: number): SlotMaterial[] {
  const slots = mesh.getMaterialCount();
  // The materials lie in rounds of one per slot: with 2 slots and 6 materials, slot 1 has the
  // places 1, 3 and 5.
  return mesh.material.filter((_, index) => index % slots === slot);
}

function store(mesh: Mesh, slot: number, name: keyof typeof PARAMETER, value: number): void {
  // Each slot has a block of its own in one flat array, so the slot picks the block and the name
  // the place in it.
  mesh.getMaterialParameters()[slot * PARAMETERS_PER_SLOT + PARAMETER[name]] = value;
}

export const readParameter = (mesh: Mesh, slot: number, name: keyof typeof PARAMETER): number =>
  mesh.getMaterialParameters()[slot * PARAMETERS_PER_SLOT + PARAMETER[name]];

function writeUniform(mesh: Mesh, slot: number, uniform: string, value: unknown): void {
  for (const material of materialsOf(mesh, slot)) {
    // The uniform has to exist on the material, otherwise this throws. An object passed as value,
    // such as a Color, is shared by the materials of the slot.
    material.uniforms[uniform].value = value;
    material.needsUpdate = true;
  }
}

const number =
  (name: keyof typeof PARAMETER, uniform: string): ValueWriter<number> =>
  (mesh, slot, value) => {
    store(mesh, slot, name, value);
    writeUniform(mesh, slot, uniform, value);
  };

function writeEdges(mesh: Mesh, slot: number, write: typeof leaveEdgesToView): void {
  // A view, not a copy: what `write` changes lands in the numbers of the mesh. It starts at the
  // slot, so places in it are those of PARAMETER without an offset.
  const parameters = mesh.getMaterialParameters().subarray(slot * PARAMETERS_PER_SLOT);
  write(parameters, THREEkv.RENDERING_MODE);
  // Read back only after `write`, which settles the value from the switch and the rendering mode.
  writeUniform(mesh, slot, 'wireframe', parameters[PARAMETER.wireframe]);
}

const normalScale =
  (name: 'normalScaleX' | 'normalScaleY', axis: 'x' | 'y'): ValueWriter<number> =>
  (mesh, slot, value) => {
    store(mesh, slot, name, value);
    for (const material of materialsOf(mesh, slot)) {
      // Only one axis of the existing vector is set, so the other keeps its value.
      material.uniforms.normalScale.value[axis] = value;
      material.needsUpdate = true;
    }
  };

const color =
  (offset: number, setter: 'setColor' | 'setEmissive' | 'setSpecular'): ValueWriter<ColorRepresentation> =>
  (mesh, slot, value) => {
    const written = new Color(value);
    // Fills three numbers in a row, starting at the offset of this colour within the slot.
    written.toArray(mesh.getMaterialColors(), slot * COLORS_PER_SLOT + offset);
    // A material type without this setter is skipped, yet the colour stays stored for a type that
    // has it.
    for (const material of materialsOf(mesh, slot)) material[setter]?.(written);
  };

const map =
  (kind: MapKind, setter: TextureSetter): MapWriter =>
  (mesh, slot, key, dataOnly) => {
    const entry = ImageMaps[`${kind}Map`][key];
    // What is stored is the entry's number in the list, not its key; the kind's position in
    // MAP_KINDS gives the place within the slot.
    mesh.getMaterialMaps()[slot * MAPS_PER_SLOT + MAP_KINDS.indexOf(kind)] = entry;
    if (dataOnly) return;
    // An entry without a picture becomes null, which is handed to the setter like a picture.
    const texture = ImageMaps[`${kind}Data`][entry]?.map ?? null;
    const own = kind === 'environment' ? makeOwnEnvironment(mesh, slot, texture) : texture;
    for (const material of materialsOf(mesh, slot)) material[setter]?.(own);
  };

/** How the surroundings are mirrored is set on the texture: shared, it would change every object that has it. */
function makeOwnEnvironment(mesh: Mesh, slot: number, shared: Texture | null): Texture | null {
  // One texture is made for each call and goes to all materials of the slot, so a later change of
  // its mapping reaches them together.
  const own = shared && shareTexture(shared);
  // Taken from the stored flag, so a new picture keeps the refraction that was chosen before it.
  if (own) own.mapping = mappingFor(readParameter(mesh, slot, 'refracts') === 1);
  return own;
}

const mappingFor = (refracts: boolean) => (refracts ? CubeRefractionMapping : CubeReflectionMapping);

export const slotWriters: SlotWriters = {
  applyType(mesh, slot, type) {
    store(mesh, slot, 'type', type);
    // Only the material at the slot's own place is replaced below, while hidden or picked parts
    // may have added more. Part rendering is therefore ended first, and drawParts sets it up again
    // from the new material.
    mesh.disablePartRendering();
    // Has to come before the place is overwritten, since three.js frees a material's resources
    // only on dispose.
    mesh.material[slot].dispose();
    mesh.material[slot] = mesh.generateMaterialFromData(slot);
    mesh.drawParts();
  },
  applyColor: color(0, 'setColor'),
  applyEmissive: color(EMISSIVE, 'setEmissive'),
  applySpecular: color(SPECULAR, 'setSpecular'),
  applyOpacity(mesh, slot, opacity) {
    store(mesh, slot, 'opacity', opacity);
    // The opacity is held both as a property of the material and as a uniform, and the two have to
    // agree.
    for (const material of materialsOf(mesh, slot)) material.opacity = opacity;
    writeUniform(mesh, slot, 'opacity', opacity);
  },
  applyShininess: number('shininess', 'shininess'),
  applyRoughness: number('roughness', 'roughness'),
  applyMetalness: number('metalness', 'metalness'),
  applyBumpScale: number('bumpScale', 'bumpScale'),
  applyNormalScaleX: normalScale('normalScaleX', 'x'),
  applyNormalScaleY: normalScale('normalScaleY', 'y'),
  applyReflectivity: number('reflectivity', 'reflectivity'),
  applyRefractivityFlag(mesh, slot, refracts) {
    // Stored even if there are no surroundings yet; makeOwnEnvironment reads it as soon as a
    // picture is applied.
    store(mesh, slot, 'refracts', refracts ? 1 : 0);
    for (const material of materialsOf(mesh, slot)) {
      if (!material.envMap) continue;
      material.envMap.mapping = mappingFor(Boolean(refracts));
      material.needsUpdate = true;
    }
  },
  applyRefractivity: number('refractivity', 'refractionRatio'),
  applyWireframeVisibility(mesh, slot, shown) {
    writeEdges(mesh, slot, (parameters, mode) => switchEdges(parameters, Boolean(shown), mode));
  },
  leaveWireframeToView: (mesh, slot) => writeEdges(mesh, slot, leaveEdgesToView),
  applyWireframeColor(mesh, slot, value) {
    const written = new Color(value);
    // This colour lies among the parameters, as three numbers from wireframeColor on, and not in
    // the colour array.
    written.toArray(mesh.getMaterialParameters(), slot * PARAMETERS_PER_SLOT + PARAMETER.wireframeColor);
    writeUniform(mesh, slot, 'wireframeLightColor', written);
  },
  applyWireframeThickness: number('wireframeThickness', 'wireframeThickness'),
  applySmoothShadingFlag(mesh, slot, smooth) {
    store(mesh, slot, 'smoothShading', smooth ? 1 : 0);
    // Smoothness shows in the normals, not in a uniform. They are computed from the parameters, so
    // the flag must be stored first.
    mesh.computeFaceNormals(false, mesh.getMaterialParameters());
  },
  applyTextureMap: map('texture', 'setMap'),
  applyBumpMap: map('bump', 'setBumpMap'),
  applyNormalMap: map('normal', 'setNormalMap'),
  applyRoughnessMap: map('roughness', 'setRoughnessMap'),
  applyMatcapMap: map('matcap', 'setMatcap'),
  applyEnvironmentMap: map('environment', 'setEnvMap'),
};
