import type { Box3 } from 'three';
import { GrowingNumbers } from './growingNumbers';
import { PointTable } from './weld';

/** Each level's cells are this many times as wide as those of the level below. */
const LEVEL_STEP = 4;

/** The boxes that are no wider than a cell, each listed in the cell of its lowest corner. */
class Level {
  readonly all: number[] = [];
  readonly #cells = new PointTable();
  readonly #members: number[][] = [];
  readonly #lowest = [Infinity, Infinity, Infinity];
  readonly #highest = [-Infinity, -Infinity, -Infinity];

  constructor(private readonly width: number) {}

  add(id: number, { min }: Box3): void {
    const cell = [min.x, min.y, min.z].map((value) => Math.floor(value / this.width));
    for (let axis = 0; axis < 3; axis++) {
      this.#lowest[axis] = Math.min(this.#lowest[axis], cell[axis]);
      this.#highest[axis] = Math.max(this.#highest[axis], cell[axis]);
    }
    const place = this.#cells.add(cell[0], cell[1], cell[2]);
    this.#members[place] ??= [];
    this.#members[place].push(id);
    this.all.push(id);
  }

  /** Hands over the lists that may hold a box that meets the given one. */
  visit({ min, max }: Box3, take: (ids: number[]) => void): void {
    const [fromX, fromY, fromZ] = [this.#from(min.x, 0), this.#from(min.y, 1), this.#from(min.z, 2)];
    const [toX, toY, toZ] = [this.#to(max.x, 0), this.#to(max.y, 1), this.#to(max.z, 2)];
    if (!(fromX <= toX && fromY <= toY && fromZ <= toZ)) return;
    // Looking a cell up costs as much as testing several boxes.
    if ((toX - fromX + 1) * (toY - fromY + 1) * (toZ - fromZ + 1) * 8 > this.all.length) {
      take(this.all);
      return;
    }
    for (let x = fromX; x <= toX; x++) {
      for (let y = fromY; y <= toY; y++) {
        for (let z = fromZ; z <= toZ; z++) {
          const place = this.#cells.find(x, y, z);
          if (place >= 0) take(this.#members[place]);
        }
      }
    }
  }

  #from(value: number, axis: number): number {
    return Math.max(Math.floor(value / this.width) - 1, this.#lowest[axis]);
  }

  #to(value: number, axis: number): number {
    return Math.min(Math.floor(value / this.width), this.#highest[axis]);
  }
}

/** Finds the boxes that meet a box, while boxes come and go. It needs to know neither their place nor their sizes. */
export class BoxGrid {
  readonly #bounds = new GrowingNumbers(new Float64Array(64));
  readonly #isRemoved: boolean[] = [];
  readonly #levels = new Map<number, Level>();

  /** Boxes smaller than `finest` share the lowest level. */
  constructor(private readonly finest = 0.01) {}

  /** The id of the box: they count up from 0. */
  add(box: Box3): number {
    const { min, max } = box;
    const id = this.#isRemoved.push(false) - 1;
    for (const value of [min.x, min.y, min.z, max.x, max.y, max.z]) this.#bounds.push(value);
    const extent = Math.max(max.x - min.x, max.y - min.y, max.z - min.z);
    if (!Number.isFinite(extent)) return id;
    let width = this.finest;
    while (width < extent) width *= LEVEL_STEP;
    const level = this.#levels.get(width) ?? new Level(width);
    this.#levels.set(width, level);
    level.add(id, box);
    return id;
  }

  remove(id: number): void {
    this.#isRemoved[id] = true;
  }

  /** In rising order; boxes that only touch count. */
  find(box: Box3): number[] {
    const { min, max } = box;
    const bounds = this.#bounds.view();
    const found: number[] = [];
    const take = (ids: number[]) => {
      let kept = 0;
      for (const id of ids) {
        if (this.#isRemoved[id]) continue;
        ids[kept++] = id;
        const at = id * 6;
        if (bounds[at] > max.x || bounds[at + 1] > max.y || bounds[at + 2] > max.z) continue;
        if (bounds[at + 3] >= min.x && bounds[at + 4] >= min.y && bounds[at + 5] >= min.z) found.push(id);
      }
      if (kept < ids.length) ids.length = kept;
    };
    for (const level of this.#levels.values()) level.visit(box, take);
    return found.sort((one, other) => one - other);
  }
}
