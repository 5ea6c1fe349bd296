import { Box3 } from 'three';
import type { SlicerObject } from './slicerObject';

/** Between neighbours, in millimetres: each keeps its own brim. */
const GAP = 20;

interface Slot {
  width: number;
  depth: number;
}

function fillRows(slots: readonly Slot[], widest: number) {
  const corners: [x: number, y: number][] = [];
  const row = { width: 0, depth: 0, y: 0 };
  let width = 0;
  for (const slot of slots) {
    if (row.width > 0 && row.width + slot.width > widest)
      Object.assign(row, { width: 0, depth: 0, y: row.y + row.depth });
    corners.push([row.width, row.y]);
    row.width += slot.width;
    row.depth = Math.max(row.depth, slot.depth);
    width = Math.max(width, row.width);
  }
  return { corners, width, depth: row.y + row.depth };
}

/** Lays pieces that are printed together beside each other, as near to the middle of the plate as rows allow. */
export function layOut(objects: readonly SlicerObject[]): void {
  const slots = objects.map((object) => {
    const { min, max } = object.measure(new Box3());
    return { object, min, width: max.x - min.x + GAP, depth: max.y - min.y + GAP };
  });
  slots.sort((one, other) => other.depth - one.depth);
  let sum = 0;
  const rows = slots.map(({ width }) => {
    sum += width;
    return fillRows(slots, sum);
  });
  const reach = ({ width, depth }: Slot) => Math.max(width, depth);
  const { corners, width, depth } = rows.reduce((best, other) => (reach(other) < reach(best) ? other : best));
  for (const [at, { object, min }] of slots.entries()) {
    const [x, y] = corners[at];
    object.keep_centered = false;
    object.object.position.set(x + (GAP - width) / 2 - min.x, y + (GAP - depth) / 2 - min.y, 0);
  }
}
