import { makeSection } from '../../kernel/base/section';
import { between, distance, type LineInput, LineNetwork, type LineOutput, type Place } from './lineNetwork';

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
  const moves: { line: number; point: number; to: number }[] = [];
  for (const [point, corner] of places.entries()) {
    if (!network.isCorner[point]) continue;
    const [one, other] = around[point];
    const [from, to] = [network.farEnd(one, point), network.farEnd(other, point)];
    if (from === to || network.runsStraight(point, from, to)) continue;
    const [near, far] = [distance(corner, places[from]), distance(corner, places[to])];
    // The other end of a side may need its half as well.
    const cut = Math.min(size, near / 2, far / 2);
    if (!(cut > 0)) continue;
    const path = bend(corner, between(corner, places[from], cut / near), between(corner, places[to], cut / far));
    const points = path.map((place) => network.addPoint(place));
    moves.push({ line: one, point, to: points[0] }, { line: other, point, to: points[points.length - 1] });
    for (let at = 1; at < points.length; at++) {
      const { source } = network.lines[at * 2 <= points.length ? one : other];
      added.push({ a: points[at - 1], b: points[at], source });
    }
  }
  for (const { line, point, to } of moves) {
    const sides = network.lines[line];
    if (sides.a === point) sides.a = to;
    else sides.b = to;
  }
  for (const line of added) network.lines.push(line);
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
