import type { Page } from 'playwright-core';
import { afterAll, beforeAll, describe } from 'vitest';
import { type OpenEditor, openEditor } from '../openEditor';
import { chooseMode, dragThrough, lookFrom, setScene, settle, showPoints, type WorldPoint } from '../pickingHands';
import { figure, findMedian } from './figures';
import { timeRoad } from './roads';

/** A cube with so many cells along each edge has a million triangles. */
const CELLS = 289;
const SQUARE: WorldPoint[] = [
  [-40, 100, -40],
  [40, 100, -40],
  [40, 100, 40],
  [-40, 100, 40],
  [-40, 100, -39],
];
const ROW = Array.from({ length: 21 }, (_, step): WorldPoint => [step * 4 - 40, 100, 30]);

/** Runs in the page: without a graphics card the view's pictures would hide all else. Only picks, which don't blend, are drawn. */
function drawOnlyPicks(): void {
  const { renderer } = Corvane.Services.rendererService;
  const draw = renderer.renderBufferDirect;
  renderer.renderBufferDirect = (...args) => {
    if (args[3].blending === 0) draw.apply(renderer, args);
  };
}

/** What the page does for these mouse events, with Shift, at each point of the row. */
async function timePointer(page: Page, ...types: string[]): Promise<number[]> {
  return page.evaluate(
    async ([places, types]) => {
      const { canvas } = Corvane.Services.rendererService;
      const times: number[] = [];
      for (const [clientX, clientY] of places) {
        const event = (type: string) => new MouseEvent(type, { clientX, clientY, shiftKey: true, bubbles: true });
        const start = performance.now();
        for (const type of types) canvas.dispatchEvent(event(type));
        times.push(performance.now() - start);
        await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
      }
      return times;
    },
    [await showPoints(page, ROW), types] as const,
  );
}

describe('picking on a million triangles', () => {
  let editor: OpenEditor;
  let page: Page;
  beforeAll(async () => {
    editor = await openEditor();
    page = editor.page;
    await page.evaluate(drawOnlyPicks);
    await page.evaluate(() => localStorage.setItem('wireframeModeMessage', 'true'));
    await setScene(page, { parameters: { widthSegment: CELLS, heightSegment: CELLS, depthSegment: CELLS } });
    await lookFrom(page, [0, 300, 0.01]);
  });
  afterAll(() => editor.close());

  const hoverFirst = async () => {
    const [first] = await timePointer(page, 'mousemove');
    // Rays are slower until the tree for them is there.
    await page.waitForTimeout(3000);
    return first;
  };
  figure('first hover', hoverFirst, 100);

  const deselect = () =>
    page.evaluate(() => Corvane.Services.regionSelectionService.deselectRegions()).then(() => settle(page));

  for (const mode of ['polygon', 'edge', 'vertex', 'face'] as const) {
    const hover = async () => {
      await chooseMode(page, mode);
      return findMedian(await timePointer(page, 'mousemove'));
    };
    figure(`hover, ${mode}`, hover, 4);
  }

  const pickOneMore = async () => {
    await page.evaluate(() => {
      const { threejsService, faceSelectionService } = Corvane.Services;
      const [mesh] = threejsService.getSelectedObjects();
      if (mesh instanceof THREEkv.Mesh) faceSelectionService.selectFaces(mesh, [...Array(100).keys()]);
    });
    return findMedian(await timePointer(page, 'mousedown', 'mouseup'));
  };
  figure('one face more', pickOneMore, 16);

  const figurePick = (name: string, aim: number, pick: () => Promise<unknown>, prepare?: () => Promise<unknown>) =>
    figure(
      name,
      async () => {
        await deselect();
        await prepare?.();
        const isPicked = () => Corvane.Services.regionSelectionService.hasSelection();
        return (await timeRoad(page, name, () => pick().then(() => page.waitForFunction(isPicked)))).milliseconds;
      },
      aim,
    );
  const openCutter = async () => {
    await page.click('#selectionCubeCubeIcon');
    await page.fill('#left_editable input', '30');
    await page.keyboard.press('Enter');
  };
  figurePick('select all', 1000, () => page.keyboard.press('Control+a'));
  figurePick('marquee', 1500, () => dragThrough(page, [SQUARE[0], SQUARE[2]]));
  figurePick(
    'lasso',
    1500,
    () => dragThrough(page, SQUARE),
    () => page.click('#selectionLassoIcon'),
  );
  figurePick('exact cube cut', 5000, () => page.click('.cube-selection button[name="apply"]'), openCutter);
});
