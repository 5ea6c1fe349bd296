import potpack from 'potpack';
import { isRecord } from '../../kernel/base/isRecord';
import { findBox, turnToSmallestBox } from './smallestBox';

/** The packer rounds its width up to a whole number. */
const UNITS = 10_000;
const MOST_ROUNDS = 12;

interface Placed {
  x: number;
  y: number;
}

/** Where the boxes go, with the gap between them, and how large the whole then is. */
function placeBoxes(boxes: readonly { width: number; height: number }[], gap: number) {
  const packed = boxes.map(({ width, height }) => ({ w: width + gap, h: height + gap, x: 0, y: 0 }));
  const { w, h } = potpack([...packed]);
  return { places: packed.map(({ x, y }): Placed => ({ x, y })), side: Math.max(w, h) - gap };
}

/** Moves the islands apart: none is mirrored or scaled. `margin` is the gap, as a share of the layout's larger side. */
export function packIslands(islands: readonly Float64Array[], margin: number): Float64Array[] {
  const turned = islands.map(turnToSmallestBox);
  const boxes = turned.map(findBox);
  const area = boxes.reduce((sum, { width, height }) => sum + width * height, 0);
  const longest = boxes.reduce((most, { width, height }) => Math.max(most, width, height), 0);
  const scale = UNITS / (Math.max(Math.sqrt(area), longest) || 1);
  const scaled = boxes.map(({ width, height }) => ({ width: width * scale, height: height * scale }));
  // The gap depends on the side that it widens; a few rounds settle both.
  let gap = margin * UNITS;
  let layout = placeBoxes(scaled, gap);
  for (let round = 0; round < MOST_ROUNDS && gap < margin * layout.side; round++) {
    gap = margin * layout.side * 1.01;
    layout = placeBoxes(scaled, gap);
  }
  return turned.map((points, island) => {
    const { x, y } = boxes[island];
    const place = layout.places[island];
    return points.map((value, at) => (at % 2 === 0 ? value - x + place.x / scale : value - y + place.y / scale));
  });
}

interface PackInput {
  islands: ({ points: { x: number; y: number }[] } | null)[];
  margin: number;
}

const isPoint = (value: unknown): boolean =>
  isRecord(value) && Number.isFinite(value['x']) && Number.isFinite(value['y']);
const isIsland = (value: unknown): boolean =>
  value === null || (isRecord(value) && Array.isArray(value['points']) && value['points'].every(isPoint));

function isPackInput(value: unknown): value is PackInput {
  if (!isRecord(value) || !Array.isArray(value['islands'])) return false;
  const { margin } = value;
  return value['islands'].every(isIsland) && typeof margin === 'number' && margin >= 0 && margin < 1;
}

/** Answers in the form of the input; a hidden island, which is null there, has no points. */
export function packIslandsOf(input: string): string {
  const parsed: unknown = JSON.parse(input);
  if (!isPackInput(parsed)) throw new Error('The islands to pack are not in the form that was agreed.');
  const { islands, margin } = parsed;
  const shown = islands.flatMap((island) =>
    island?.points.length ? [Float64Array.from(island.points.flatMap(({ x, y }) => [x, y]))] : [],
  );
  const packed = packIslands(shown, margin)[Symbol.iterator]();
  const answer = islands.map((island) => {
    const points: { x: number; y: number }[] = [];
    if (!island?.points.length) return { points };
    const places: Float64Array = packed.next().value ?? new Float64Array(0);
    for (let at = 0; at < places.length; at += 2) points.push({ x: places[at], y: places[at + 1] });
    return { points };
  });
  return JSON.stringify({ islands: answer, margin });
}
