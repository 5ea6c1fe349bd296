import { area, ClipperOffset, EndType, JoinType, type Paths64 } from 'clipper2-ts';
import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import { makeRandom } from '../../../tests/kernel/random';
import { ShrinkingBorders } from './shrinkingBorders';

const CELLS = 10_000;

/** Outlines of a jagged disc and a hole in it, the latter the other way round. */
function makeOutlines(random: () => number): Vector3[][] {
  const makeLoop = (corners: number, x: number, radius: number) =>
    Array.from({ length: corners }, (_, at) => {
      const [angle, distance] = [((at + random() / 2) * 2 * Math.PI) / corners, radius * (0.5 + random() / 2)];
      return new Vector3(x + distance * Math.cos(angle), distance * Math.sin(angle), 0);
    });
  const hole = makeLoop(3 + Math.floor(random() * 8), 0, 15);
  return [makeLoop(6 + Math.floor(random() * 14), 0, 100), hole.reverse()];
}

const toPaths = (loops: Vector3[][]): Paths64 =>
  loops.map((loop) => loop.map(({ x, y }) => ({ x: Math.round(x * CELLS), y: Math.round(y * CELLS) })));

/** By a library that knows nothing of the way there. */
function offsetPlainly(loops: Vector3[][], distance: number): Paths64 {
  const offsetter = new ClipperOffset(100);
  const result: Paths64 = [];
  offsetter.addPaths(toPaths(loops), JoinType.Miter, EndType.Polygon);
  offsetter.execute(-distance * CELLS, result);
  return result;
}

const measure = (paths: Paths64) => paths.reduce((sum, path) => sum + area(path), 0) / CELLS ** 2;

test.each(Array.from({ length: 30 }, (_, at) => at + 1))('borders go as far as they can, seed %d', (seed) => {
  const loops = makeOutlines(makeRandom(seed));
  const borders = loops.map((loop) => ({
    group: 0,
    sides: loop.map((start, at) => {
      const along = loop[(at + 1) % loop.length].clone().sub(start);
      const length = along.length();
      along.normalize();
      return { start, length, along, inward: new Vector3(-along.y, along.x, 0) };
    }),
  }));
  const shrinking = new ShrinkingBorders(borders, 1);
  const limit = shrinking.limitOf(0);
  for (const distance of [limit * 0.3, limit * 0.8, limit]) {
    let point = 0;
    const moved = loops.map((loop) => loop.map(() => shrinking.placeAt(point++, distance, new Vector3())));
    expect(measure(toPaths(moved))).toBeCloseTo(measure(offsetPlainly(loops, distance)), 0);
  }
  expect(offsetPlainly(loops, limit * 0.998)).toHaveLength(2);
  expect(offsetPlainly(loops, limit * 1.003)).not.toHaveLength(2);
});
