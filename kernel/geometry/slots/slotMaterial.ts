/*
 * Turns one row of a mesh's slot tables into a shader material for drawing, or into a text by
 * which slots are compared. Both results start from the slot number times the row width, and both
 * let the slot's type decide which values count. The material also depends on state outside the
 * row, such as selection, vertex colours in use and the wireframe argument, which the key leaves
 * out. A row value that shows in the material but is missing from the key would let slots that
 * look different be merged.
 */
import { Color, CubeReflectionMapping, CubeRefractionMapping, type Texture, Vector2 } from 'three';
import { THREEkv } from '../../base/namespace';
import type { KernelMaterial } from '../../materials/contracts';
import { type CatalogueEntry, ImageMaps } from '../../materials/imageMaps';
import {
  LambertMaterial,
  MatcapMaterial,
  PhongMaterial,
  PhysicalMaterial,
  ToonMaterial,
} from '../../materials/meshMaterials';
import {
  COLORS_PER_SLOT,
  EMISSIVE,
  hasEmissive,
  hasSpecular,
  MAPS_PER_SLOT,
  PARAMETER,
  PARAMETERS_PER_SLOT,
  SPECULAR,
} from '../../materials/slotNumbers';
import { shareTexture } from '../../materials/texturesLoading';
import type { Mesh } from '../contracts';

const SELECTED_LIGHT = 0.225;

/** The slot's own texture of the picture that it names; a number that the catalogue lacks is set back to "none". */
function findTexture(maps: Uint8Array, place: number, catalogue: readonly CatalogueEntry[]): Texture | null {
  const entry = catalogue[maps[place]];
  // The zero is written into the array that was passed in, so later reads of it find 0 too.
  if (!entry) maps[place] = 0;
  return entry?.map ? shareTexture(entry.map) : null;
}

/** The shader material that a slot's numbers describe. */
export function buildSlotMaterial(mesh: Mesh, slot: number, wireframe: number): KernelMaterial {
  const maps = mesh.getMaterialMaps();
  const colors = mesh.getMaterialColors();
  const parameter = (name: keyof typeof PARAMETER) =>
    mesh.getMaterialParameters()[slot * PARAMETERS_PER_SLOT + PARAMETER[name]];
  const picture = (offset: number, catalogue: readonly CatalogueEntry[]) =>
    findTexture(maps, slot * MAPS_PER_SLOT + offset, catalogue);

  const [map, bumpMap, normalMap, roughnessMap, matcap, envMap] = [
    picture(0, ImageMaps.textureData),
    picture(1, ImageMaps.bumpData),
    picture(2, ImageMaps.normalData),
    picture(3, ImageMaps.roughnessData),
    picture(4, ImageMaps.matcapData),
    picture(5, ImageMaps.environmentData),
  ];
  // In three.js the mapping belongs to the texture and not to the material, so this relies on the
  // slot having a texture object of its own.
  if (envMap) envMap.mapping = parameter('refracts') === 1 ? CubeRefractionMapping : CubeReflectionMapping;

  const usesVertexColors = mesh.areVertexColorsUsed();
  // Painted vertices bring their own colours, so the slot's give way to neutral ones: white where
  // colours are multiplied, black where light is added.
  const colorAt = (offset: number, whenPainted: number) =>
    usesVertexColors ? new Color(whenPainted) : new Color().fromArray(colors, slot * COLORS_PER_SLOT + offset);
  const common = {
    lightAmount: mesh.selected ? SELECTED_LIGHT : THREEkv.DEFAULT_LIGHT_AMOUNT,
    wireframe,
    wireframeColor: new Color().fromArray(
      mesh.getMaterialParameters(),
      slot * PARAMETERS_PER_SLOT + PARAMETER.wireframeColor,
    ),
    wireframeThickness: parameter('wireframeThickness'),
    backColor: THREEkv.BACK_FACE_COLOR,
    visible: mesh.lightSourceVisible,
    opacity: parameter('opacity'),
    vertexColors: usesVertexColors,
    color: colorAt(0, 0xffffff),
  };
  const lit = { map, emissive: colorAt(EMISSIVE, 0x000000) };
  const shining = { specular: colorAt(SPECULAR, 0x000000), shininess: parameter('shininess') };
  const relief = {
    bumpMap,
    bumpScale: parameter('bumpScale'),
    normalMap,
    normalScale: new Vector2(parameter('normalScaleX'), parameter('normalScaleY')),
  };
  const reflection = { reflectivity: parameter('reflectivity'), refractivity: parameter('refractivity') };

  switch (parameter('type')) {
    case 0:
      return new PhongMaterial({ ...common, ...lit, ...shining, ...relief, ...reflection, envMap });
    case 1:
      return new LambertMaterial({ ...common, ...lit, ...reflection, envMap });
    case 2:
      return new PhysicalMaterial({
        ...common,
        ...lit,
        ...relief,
        roughnessMap,
        roughness: parameter('roughness'),
        metalness: parameter('metalness'),
      });
    case 3:
      return new ToonMaterial({ ...common, ...lit, ...shining, ...relief, ...reflection });
    case 4:
      // Emissive, shine, relief and reflection values may stand in the row, but they have no
      // effect on this type.
      return new MatcapMaterial({ ...common, matcap });
    default:
      // An unknown type gives a plain material that takes nothing from the row.
      return new PhongMaterial();
  }
}

