import { DrawingFonts } from '../drawing/drawingFonts';
import type { Geometry } from '../geometry/geometry';
import { IntersectionPlane } from '../geometry/intersectionPlane';
import { extrudePlanePaths, extrudeSurfaceFromPlanePaths } from '../mesh/paths/pathExtrusion';
import { uniteByWinding } from '../profile/outlines/clip';
import { processContourHoleRelations } from '../profile/outlines/contourRelations';
import { type PathSet, toPathPoint } from '../profile/outlines/paths';
import { makeFromFaces, type Rotation } from './shapeWriter';

export interface LetterStyle {
  /** Its id in the catalogue of fonts, which has to be loaded. */
  font: string;
  /** From the lowest to the highest point of the text. */
  height: number;
  /** Straight parts per curve. */
  smoothness: number;
  /** A factor on the distances between the middles of letters. */
  spacing: number;
}

export interface LetterSolid {
  /** 0 makes a flat surface. */
  depth: number;
  fillFront: boolean;
  fillBack: boolean;
}

/** One character in its place in the line; a blank has no outlines, no middle and no width. */
export interface Letter {
  outlines: PathSet;
  middle: number;
  width: number;
}

const LAYOUT_SIZE = 32;

/** The characters of a text one by one, the baseline of the last line at 0. */
export function layOutLetters(text: string, { font, height, smoothness, spacing }: LetterStyle): Letter[] {
  const typeface = DrawingFonts.getFontType(font);
  if (!typeface) return [];
  const glyphs = typeface.generatePaths(text, LAYOUT_SIZE);
  const lift = typeface.getLineHeight(LAYOUT_SIZE) * (text.trimEnd().split('\n').length - 1);
  const drawn = glyphs.map(({ subPaths }) => subPaths.map((path) => path.getPoints(smoothness)));
  let [lowest, highest] = [0, 0];
  for (const { y } of drawn.flat(2)) [lowest, highest] = [Math.min(lowest, y), Math.max(highest, y)];
  const scale = height / (highest - lowest || 1);
  return drawn.map((outlines) => {
    const places = outlines.flat().map(({ x }) => x * scale);
    if (places.length === 0) return { outlines: [], middle: 0, width: 0 };
    const [left, right] = places.reduce(([least, most], x) => [Math.min(least, x), Math.max(most, x)], [
      Infinity,
      -Infinity,
    ] as [number, number]);
    const middle = (left + right) / 2;
    const shift = middle * (spacing - 1);
    return {
      outlines: outlines.map((points) => points.map(({ x, y }) => toPathPoint(x * scale + shift, (y + lift) * scale))),
      middle: middle + shift,
      width: right - left,
    };
  });
}

/** What the outlines cover, raised against the normal of the plane that the letters face away from. */
export function extrudeLetters(outlines: PathSet, plane: IntersectionPlane, solid: LetterSolid): Geometry | undefined {
  const paths = uniteByWinding(outlines);
  if (paths.length === 0) return undefined;
  const relations = processContourHoleRelations(paths);
  if (solid.depth === 0) return extrudeSurfaceFromPlanePaths(paths, relations, plane);
  const caps = { bottom: solid.fillFront, top: solid.fillBack };
  return extrudePlanePaths(paths, relations, plane, solid.depth, caps);
}

/** The vertices and faces of all, which may overlap. */
export function gatherLetters(letters: readonly Geometry[]): [vertices: Float64Array, faces: Int32Array] {
  const vertices = new Float64Array(letters.reduce((sum, letter) => sum + letter.getVertices().length, 0));
  const faces = new Int32Array(letters.reduce((sum, letter) => sum + letter.getFaces().length, 0));
  let [placed, drawn] = [0, 0];
  for (const letter of letters) {
    vertices.set(letter.getVertices(), placed);
    for (const vertex of letter.getFaces()) faces[drawn++] = vertex < 0 ? vertex : placed / 3 + vertex;
    placed += letter.getVertices().length;
  }
  return [vertices, faces];
}

export const joinLetters = (letters: readonly Geometry[], turn?: Rotation): Promise<Geometry> =>
  makeFromFaces(...gatherLetters(letters), turn);

/** A plane on which outlines lie as they are drawn; solids grow along its normal, away from the reader. */
export function makeReadingPlane(): IntersectionPlane {
  const plane = new IntersectionPlane(false);
  plane._normal.set(0, 0, -1);
  plane._dx.set(1, 0, 0);
  plane._dy.set(0, 1, 0);
  return plane;
}

/** A straight text that faces z; nothing when it has no letter that shows. */
export async function makeText(
  text: string,
  style: LetterStyle,
  solid: LetterSolid,
  turn?: Rotation,
): Promise<Geometry | undefined> {
  const outlines = layOutLetters(text, style).flatMap((letter) => letter.outlines);
  const geometry = extrudeLetters(outlines, makeReadingPlane(), solid);
  return geometry && joinLetters([geometry], turn);
}
