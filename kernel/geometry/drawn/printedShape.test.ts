import { expect, test } from 'vitest';
import { makeGeometry } from '../../../tests/kernel/meshes';
import { populateMaterials } from '../../../tests/kernel/quadCube';
import { PhongMaterial } from '../../materials/meshMaterials';
import { Group } from '../group';
import { Mesh } from '../mesh';
import { makePrintedShape } from './printedShape';

/** By the bits of its corners: 1 is x, 2 is y, 4 is z. */
const BOX = [0, 4, 6, 2, 1, 3, 7, 5, 0, 1, 5, 4, 2, 6, 7, 3, 0, 2, 3, 1, 4, 5, 7, 6];

interface Part {
  from: number;
  size: number;
  isInsideOut?: boolean;
  /** Lacks its last side. */
  isOpen?: boolean;
  hidden?: 'whole' | 'first side';
}

async function makeGroup(parts: Part[]): Promise<Mesh> {
  const vertices = parts.flatMap(({ from, size }) =>
    Array.from({ length: 24 }, (_, at) => from + (((at / 3) >> (at % 3)) & 1) * size),
  );
  const faces = parts.flatMap(({ isInsideOut, isOpen }, part) => {
    const corners = BOX.slice(0, isOpen ? -4 : undefined).map((corner) => corner + part * 8);
    return isInsideOut ? corners.reverse() : corners;
  });
  const groupOf = (face: number) => Math.floor(face / 6) * 2 + (face % 6 === 0 ? 1 : 0);
  const polygonsAndGroups = Array.from({ length: faces.length / 2 }, (_, at) => (at % 2 ? groupOf(at >> 1) : at >> 1));
  const geometry = await makeGeometry(vertices, faces, polygonsAndGroups);
  geometry._groupObject._children = parts.flatMap(({ hidden }, part) => [
    Object.assign(new Group(), { _groupId: part * 2, _visible: hidden !== 'whole' }),
    Object.assign(new Group(), { _groupId: part * 2 + 1, _visible: hidden === undefined }),
  ]);
  return populateMaterials(new Mesh(geometry, new PhongMaterial()));
}

/** Of the shape's surface, each part by its direction. */
function volumeOf(object: Mesh): number {
  const p = makePrintedShape(object).attributes['position'].array;
  let volume = 0;
  for (let at = 0; at < p.length; at += 9) {
    const [ax, ay, az, bx, by, bz, cx, cy, cz] = p.subarray(at, at + 9);
    volume += (ax * (by * cz - bz * cy) + ay * (bz * cx - bx * cz) + az * (bx * cy - by * cx)) / 6;
  }
  return Math.round(volume);
}

test.each<[string, Part[], number]>([
  [
    'that overlaps another is turned',
    [
      { from: 0, size: 10 },
      { from: 5, size: 10, isInsideOut: true },
    ],
    2000,
  ],
  [
    'within another stays its cavity',
    [
      { from: 0, size: 10 },
      { from: 2, size: 5, isInsideOut: true },
    ],
    875,
  ],
  [
    'stays as it is beside an open one',
    [
      { from: 0, size: 10, isOpen: true },
      { from: 9, size: 10, isInsideOut: true },
    ],
    -333,
  ],
])('a part that is inside out %s', async (_, parts, volume) => {
  expect(volumeOf(await makeGroup(parts))).toBe(volume);
});

test('hidden solids are left out, and hidden sides of one that shows stay', async () => {
  const parts: Part[] = [
    { from: 0, size: 10, hidden: 'first side' },
    { from: 20, size: 5, hidden: 'whole' },
    { from: 30, size: 2 },
  ];
  expect(volumeOf(await makeGroup(parts))).toBe(1008);
});
