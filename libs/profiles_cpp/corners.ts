import { makeSection } from '../../kernel/base/section';
import { between, distance, type LineInput, LineNetwork, type LineOutput, type Place } from './lineNetwork';

/** A line of a side, as seen from the corner where the side begins. */
interface Stretch {
  line: number;
  start: number;
  end: number;
  /** From the corner to its end. */
  reach: number;
}

/** So much further than a stretch reaches is its end. */
const ROUNDING = 1e-9;

/** A side goes on through the points that may change and where it doesn't turn: a curve may begin at the others. */
function followSide(network: LineNetwork, around: readonly number[][], corner: number, first: number): Stretch[] {
  const side: Stretch[] = [];
  for (let line: number | undefined = first, start = corner; line !== undefined; ) {
    const end = network.farEnd(line, start);
    side.push({ line, start, end, reach: distance(network.places[corner], network.places[end]) });
    const next: number | undefined = network.isCorner[end] ? around[end].find((other) => other !== line) : undefined;
    const beyond = next === undefined ? end : network.farEnd(next, end);
    const goesOn = network.runsStraight(end, start, beyond) && network.runsStraight(end, corner, beyond);
    [line, start] = [goesOn ? next : undefined, end];
  }
  return side;
}

/** Puts a path into the place of every corner, from one of its sides to the other. */
function replaceCorners(
  input: LineInput,
  size: number,
  bend: (corner: Place, from: Place, to: Place) => Place[],
): LineOutput {
  const network = LineNetwork.read(input);
  const around = network.listLinesAtPoints();
  const places = [...network.places];
  const added: LineNetwork['lines'] = [];
  const passed = new Set<number>();
  const moves: { line: number; point: number; to: number }[] = [];
  for (const [point, corner] of places.entries()) {
    if (!network.isCorner[point]) continue;
    const [from, to] = around[point].map((line) => network.farEnd(line, point));
    if (from === to || network.runsStraight(point, from, to)) continue;
    const sides = around[point].map((line) => followSide(network, around, point, line));
    // The other end of a side may need its half as well.
    const cut = Math.min(size, ...sides.map((side) => side[side.length - 1].reach / 2));
    if (!(cut > 0)) continue;
    const [one, other] = sides.map((side) => {
      const at = side.findIndex(({ reach }) => reach >= cut * (1 - ROUNDING));
      for (const { line } of side.slice(0, at)) passed.add(line);
      return side[at];
    });
    const cutAt = ({ end, reach }: Stretch) => between(corner, places[end], cut / reach);
    const path = bend(corner, cutAt(one), cutAt(other));
    const points = path.map((place) => network.addPoint(place));
    moves.push(
      { line: one.line, point: one.start, to: points[0] },
      { line: other.line, point: other.start, to: points[points.length - 1] },
    );
    for (let at = 1; at < points.length; at++) {
      const { source } = network.lines[(at * 2 <= points.length ? one : other).line];
      added.push({ a: points[at - 1], b: points[at], source });
    }
  }
  for (const { line, point, to } of moves) {
    const sides = network.lines[line];
    if (sides.a === point) sides.a = to;
    else sides.b = to;
  }
  network.lines = [...network.lines.filter((_, line) => !passed.has(line)), ...added];
  return network.write();
}

export const chamfer = (input: LineInput, intensity: number): LineOutput =>
  replaceCorners(input, intensity, (_, from, to) => [from, to]);

/** Arcs that touch both sides, with their height over the chord multiplied by the bulge. */
export function fillet(input: LineInput, intensity: number, bulge: number, pieces: number): LineOutput {
  return replaceCorners(input, intensity, (corner, from, to) => {
    const cut = distance(corner, from);
    const along = [0, 1, 2].map((axis) => (from[axis] - corner[axis]) * (to[axis] - corner[axis]));
    const cosine = (along[0] + along[1] + along[2]) / (cut * cut);
    const shape = { level: Math.max(1, pieces), profileOffset: bulge / 2, profileWeight: 0.5 };
    return makeSection(cosine, shape).map(([toFrom, toTo]): Place => {
      const at = (axis: number) =>
        corner[axis] + toFrom * (from[axis] - corner[axis]) + toTo * (to[axis] - corner[axis]);
      return [at(0), at(1), at(2)];
    });
  });
}

/** Halves the lines at the corners and moves these towards their neighbours, so that a curve comes out in the end. */
export function subdivide(input: LineInput, steps: number): LineOutput {
  const network = LineNetwork.read(input);
  for (let step = 0; step < steps; step++) {
    const around = network.listLinesAtPoints();
    const { places, isCorner } = network;
    const old = [...places];
    for (const [point, place] of old.entries()) {
      if (!isCorner[point]) continue;
      const [from, to] = around[point].map((line) => old[network.farEnd(line, point)]);
      const at = (axis: number) => (from[axis] + 6 * place[axis] + to[axis]) / 8;
      places[point] = [at(0), at(1), at(2)];
    }
    network.lines = network.lines.flatMap((line) => {
      const { a, b, source } = line;
      if (!isCorner[a] && !isCorner[b]) return [line];
      const middle = network.addPoint(between(old[a], old[b], 0.5), true);
      return [
        { a, b: middle, source },
        { a: middle, b, source },
      ];
    });
  }
  return network.write();
}
