/*
 * Divides the faces of meshes in the text form into triangles and changes the lists of normals and
 * materials to match. The text is cut where each mesh begins, and every piece is handled alone.
 * Numbers are read strictly in order, and each changed list is noted as an edit with its place in
 * the unchanged piece.
 */
import type { Bytes } from '../../../native/messages';
import { triangulate } from '../readers/polygons';
import { bytesOfText, textOfBytes } from '../textForm';

const TEXT_FORM = /^xof \d{4}txt/;
/** Not its description as a template. */
const MESH = /(?<!\btemplate\s+)\bMesh\b[^{}]*\{/g;
/**
 * Notes come first in the pattern, so that digits within them are not taken for numbers.
 */
const NUMBER_OR_NOTE = /(?:\/\/|#).*|[-+]?[\d.]+(?:e[-+]?\d+)?/gi;

interface Edit {
  from: number;
  to: number;
  text: string;
}

class NumberReader {
  /** Of the latest number. */
  from = 0;
  to: number;
  readonly #text: string;

  constructor(text: string, start: number) {
    this.#text = text;
    this.to = start;
  }

  /**
   * An arrow function, since readList hands it over as a callback. The pattern is shared by all
   * readers, so each call sets its starting place anew.
   */
  read = (): number => {
    NUMBER_OR_NOTE.lastIndex = this.to;
    for (let match = NUMBER_OR_NOTE.exec(this.#text); match; match = NUMBER_OR_NOTE.exec(this.#text)) {
      this.from = match.index;
      this.to = NUMBER_OR_NOTE.lastIndex;
      if (!/^[/#]/.test(match[0])) return Number(match[0]);
    }
    throw new Error('The mesh ends before its numbers do.');
  };

  /**
   * Without a length the list begins with its own: `3;0,1,2;` gives 0, 1, 2.
   */
  readList = (length = this.read()): number[] => Array.from({ length }, this.read);
}

/** A list of outlines, and its change to triangles whose corners are at `places` in them. */
function divideOutlines(reader: NumberReader, choosePlaces: (outlines: number[][]) => number[][]): Edit {
  const length = reader.read();
  // Must be taken before reading on: it is where the count stands, which is replaced together with
  // the outlines.
  const { from } = reader;
  const outlines = Array.from({ length }, () => reader.readList());
  const triangles: string[] = [];
  for (const [polygon, places] of choosePlaces(outlines).entries()) {
    const corners = places.map((place) => outlines[polygon][place]);
    for (let at = 0; at < corners.length; at += 3) triangles.push(`3;${corners.slice(at, at + 3)}`);
  }
  return { from, to: reader.to, text: `${triangles.length};${triangles.join(';,\n')}` };
}

/** Behind the head of a part of the mesh. */
function openPart(text: string, name: string): NumberReader | undefined {
  const head = new RegExp(`\\b${name}\\b[^{}]*\\{`).exec(text);
  return head ? new NumberReader(text, head.index + head[0].length) : undefined;
}

function divideMaterials(reader: NumberReader, places: readonly number[][]): Edit[] {
  reader.read();
  const amount = reader.read();
  const { from } = reader;
  // A single one stands for all.
  if (amount !== places.length) return [];
  // Each triangle inherits the material of its face: one of five corners becomes 3 triangles, so
  // its id is written three times.
  const ids = reader.readList(amount).flatMap((id, polygon) => Array<number>(places[polygon].length / 3).fill(id));
  return [{ from, to: reader.to, text: `${ids.length};${ids}` }];
}

function divideMesh(text: string): string {
  const reader = new NumberReader(text, text.indexOf('{'));
  const points = reader.readList(reader.read() * 3);
  let places: number[][] = [];
  const faces = divideOutlines(reader, (outlines) => {
    // Kept for the other lists: normals must be divided at the same places as the faces, or they
    // would end up at the wrong corners.
    places = outlines.map((outline) => (outline.length > 2 ? triangulate(points, outline) : []));
    return places;
  });
  // Six places are two triangles, so a mesh of nothing larger than quads stays as it is.
  if (places.every(({ length }) => length <= 6)) return text;
  const edits = [faces];
  const normals = openPart(text, 'MeshNormals');
  if (normals) {
    normals.readList(normals.read() * 3);
    edits.push(divideOutlines(normals, () => places));
  }
  const materials = openPart(text, 'MeshMaterialList');
  if (materials) edits.push(...divideMaterials(materials, places));
  // From back to front, so that an edit doesn't shift the places of those still to come.
  return edits
    .sort((first, second) => second.from - first.from)
    .reduce((all, { from, to, text }) => all.slice(0, from) + text + all.slice(to), text);
}

/** Only the form that is written as text. */
export function divideDirectXPolygons(bytes: Bytes): Bytes {
  const text = textOfBytes(bytes);
  if (!TEXT_FORM.test(text)) return bytes;
  const starts = [...text.matchAll(MESH)].map(({ index }) => index);
  // The last piece has no next start and runs to the end of the text.
  const meshes = starts.map((start, at) => divideMesh(text.slice(start, starts[at + 1])));
  return bytesOfText(text.slice(0, starts[0]) + meshes.join(''));
}
