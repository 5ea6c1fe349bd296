import type { Bytes } from '../../native/messages';
import { unpackArchive } from './archive';
import { isBinaryFbx, readVersion } from './polygons/fbxBinary';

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

const SOLIDS = [
  '3DSOLID',
  'BODY',
  'MESH',
  'SURFACE',
  'PLANESURFACE',
  'EXTRUDEDSURFACE',
  'LOFTEDSURFACE',
  'REVOLVEDSURFACE',
  'SWEPTSURFACE',
  'NURBSURFACE',
];

/** The sections with what is drawn, and what they hold in an empty drawing, too. */
const DRAWN_IN = ['BLOCKS', 'ENTITIES'];
const FRAME = ['SECTION', 'ENDSEC', 'BLOCK', 'ENDBLK', 'VIEWPORT', 'EOF'];

/** The module knows this format as it was years ago. */
const NEWER_FORM =
  'Of this format only files of old versions can be read, and only unpacked ones. Its program can export the model as glTF, OBJ or STL.';

interface Drawing {
  /** How many there are of each kind of thing that is drawn. */
  counts: Map<string, number>;
  isWhole: boolean;
}

/** A drawing is a list of pairs of lines, of which those with a 0 begin the next thing. */
function readDrawing(bytes: Bytes): Drawing {
  const lines = new TextDecoder('latin1').decode(bytes).split('\n');
  const counts = new Map<string, number>();
  let [section, thing] = ['', ''];
  for (let at = 0; at + 1 < lines.length; at += 2) {
    const [code, value] = [lines[at].trim(), lines[at + 1].trim()];
    if (code === '2' && thing === 'SECTION') section = value;
    if (code !== '0') continue;
    thing = value;
    if (DRAWN_IN.includes(section) && !FRAME.includes(thing)) counts.set(thing, (counts.get(thing) ?? 0) + 1);
  }
  return { counts, isWhole: thing === 'EOF' };
}

function describeDrawing(bytes: Bytes): string | undefined {
  const { counts, isWhole } = readDrawing(bytes);
  if (counts.size === 0 && isWhole) return 'The drawing is empty: the file holds neither surfaces nor lines.';
  if (counts.has('3DFACE')) return undefined;
  const list = (names: readonly string[]) =>
    names.flatMap((name) => (counts.has(name) ? `${name.toLowerCase()}: ${counts.get(name)}` : [])).join(', ');
  const [solids, drawn] = [list(SOLIDS), list(DRAWN)];
  if (solids)
    return `The file holds solids that only its program can read (${solids}). It can export them as STEP or STL.`;
  return drawn
    ? `The file holds a flat drawing and no surfaces (${drawn}). As an SVG file it can be imported as a sketch.`
    : undefined;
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

const describeVersion = (format: string, version: number, oldest: number) =>
  version < oldest
    ? `The file is written in ${format} ${version}, and only versions from ${oldest} on can be read. Its program can save it in a newer one, or export the model as glTF, OBJ or STL.`
    : undefined;

function describeFbx(bytes: Bytes): string | undefined {
  const stated = /^\s*FBXVersion: *(\d+)/m.exec(beginningOf(bytes))?.[1];
  return describeVersion('FBX', (isBinaryFbx(bytes) ? readVersion(bytes) : Number(stated)) / 1000, 7.1);
}

function describeCollada(bytes: Bytes): string | undefined {
  const stated = /<COLLADA\b[^>]*\sversion="(\d+\.\d+)/.exec(beginningOf(bytes))?.[1];
  return describeVersion('COLLADA', Number(stated), 1.4);
}

/** What a browser saves when the address led to a page about the model. */
const describePage = (bytes: Bytes) =>
  /^\s*<(!doctype )?html/i.test(beginningOf(bytes))
    ? 'The file holds a web page and no model. Download the model itself from that page.'
    : undefined;

const DESCRIPTIONS: readonly [ending: RegExp, describe: (bytes: Bytes) => string | undefined][] = [
  [/\.dxf$/i, describeDrawing],
  [/\.fbx$/i, describeFbx],
  [/\.dae$/i, describeCollada],
  [/\.3mf$/i, describeLattice],
  [/\.blend$/i, () => NEWER_FORM],
  [/\.ply$/i, describePoints],
];

/** What a file has in place of surfaces that can be read, as an error for the user; nothing when that isn't known. */
export function findOtherContents(name: string, bytes: Bytes): Error | undefined {
  const contents = describePage(bytes) ?? DESCRIPTIONS.find(([ending]) => ending.test(name))?.[1](bytes);
  return contents === undefined ? undefined : new Error(contents);
}
