import type { Vector2 } from 'three';
import { DrawingFonts } from '../../drawing/drawingFonts';
import { uniteByWinding } from './clip';
import { type IntegerPath, type PathSet, pathArea, pointInPathTest, toPathPoint } from './paths';

type Point = Pick<Vector2, 'x' | 'y'>;

const MOST_CURVE_SEGMENTS = 5;

const result: PathSet = [];
/** Stay in force until a call gives usable ones. */
const latest = { size: 10, curveSegments: 1 };

const holds = (outline: IntegerPath, hole: IntegerPath) => hole.every((point) => pointInPathTest(point, outline) !== 0);

/**
 * The area that the outlines of letters cover, where holes run against their outline and strokes may overlap. Each
 * outline of the answer runs counter-clockwise and is followed by its holes, which run clockwise.
 */
export function uniteGlyphOutlines(outlines: PathSet): PathSet {
  const united = uniteByWinding(outlines);
  const outer = united.filter((path) => pathArea(path) > 0);
  const smallestFirst = outer.toSorted((one, other) => pathArea(one) - pathArea(other));
  const holes = united.filter((path) => pathArea(path) < 0);
  const owners = holes.map((hole) => smallestFirst.find((outline) => holds(outline, hole)));
  return outer.flatMap((outline) => [outline, ...holes.filter((_, hole) => owners[hole] === outline)]);
}

/** The outlines of a text that ends `width` from its origin; the next call refills the set. */
export function text(
  content: string,
  size: number,
  width: number,
  curveSegments: number,
  origin: Point | null | undefined,
  dirA: number,
  dirB: number,
  font: string,
  mirrored = false,
  align = 'bottom',
): PathSet {
  if (size > 0) latest.size = size;
  if (curveSegments >= 1 && curveSegments <= MOST_CURVE_SEGMENTS) latest.curveSegments = curveSegments;
  const letters = DrawingFonts.getFontType(font)?.generatePaths(content, latest.size) ?? [];
  const glyphs = letters.map(({ subPaths }) => subPaths.map((path) => path.getPoints(latest.curveSegments)));
  const points = glyphs.flat(2);
  const right = points.reduce((most, { x }) => Math.max(most, x), 0);
  const top = points.reduce((most, { y }) => Math.max(most, y), 0);
  result.length = 0;
  if (right === 0) return result;

  const lowering = top * ({ bottom: 0, center: 0.5 }[align] ?? 1);
  const angle = Math.atan2(dirB, dirA) - Math.PI / 2;
  const [sine, cosine] = [Math.sin(angle), Math.cos(angle)].map((value) => (value * width) / right);
  const place = ({ x, y }: Point) =>
    toPathPoint(
      (y - lowering) * sine - x * cosine + (origin?.x ?? 0),
      (x * sine + (y - lowering) * cosine) * (mirrored ? -1 : 1) + (origin?.y ?? 0),
    );
  for (const outlines of glyphs) result.push(...uniteGlyphOutlines(outlines.map((outline) => outline.map(place))));
  return result;
}
