import type { Page } from 'playwright-core';
import { bench, describe } from 'vitest';
import { buildEditor } from '../../tools/build';
import { openEditor } from '../openEditor';
import { chooseMode, dragThrough, lookFrom, setScene, settle, showPoints, type WorldPoint } from '../pickingHands';
import { timeRoad } from './roads';

const ONCE = { iterations: 1, time: 0, warmupIterations: 0, warmupTime: 0, throws: true };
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

/** The median of what the page does for these mouse events, with Shift, at each point of the row. */
async function timePointer(page: Page, ...types: string[]): Promise<number> {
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
      return times.sort((one, other) => one - other)[times.length >> 1];
    },
    [await showPoints(page, ROW), types] as const,
  );
}

async function pickOnLargeSolid(page: Page): Promise<Record<string, number>> {
  const times: Record<string, number> = {};
  const deselect = () =>
    page.evaluate(() => Corvane.Services.regionSelectionService.deselectRegions()).then(() => settle(page));
  const untilPicked = async (road: string, act: () => Promise<unknown>) => {
    const picked = () => Corvane.Services.regionSelectionService.hasSelection();
    times[road] = (await timeRoad(page, road, () => act().then(() => page.waitForFunction(picked)))).milliseconds;
    await deselect();
  };
  await page.evaluate(() => localStorage.setItem('wireframeModeMessage', 'true'));
  await setScene(page, { parameters: { widthSegment: CELLS, heightSegment: CELLS, depthSegment: CELLS } });
  await lookFrom(page, [0, 300, 0.01]);
  for (const mode of ['polygon', 'edge', 'vertex', 'face'] as const) {
    await chooseMode(page, mode);
    times[`hover, ${mode}`] = await timePointer(page, 'mousemove');
  }
  await page.evaluate(() => {
    const { threejsService, faceSelectionService } = Corvane.Services;
    const [mesh] = threejsService.getSelectedObjects();
    if (mesh instanceof THREEkv.Mesh) faceSelectionService.selectFaces(mesh, [...Array(100).keys()]);
  });
  times['one face more'] = await timePointer(page, 'mousedown', 'mouseup');
  await deselect();
  await untilPicked('select all', () => page.keyboard.press('Control+a'));
  await untilPicked('marquee', () => dragThrough(page, [SQUARE[0], SQUARE[2]]));
  await page.click('#selectionLassoIcon');
  await untilPicked('lasso', () => dragThrough(page, SQUARE));
  await page.click('#selectionCubeCubeIcon');
  await page.fill('#left_editable input', '30');
  await page.keyboard.press('Enter');
  await untilPicked('exact cube cut', () => page.click('.cube-selection button[name="apply"]'));
  return times;
}

async function run(): Promise<void> {
  await buildEditor();
  const { page, close } = await openEditor();
  await page.evaluate(drawOnlyPicks);
  console.table(await pickOnLargeSolid(page).finally(close));
}

describe('picking; the milliseconds are in the table', () => {
  /** The bench calls its work once more, to see whether it answers a promise. */
  let ran: Promise<void> | undefined;
  bench('a million triangles', () => (ran ??= run()), ONCE);
});
