import { cleanPaths, widenPaths } from '../../../profile/outlines/clip';
import { type IntegerPath, type PathSet, pathArea } from '../../../profile/outlines/paths';
import { LONGEST_MITRE } from './shrinkingBorders';

/** In steps of outlines. A corner that lies off a line by less is none. */
const ROUNDING = 10;
/** Near the end of a hole each of its sides crosses most others: uniting more of them takes seconds. */
const MOST_CORNERS = 100;
/** As a share of a hole's area. */
const NEARLY_CLOSED = 0.01;

const sum = (values: readonly number[]) => values.reduce((all, value) => all + value, 0);

const measureLength = (path: IntegerPath): number =>
  sum(path.map(({ X, Y }, at) => Math.hypot(X - path[(at + 1) % path.length].X, Y - path[(at + 1) % path.length].Y)));

/** How far the sides of a hole can go at once. By its area over the length of its border, none ever closes. */
const findStep = (hole: PathSet): number => Math.max(sum(hole.map(pathArea)) / sum(hole.map(measureLength)), ROUNDING);

const measureSpan = (values: readonly number[]): number =>
  values.reduce((one, other) => Math.max(one, other)) - values.reduce((one, other) => Math.min(one, other));

/** Along the axes. */
function measureWidth(hole: PathSet): number {
  const points = hole.flat();
  return Math.min(measureSpan(points.map(({ X }) => X)), measureSpan(points.map(({ Y }) => Y)));
}

/** What is left of a hole whose sides have moved by a distance. */
function shrinkHole(outline: IntegerPath, distance: number): PathSet {
  let hole = cleanPaths([outline], ROUNDING);
  for (let left = distance; hole.length > 0 && measureWidth(hole) > 2 * left; ) {
    const step = findStep(hole);
    if (step >= left) return widenPaths(hole, -left, LONGEST_MITRE);
    hole = cleanPaths(widenPaths(hole, -step, LONGEST_MITRE), ROUNDING);
    left -= step;
  }
  return [];
}

/**
 * The outlines of a face that has grown by a distance; those of its holes have a positive area. A hole that has closed
 * is left out: turned inside out, it would reach beyond the others.
 */
export function growOutlines(outlines: PathSet, distance: number): PathSet {
  const rests = new Map<IntegerPath, PathSet>();
  for (const outline of outlines) {
    if (pathArea(outline) <= 0 || findStep([outline]) >= distance) continue;
    const rest = shrinkHole(outline, distance);
    const isNearlyClosed = sum(rest.map(pathArea)) < NEARLY_CLOSED * pathArea(outline);
    if (rest.length === 0 || (isNearlyClosed && outline.length > MOST_CORNERS)) rests.set(outline, rest);
  }
  const others = outlines.filter((outline) => !rests.has(outline));
  return cleanPaths([...widenPaths(others, distance, LONGEST_MITRE), ...[...rests.values()].flat()], ROUNDING);
}
