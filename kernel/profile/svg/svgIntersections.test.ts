// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { findCrossings, type SvgIntersectionsMessage } from './outlineCrossings';
import { type SvgOutline, svgIntersections } from './svgIntersections';

/** Answers like the worker script, or breaks when it is given pairs. */
class FakeWorker {
  static isBroken = false;
  onmessage: ((event: object) => void) | null = null;
  onerror: ((event: object) => void) | null = null;
  #elements: Extract<SvgIntersectionsMessage, { elements: unknown }>['elements'] = [];

  postMessage(message: SvgIntersectionsMessage): void {
    setTimeout(() => {
      if ('elements' in message) {
        this.#elements = message.elements;
        this.onmessage?.({ data: {} });
      } else if (FakeWorker.isBroken) this.onerror?.({ preventDefault: () => {} });
      else {
        const intersections = message.pairs.map((pair) => ({
          pair,
          points: findCrossings(this.#elements[pair[0]].points, this.#elements[pair[1]].points),
        }));
        this.onmessage?.({ data: { intersections } });
      }
    });
  }

  terminate(): void {}
}

beforeEach(() => {
  FakeWorker.isBroken = false;
  vi.stubGlobal('Worker', FakeWorker);
});
afterEach(() => vi.unstubAllGlobals());

const draw = async (content: string): Promise<number[][][]> => {
  const outlines = await new Promise<SvgOutline[]>((resolve) =>
    svgIntersections(`<svg xmlns="http://www.w3.org/2000/svg">${content}</svg>`, resolve),
  );
  return outlines.map(({ shape }) => shape.map(({ x, y }) => [x, y]));
};

test.each([
  [
    'a line across a rectangle',
    '<rect width="30" height="20"/><line x1="15" y1="-5" x2="15" y2="25"/>',
    [
      [
        [0, 0],
        [15, 0],
        [30, 0],
        [30, 20],
        [15, 20],
        [0, 20],
        [0, 0],
      ],
      [
        [15, -5],
        [15, 0],
        [15, 20],
        [15, 25],
      ],
    ],
  ],
  [
    'a path piece by piece, closed by a line of its own',
    '<path d="M0 0 L10 0 L10 10 Z"/>',
    [
      [
        [0, 0],
        [10, 0],
      ],
      [
        [10, 0],
        [10, 10],
      ],
      [
        [10, 10],
        [0, 0],
      ],
    ],
  ],
  [
    'elements in moved and scaled groups',
    '<g transform="translate(10 0) scale(2)"><polyline points="0,0 5,0" onload="alert(1)"/></g><line x1="15" x2="15" y2="5"/>',
    [
      [
        [10, 0],
        [15, 0],
        [20, 0],
      ],
      [
        [15, 0],
        [15, 5],
      ],
    ],
  ],
])('reads %s', async (_, content, outlines) => {
  expect(await draw(content)).toEqual(outlines);
});

test('a worker that breaks costs only its crossings', async () => {
  FakeWorker.isBroken = true;
  expect(await draw('<line x2="10"/><line x1="5" y1="-5" x2="5" y2="5"/>')).toEqual([
    [
      [0, 0],
      [10, 0],
    ],
    [
      [5, -5],
      [5, 5],
    ],
  ]);
});
