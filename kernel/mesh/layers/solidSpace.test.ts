import { expect, test } from 'vitest';
import { asOneMesh, boxSolid, seededRandom } from '../../../tests/kernel/solids';
import { listInside, listOutside } from './solidSpace';

test('places lie inside or outside of bodies that stick in each other, and neither on their surface', async () => {
  const boxes = [
    [0, 0, 0, 60, 20, 20],
    [50, 10, -5, 70, 11, 90],
    [2, 2, 2, 3, 3, 3],
  ];
  const random = seededRandom(5);
  const places = Array.from({ length: 3000 }, () => [random() * 80 - 5, random() * 30 - 5, random() * 100 - 10]);
  places.push([30, 0, 10], [60, 5, 5], [0, 0, 0], [55, 11, 50]);
  const inside: number[] = [];
  const outside: number[] = [];
  for (const [at, place] of places.slice(0, 3000).entries()) {
    const isIn = boxes.some((box) => place.every((value, axis) => value > box[axis] && value < box[axis + 3]));
    (isIn ? inside : outside).push(at);
  }
  const mesh = asOneMesh(...boxes.map((box) => boxSolid(box.slice(0, 3), box.slice(3))));
  expect(Array.from(await listInside(mesh, Float64Array.from(places.flat())))).toEqual(inside);
  expect(Array.from(await listOutside(mesh, Float64Array.from(places.flat())))).toEqual(outside);
});
