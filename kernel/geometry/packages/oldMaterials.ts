/*
 * Turns the colours, texture keys and material lists of old projects into the slot arrays that a
 * mesh has now. Face colours and packed lists are read in separate ways, but both fill a
 * SlotArrays, which begins with default values, and hand it to the mesh. In all three arrays the
 * data of a slot begins at its number times the amount per slot, so one slot number leads to its
 * maps, colours and parameters alike.
 */
import { Color } from 'three';
import {
  DEFAULT_COLOR,
  DEFAULT_EMISSIVE_COLOR,
  DEFAULT_SPECULAR_COLOR,
  WIREFRAME_COLOR,
  WIREFRAME_THICKNESS,
} from '../../base/constants';
import { ImageMaps } from '../../materials/imageMaps';
import { markStoredEdges } from '../../materials/slotEdges';
import {
  COLORS_PER_SLOT,
  EMISSIVE,
  MAPS_PER_SLOT,
  PARAMETER,
  PARAMETERS_PER_SLOT,
  SPECULAR,
} from '../../materials/slotNumbers';
import type { Mesh } from '../contracts';
import { type LoadedObjectPackage, readNumbers, readText } from './objectPackage';

const PHONG = 0;
const MATCAP = 4;
const TEXTURE_MAP = 0;
const MATCAP_MAP = 4;
const OLD_PARAMETERS = 11;
/**
 * Slot numbers serve as indexes into a list, so the limit also bounds how many slots one stray
 * number can create.
 */
const HIGHEST_SLOT = 255;

/** The slots of an old object, each with the parameters that everything had before it could be chosen. */
class SlotArrays {
  readonly maps: Uint8Array;
  readonly colors: Float32Array;
  readonly parameters: Float32Array;

  constructor(slots: number) {
    this.maps = new Uint8Array(slots * MAPS_PER_SLOT);
    this.colors = new Float32Array(slots * COLORS_PER_SLOT);
    this.parameters = new Float32Array(slots * PARAMETERS_PER_SLOT);
    for (let slot = 0; slot < slots; slot++) {
      const at = slot * PARAMETERS_PER_SLOT;
      this.parameters.set([PHONG, 1, 50, 0.5, 0.5, 2, 1, 1, 0.5, 0, 0.98, 0], at);
      WIREFRAME_COLOR.toArray(this.parameters, at + PARAMETER.wireframeColor);
      this.parameters[at + PARAMETER.wireframeThickness] = WIREFRAME_THICKNESS;
      DEFAULT_EMISSIVE_COLOR.toArray(this.colors, slot * COLORS_PER_SLOT + EMISSIVE);
      DEFAULT_SPECULAR_COLOR.toArray(this.colors, slot * COLORS_PER_SLOT + SPECULAR);
    }
  }

  /** Old programs had one list for both kinds of pictures. */
  setPicture(slot: number, type: number, picture: number): void {
    this.parameters[slot * PARAMETERS_PER_SLOT] = type;
    this.maps[slot * MAPS_PER_SLOT + (type === PHONG ? TEXTURE_MAP : MATCAP_MAP)] = picture;
  }

  applyTo(mesh: Mesh): void {
    mesh.setMaterialMaps(this.maps);
    mesh.setMaterialColors(this.colors);
    mesh.setMaterialParameters(markStoredEdges(this.parameters));
  }
}

/** A colour written as a number, decimal or with a leading "0x". */
export function readGlobalColor(source: LoadedObjectPackage): Color | undefined {
  // Text comes first, then the plain field; without either, NaN fails the check and the caller
  // gets undefined. Number reads "0x3366cc" as well as "3368652".
  const value = Number(readText(source, 'globalColor') ?? Reflect.get(source, 'globalColor') ?? Number.NaN);
  return Number.isInteger(value) && value >= 0 && value <= 0xffffff ? new Color().setHex(value) : undefined;
}

/** The colour of each slot, from the colours that old programs gave to faces. */
function readSlotColors(source: LoadedObjectPackage): Color[] {
  const faceColors = readNumbers(source, 'faceColors');
  const slots = readNumbers(source, 'faceTextures');
  const base = readGlobalColor(source) ?? DEFAULT_COLOR;
  if (!faceColors || faceColors.length < 3) return [base];
  if (!slots || slots.length === 0)
    return [new Color().fromArray(Array.from({ length: 3 }, (_, at) => faceColors[at]))];
  const colors: Color[] = [];
  // Each face has nine numbers, of which the first three are taken; 18 numbers serve faces 0 and
  // 1. Where faces share a slot, the last one decides.
  for (let face = 0; face < slots.length && face * 9 + 2 < faceColors.length; face++) {
    const [r, g, b] = [faceColors[face * 9], faceColors[face * 9 + 1], faceColors[face * 9 + 2]];
    if (slots[face] <= HIGHEST_SLOT) colors[slots[face]] = new Color(r, g, b);
  }
  // Array.from also visits the gaps that map would skip: with slots 0 and 3 filled, 1 and 2 get
  // the base colour.
  return Array.from(colors, (color) => color ?? base);
}

