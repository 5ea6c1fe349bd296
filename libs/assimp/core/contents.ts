import type { Bytes } from '../../native/messages';
import { unpackArchive } from './archive';

const DRAWN = [
  'LINE',
  'ARC',
  'CIRCLE',
  'ELLIPSE',
  'SPLINE',
  'POLYLINE',
  'LWPOLYLINE',
  'TEXT',
  'MTEXT',
  'HATCH',
  'POINT',
];

/** The module knows this format as it was years ago. */
const NEWER_FORM =
  'Of this format only files of old versions can be read, and only unpacked ones. Its program can export the model as glTF, OBJ or STL.';

/** A drawing is a list of pairs of lines, of which those with a 0 begin the next thing. */
function describeDrawing(bytes: Bytes): string | undefined {
  const lines = new TextDecoder('latin1').decode(bytes).split('\n');
  const counts = new Map<string, number>();
  for (let at = 0; at + 1 < lines.length; at += 2) {
    const name = lines[at + 1].trim();
    if (lines[at].trim() === '0') counts.set(name, (counts.get(name) ?? 0) + 1);
  }
  const drawn = DRAWN.flatMap((name) => (counts.has(name) ? `${name.toLowerCase()}: ${counts.get(name)}` : []));
  if (drawn.length === 0 || counts.has('3DFACE')) return undefined;
  return `The file holds a flat drawing and no surfaces (${drawn.join(', ')}). As an SVG file it can be imported as a sketch.`;
}

function describeLattice(bytes: Bytes): string | undefined {
  const parts = Object.values(unpackArchive(bytes, (file) => file.endsWith('.model')));
  const count = (part: Bytes) => [...new TextDecoder().decode(part).matchAll(/<(?:\w+:)?beam\b/g)].length;
  const beams = parts.reduce((sum, part) => sum + count(part), 0);
  return beams > 0
    ? `The file holds a lattice of ${beams} beams and no surfaces. Its program can export the lattice as a mesh.`
    : undefined;
}

const beginningOf = (bytes: Bytes) => new TextDecoder('latin1').decode(bytes.subarray(0, 2000));

function describePoints(bytes: Bytes): string | undefined {
  const head = beginningOf(bytes);
  const points = Number(/^element vertex (\d+)/m.exec(head)?.[1]);
  // A damaged file states more than it can hold, or has lost its faces.
  if (!(points > 0 && points < bytes.length) || /^element face [1-9]/m.test(head)) return undefined;
  return `The file holds a cloud of ${points} points and no surfaces. A program for scans can make a mesh of them.`;
}

/** What a browser saves when the address led to a page about the model. */
const describePage = (bytes: Bytes) =>
  /^\s*<(!doctype )?html/i.test(beginningOf(bytes))
    ? 'The file holds a web page and no model. Download the model itself from that page.'
    : undefined;

const DESCRIPTIONS: readonly [ending: RegExp, describe: (bytes: Bytes) => string | undefined][] = [
  [/\.dxf$/i, describeDrawing],
  [/\.3mf$/i, describeLattice],
  [/\.blend$/i, () => NEWER_FORM],
  [/\.ply$/i, describePoints],
];

/** What a file has in place of surfaces that can be read, as an error for the user; nothing when that isn't known. */
export function findOtherContents(name: string, bytes: Bytes): Error | undefined {
  const contents = describePage(bytes) ?? DESCRIPTIONS.find(([ending]) => ending.test(name))?.[1](bytes);
  return contents === undefined ? undefined : new Error(contents);
}
