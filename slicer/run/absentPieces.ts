import { Box2, type Box3, Vector2 } from 'three';
import { floatsOf, type LayerOptimized, LineType } from '../../platform/slicing-engine/schema';

const MODEL_LINES: readonly number[] = [LineType.OuterWall, LineType.InnerWall, LineType.Skin, LineType.Infill];
export const isModelLine = (type: number): boolean => MODEL_LINES.includes(type);

const move = new Box2();
const end = new Vector2();

/** Finds the objects that the engine leaves out without a word, as it does with open surfaces. */
export class AbsentPieces {
  #areas: Box2[];

  /** Where the objects stand, in the coordinates of the layers. */
  constructor(places: readonly Box3[]) {
    this.#areas = places.map(({ min, max }) => new Box2(new Vector2(min.x, min.y), new Vector2(max.x, max.y)));
  }

  get count(): number {
    return this.#areas.length;
  }

  noteLayer({ pathSegment }: LayerOptimized): void {
    for (const { points, lineType } of pathSegment) {
      if (this.#areas.length === 0) return;
      const ends = floatsOf(points);
      for (let at = 0; at < lineType.length; at++) {
        if (!isModelLine(lineType[at])) continue;
        move.makeEmpty();
        for (const corner of [at, at + 1]) move.expandByPoint(end.fromArray(ends, corner * 2));
        if (this.#areas.some((area) => area.intersectsBox(move)))
          this.#areas = this.#areas.filter((area) => !area.intersectsBox(move));
      }
    }
  }
}
