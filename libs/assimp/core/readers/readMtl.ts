/*
 * Reads a material library line by line into materials by name. Each newmtl starts a material, and
 * the statements after it fill that same object in the map. Map statements are split into options
 * and path, and the picture is then asked of the companions.
 */
import type { Bytes } from '../../../native/messages';
import type { Companions } from '../companions';
import { fileNameOf } from '../companions';
import { GREY, type ModelMaterial, makePicture, type Picture, type Rgb } from '../model';
import { readText } from '../textForm';

/** How many values follow each option of a map; the file's name comes after the options and may hold blanks. */
const OPTION_VALUES: Record<string, number> = { o: 3, s: 3, t: 3, mm: 2 };

/**
 * The empty word is refused by itself because Number turns it into 0.
 */
const isNumber = (word: string | undefined) => word !== undefined && word !== '' && Number.isFinite(Number(word));

function readMapStatement(statement: string): { path: string; scale: number | undefined } {
  const words = statement.split(/\s+/);
  let at = 0;
  let scale: number | undefined;
  // The last word is never taken as an option, so something remains for the path.
  while (/^-[a-z]+$/i.test(words[at] ?? '') && at + 1 < words.length) {
    const option = words[at++].slice(1).toLowerCase();
    if (option === 'bm') scale = Number(words[at]);
    const most = OPTION_VALUES[option] ?? 1;
    // The first value is taken whatever it is, further ones only while they are numbers: "-o 1
    // wood grain.png" leaves "wood grain.png".
    for (let value = 0; value < most && (value === 0 || isNumber(words[at])); value++) at++;
  }
  return { path: words.slice(at).join(' '), scale };
}

const MAPS: Record<string, 'map' | 'bumpMap' | 'normalMap' | 'emissiveMap'> = {
  map_kd: 'map',
  map_bump: 'bumpMap',
  bump: 'bumpMap',
  norm: 'normalMap',
  map_kn: 'normalMap',
  map_ke: 'emissiveMap',
};

export function readPicture(companions: Companions, path: string): Picture | undefined {
  const file = companions.ask(path);
  return file && makePicture(fileNameOf(file.name), file.bytes);
}

/** The materials of a library by name. */
export function readMtl(bytes: Bytes, companions: Companions): Map<string, ModelMaterial> {
  const materials = new Map<string, ModelMaterial>();
  // Takes statements that come before the first newmtl; it is not in the map, so they are dropped.
  let material: ModelMaterial = { name: '', color: GREY };
  for (const line of readText(bytes).split(/\r?\n/)) {
    const [, keyword = '', rest = ''] = /^\s*(\S+)\s*(.*?)\s*$/.exec(line) ?? [];
    const name = keyword.toLowerCase();
    const numbers = rest.split(/\s+/).map(Number);
    // A single number counts for all three parts: 0.5 becomes 0.5, 0.5, 0.5.
    const color: Rgb = [numbers[0], numbers[1] ?? numbers[0], numbers[2] ?? numbers[0]];
    if (name === 'newmtl') {
      material = { name: rest, color: GREY };
      // A name that comes again replaces the earlier material.
      materials.set(rest, material);
    } else if (name === 'kd' && color.every(Number.isFinite)) material.color = color;
    else if (name === 'ke' && color.every(Number.isFinite)) material.emissive = color;
    else if (name === 'd' && Number.isFinite(numbers[0])) material.opacity = numbers[0];
    else if (name === 'tr' && Number.isFinite(numbers[0])) material.opacity = 1 - numbers[0];
    else if (MAPS[name] && rest) {
      const { path, scale } = readMapStatement(rest);
      material[MAPS[name]] = readPicture(companions, path);
      if (MAPS[name] === 'bumpMap' && scale !== undefined) material.bumpScale = scale;
    }
  }
  return materials;
}
