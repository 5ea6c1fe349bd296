import { Box2, type Box3, Vector2 } from 'three';
import { floatsOf, type LayerOptimized, LineType } from '../../platform/slicing-engine/schema';

const MODEL_LINES: readonly number[] = [LineType.OuterWall, LineType.InnerWall, LineType.Skin, LineType.Infill];
export const isModelLine = (type: number): boolean => MODEL_LINES.includes(type);

const move = new Box2();
const end = new Vector2();
const [whole, part] = [new Vector2(), new Vector2()];

/** Of an open surface the engine may print a few lines where it touches the plate; in millimetres. */
const FOOT = 1;

interface Piece {
  at: number;
  area: Box2;
  foot: number;
  /** Around the lines at its foot. */
  printed: Box2;
}

function isWide({ area, printed }: Piece): boolean {
  area.getSize(whole);
  printed.getSize(part);
  return 2 * part.x > whole.x && 2 * part.y > whole.y;
}

/** Finds the objects that the engine leaves out without a word, as it does with open surfaces. */
export class AbsentPieces {
  #pieces: Piece[];

  /** Where the objects stand, in the coordinates of the layers. */
  constructor(places: readonly Box3[]) {
    this.#pieces = places.map(({ min, max }, at) => ({
      at,
      area: new Box2(new Vector2(min.x, min.y), new Vector2(max.x, max.y)),
      foot: min.z + Math.min(FOOT, (max.z - min.z) / 2),
      printed: new Box2(),
    }));
  }

  /** Their places in the list of objects. */
  list(): number[] {
    return this.#pieces.map(({ at }) => at);
  }

  noteLayer({ height, pathSegment }: LayerOptimized): void {
    const isMet = (piece: Piece) => {
      if (!piece.area.intersectsBox(move)) return false;
      piece.printed.union(move);
      return height > piece.foot || isWide(piece);
    };
    for (const { points, lineType } of pathSegment) {
      if (this.#pieces.length === 0) return;
      const ends = floatsOf(points);
      for (let at = 0; at < lineType.length; at++) {
        if (!isModelLine(lineType[at])) continue;
        move.makeEmpty();
        for (const corner of [at, at + 1]) move.expandByPoint(end.fromArray(ends, corner * 2));
        if (this.#pieces.some(isMet)) this.#pieces = this.#pieces.filter((piece) => !isMet(piece));
      }
    }
  }
}