/** Gives a mesh of the time before packages the slots that its face colours and texture keys stand for. */
export function convertOldMaterials(source: LoadedObjectPackage, mesh: Mesh): void {
  const colors = readSlotColors(source);
  const keys = (readText(source, 'textureKeys') ?? '').split(',');
  const slots = new SlotArrays(Math.max(colors.length, 1));
  for (const [slot, color] of colors.entries()) {
    color.toArray(slots.colors, slot * COLORS_PER_SLOT);
    const picture = keys[slot] ? ImageMaps.textureMap[keys[slot]] : undefined;
    // Zero is a picture too, hence the comparison with undefined. Numbers 1 to 8 are matcaps, all
    // others plain textures.
    if (picture !== undefined) slots.setPicture(slot, picture === 0 || picture > 8 ? PHONG : MATCAP, picture);
  }
  slots.applyTo(mesh);
}

/**
 * Key 0 is picture 0, keys 1 to 8 are matcaps 0 to 7, 9 to 23 drop by seven and higher ones by
 * eight: key 9 gives picture 2, key 30 picture 22. A colour number that is missing becomes 1.
 */
function readTextureKeys(keys: ArrayLike<number>, colors: ArrayLike<number>): SlotArrays {
  const slots = new SlotArrays(keys.length);
  for (let slot = 0; slot < keys.length; slot++) {
    const key = keys[slot];
    if (key === 0) slots.setPicture(slot, PHONG, 0);
    else if (key <= 8) slots.setPicture(slot, MATCAP, key - 1);
    else slots.setPicture(slot, PHONG, key > 23 ? key - 8 : key - 7);
    for (let channel = 0; channel < 3; channel++) {
      slots.colors[slot * COLORS_PER_SLOT + channel] = colors[slot * 3 + channel] ?? 1;
    }
  }
  return slots;
}

function readSlotArrays(maps: ArrayLike<number>, colors: ArrayLike<number>, parameters: ArrayLike<number>): SlotArrays {
  const slots = new SlotArrays(Math.floor(maps.length / MAPS_PER_SLOT));
  for (let at = 0; at < slots.maps.length; at++) slots.maps[at] = maps[at];
  for (let at = 0; at < Math.min(slots.colors.length, colors.length); at++) slots.colors[at] = colors[at];
  for (let slot = 0; slot * MAPS_PER_SLOT < slots.maps.length; slot++) {
    // Old slots have 11 parameters, so slot 2 starts at 22 in the source; whatever the present
    // slot has beyond these keeps its default.
    for (let place = 0; place < OLD_PARAMETERS && slot * OLD_PARAMETERS + place < parameters.length; place++) {
      slots.parameters[slot * PARAMETERS_PER_SLOT + place] = parameters[slot * OLD_PARAMETERS + place];
    }
    const type = slots.parameters[slot * PARAMETERS_PER_SLOT];
    const matcap = slot * MAPS_PER_SLOT + MATCAP_MAP;
    // Types above 4 each stood for a matcap of their own: type 5 becomes type 4 with picture 9,
    // and its colours all become 1.
    if (type > MATCAP) {
      slots.setPicture(slot, MATCAP, type + 4);
      slots.colors.fill(1, slot * COLORS_PER_SLOT, (slot + 1) * COLORS_PER_SLOT);
    } else if (slots.maps[matcap] > 8) {
      // Picture 9 moves to 14, which leaves 9 to 13 to the old types 5 to 9 converted above.
      slots.maps[matcap] += 5;
    }
  }
  return slots;
}

/** The first packed materials came in two layouts, both with fewer kinds of materials than now. */
export function readFirstMaterials(source: LoadedObjectPackage, mesh: Mesh): void {
  const keys = readNumbers(source, 'textureKeys');
  const maps = readNumbers(source, 'materialMaps');
  // Texture keys win over material maps; with neither, the mesh is left as it is.
  if (keys && keys.length > 0) readTextureKeys(keys, readNumbers(source, 'textureColors') ?? []).applyTo(mesh);
  else if (maps && maps.length > 0) {
    const parameters = readNumbers(source, 'materialParameters') ?? [];
    readSlotArrays(maps, readNumbers(source, 'materialColors') ?? [], parameters).applyTo(mesh);
  }
}
