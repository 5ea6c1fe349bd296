import { expect } from 'vitest';
import type { Geometry } from '../../kernel/geometry/contracts';
import type { MovingMesh } from '../../kernel/region/extrusion/meshDraft';
import { prepare, solidOf } from './meshes';
import type { Point } from './profiles';

export function place(moving: MovingMesh, ...distances: [number, number?]) {
  moving.moveTo(...distances);
  return prepare(moving.geometry);
}

export function expectSolid(geometry: Geometry, volume: number, counts = {}) {
  const report = solidOf(geometry);
  expect({ ...report, volume: Math.round(report.volume) }).toMatchObject({ closed: true, volume, ...counts });
}

export const rectangle = (width: number, depth: number, x = 0, z = 0): Point[] => [
  [x, 0, z],
  [x + width, 0, z],
  [x + width, 0, z + depth],
  [x, 0, z + depth],
];

export const roundedSquare = (size: number, radius: number, at = 0): Point[] =>
  Array.from({ length: 32 }, (_, step) => {
    const [quarter, angle] = [Math.floor(step / 8), ((Math.floor(step / 8) + (step % 8) / 7) * Math.PI) / 2];
    const [x, z] = [quarter % 3 === 0, quarter < 2].map((isFar) => at + (isFar ? size - radius : radius));
    return [x + radius * Math.cos(angle), 0, z + radius * Math.sin(angle)];
  });

export const fromAbove = (...corners: [x: number, z: number][]) => corners.map(([x, z]): Point => [x, 0, z]);
export const slotted = fromAbove([0, 0], [60, 0], [60, 40], [34, 40], [34, 12], [26, 12], [26, 30], [0, 30]);
