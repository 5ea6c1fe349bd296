/*
 * Turns named drawings into a stylesheet and SVG pictures for the slicer. Both exported functions
 * load their drawings through `readShapes`; glyphs become CSS rules that carry the drawing in the
 * custom property `--drawing`, while pictures become pairs of file name and SVG text. Nothing is
 * written to disk here: the caller gets the results.
 */
import { readDrawing, toPicture, toSvg } from './iconSet';

/** The slicer's glyphs, as the classes "corvane-…", and the drawings that they are made from. */
const GLYPHS = {
  print: 'printer',
  open: 'folder-open',
  quality: 'diamond',
  strength: 'grid-4x4',
  support: 'building-bridge-2',
  material: 'cylinder',
  settings: 'adjustments-horizontal',
  layer_height: 'stack-2',
  shell: 'box-margin',
  infill: 'grid-4x4',
  speed: 'gauge',
  travel: 'route',
  cooling: 'propeller',
  adhesion_none: 'own:adhesion-none',
  adhesion_skirt: 'own:adhesion-skirt',
  adhesion_brim: 'own:adhesion-brim',
  adhesion_raft: 'own:adhesion-raft',
  caret: 'chevron-right',
  close: 'x',
  info: 'info-circle',
  locked: 'lock',
  unlocked: 'lock-open',
  plus: 'plus',
  undo: 'arrow-back-up',
};

const PICTURES = { checkmark: 'check', play: 'player-play', pause: 'player-pause' };

async function readShapes(root: string, source: string): Promise<string> {
  const { areas, lines } = await readDrawing(root, source);
  return areas + lines;
}

export async function writeSlicerGlyphs(root: string): Promise<string> {
  const rules = Object.entries(GLYPHS).map(
    async ([name, source]) => `.corvane-${name} { --drawing: ${toPicture(await readShapes(root, source))}; }\n`,
  );
  // `Promise.all` keeps the order of `GLYPHS` however the reads finish, so the same drawings give
  // the same stylesheet. One failed read rejects the whole result.
  return (await Promise.all(rules)).join('');
}

/** The icons that the slicer shows as pictures, by their file names. */
export function drawSlicerPictures(root: string): Promise<[file: string, svg: string][]> {
  return Promise.all(
    Object.entries(PICTURES).map(async ([name, source]) => [`${name}.svg`, toSvg(await readShapes(root, source))]),
  );
}