/** A text that two slots share exactly when they look the same, in every view. */
export function slotKey(mesh: Mesh, slot: number, override?: { color: Color }): string {
  // Views of one row, so the indexes below count from the row's start: maps[4] is the entry that
  // picture(4) reads above.
  const maps = mesh.getMaterialMaps().subarray(slot * MAPS_PER_SLOT, (slot + 1) * MAPS_PER_SLOT);
  const colors = mesh.getMaterialColors().subarray(slot * COLORS_PER_SLOT, (slot + 1) * COLORS_PER_SLOT);
  const parameters = mesh
    .getMaterialParameters()
    .subarray(slot * PARAMETERS_PER_SLOT, (slot + 1) * PARAMETERS_PER_SLOT);
  const type = parameters[PARAMETER.type];
  const usesMatcap = !hasEmissive(type);
  const hasRelief = type === 0 || type === 2 || type === 3;
  const takesEnvironment = type === 0 || type === 1 || type === 3;

  const parts: number[] = [usesMatcap ? maps[4] : maps[0]];
  if (hasRelief) parts.push(maps[1], maps[2]);
  if (type === 2) parts.push(maps[3]);
  if (takesEnvironment) parts.push(maps[5]);
  // The override replaces the base colour alone. It lets turnPaintIntoSlots ask for the key of a
  // painted slot before that slot exists.
  parts.push(...(override ? override.color.toArray() : colors.subarray(0, 3)));
  if (!usesMatcap) parts.push(...colors.subarray(EMISSIVE, EMISSIVE + 3));
  if (hasSpecular(type)) parts.push(...colors.subarray(SPECULAR, SPECULAR + 3));
  parts.push(parameters[0], parameters[1]);
  if (hasSpecular(type)) parts.push(parameters[2]);
  if (type === 2) parts.push(parameters[3], parameters[4]);
  if (hasRelief) parts.push(parameters[5], parameters[6], parameters[7]);
  if (!usesMatcap) parts.push(parameters[8], parameters[9], parameters[10]);
  // The end of subarray is exclusive, hence the + 1 to take in wireframeOfView.
  parts.push(...parameters.subarray(PARAMETER.wireframe, PARAMETER.wireframeOfView + 1));
  // The separator keeps neighbouring numbers apart: 1 and 23 give "1;23;", while 12 and 3 give
  // "12;3;".
  return `${parts.join(';')};`;
}
