import type { CDPSession, Page } from 'playwright-core';
import type { Model } from '../../libs/assimp/core/model';
import { writeObj } from '../../libs/assimp/core/writers/writeObj';
import { writeBinaryStl } from '../../libs/assimp/core/writers/writeStl';
import { toModelMesh } from '../exchangeFiles';
import { waitUntilFree } from '../exchangeHands';
import { type OpenEditor, openEditor } from '../openEditor';
import { makeTriangleSoup } from './models';

/** Times one act of the user, up to the first frame after its effect. */
export type Measure = (road: string, act: () => Promise<unknown>) => Promise<void>;

export interface RoadTime {
  road: string;
  milliseconds: number;
  longestHold: number;
  /** What the page's own thread has computed, in milliseconds: other programs on the computer hardly change it. */
  pageWork: number;
}

/** Runs in the page: without a graphics card the drawing would hide all else. */
function dropDrawCalls(): void {
  const calls = [
    'drawArrays',
    'drawElements',
    'drawArraysInstanced',
    'drawElementsInstanced',
    'blitFramebuffer',
    'clear',
  ];
  for (const call of calls) Reflect.set(WebGL2RenderingContext.prototype, call, Function.prototype);
}

export async function openProjectForRoads(): Promise<OpenEditor> {
  const editor = await openEditor({
    allFrames: true,
    prepare: async (page) => void (await page.addInitScript(dropDrawCalls)),
  });
  await editor.page.evaluate(() => Corvane.Services.sceneService.newBlankScene('Roads', {}));
  await settle(editor.page);
  return editor;
}

/** What an act leaves to do afterwards belongs neither to it nor to the next. */
async function settle(page: Page): Promise<void> {
  await page.waitForFunction(() => {
    const { defaultStorageService, blockingService } = Corvane.Services;
    return (
      defaultStorageService.getStorageActivityLevel().pendingChangesCount === 0 && !blockingService.getBlockState()
    );
  });
  await page.waitForTimeout(1500);
}

async function readThreadTime(session: CDPSession): Promise<number> {
  const { metrics } = await session.send('Performance.getMetrics');
  return (metrics.find(({ name }) => name === 'ThreadTime')?.value ?? 0) * 1000;
}

export async function timeRoad(page: Page, road: string, act: () => Promise<unknown>): Promise<RoadTime> {
  await settle(page);
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable');
  const before = await readThreadTime(session);
  const watch = await page.evaluateHandle(() => {
    const holds: number[] = [];
    const observer = new PerformanceObserver((list) => holds.push(...list.getEntries().map((task) => task.duration)));
    observer.observe({ type: 'longtask' });
    return { holds, observer, start: performance.now() };
  });
  await act();
  const measured = await watch.evaluate(async ({ holds, observer, start }) => {
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    const milliseconds = Math.round(performance.now() - start);
    holds.push(...observer.takeRecords().map((task) => task.duration));
    observer.disconnect();
    return { milliseconds, longestHold: Math.round(Math.max(0, ...holds)) };
  });
  const pageWork = Math.round((await readThreadTime(session)) - before);
  await session.detach();
  return { road, ...measured, pageWork };
}

/** What the page computes, and how often it draws, in a second in which nobody touches it. */
export async function watchRest(page: Page): Promise<{ milliseconds: number; note: string }> {
  const seconds = 8;
  await settle(page);
  await page.waitForTimeout(6000);
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable');
  const countPasses = () => page.evaluate(() => Corvane.Services.rendererService.renderer.info.render.frame);
  const before = { work: await readThreadTime(session), passes: await countPasses() };
  await page.waitForTimeout(seconds * 1000);
  const passes = (await countPasses()) - before.passes;
  const milliseconds = ((await readThreadTime(session)) - before.work) / seconds;
  await session.detach();
  return { milliseconds, note: `${Number((passes / seconds).toFixed(1))} drawing passes a second` };
}

/** Ends when the history has moved by the act. */
async function step(page: Page, act: () => Promise<unknown>): Promise<void> {
  const before = await page.evaluate(() => Corvane.Services.undoRedoLogService.getUndoCounter());
  await act();
  await page.waitForFunction((count) => Corvane.Services.undoRedoLogService.getUndoCounter() !== count, before);
}

const undo = (page: Page) => step(page, () => page.keyboard.press('Control+z'));

const save = (page: Page) => page.evaluate(() => Corvane.Services.sceneService.saveProject());

const reopen = (page: Page) =>
  page.evaluate(() => {
    const { sceneService } = Corvane.Services;
    return sceneService.loadScene(sceneService.getCurrentSceneToken(), 'Roads');
  });

async function prepareTyping(page: Page, tool: string, value: string): Promise<() => Promise<void>> {
  await page.keyboard.press('Control+a');
  await page.click(`#headerToolbarMenu :text-is("${tool}")`);
  const input = page.locator('.transformation-panel [data-axis="x"] input[type="number"]:visible').first();
  await input.fill(value);
  return async () => {
    await step(page, () => input.press('Enter'));
    await input.blur();
  };
}

export const addCubes = (page: Page, count: number): Promise<void> =>
  page.evaluate(async (count) => {
    const { threejsService, sceneCellBrowserService } = Corvane.Services;
    for (let index = 0; index < count; index++) {
      const cube = await sceneCellBrowserService.getPrimitives().cube?.mesh({ width: 10, height: 10, depth: 10 });
      if (!cube) throw new Error('There is no cube.');
      cube.position.set((index % 32) * 15 - 240, 5, Math.floor(index / 32) * 15 - 240);
      await threejsService.addToScene(cube);
    }
  }, count);

export async function walkWithManyObjects(page: Page, count: number, measure: Measure): Promise<void> {
  await measure(`${count} cubes: added one by one`, () => addCubes(page, count));
  await measure(`${count} cubes: first save`, () => save(page));
  await measure(`${count} cubes: reopen`, () => reopen(page));
  await measure(`${count} cubes: typed move`, await prepareTyping(page, 'Move', '20'));
  await measure(`${count} cubes: undo of a move`, () => undo(page));
}

const WRITERS = {
  'ball.stl': writeBinaryStl,
  'ball.obj': (model: Model) => writeObj(model, 'ball', false)['ball.obj'],
};

/** Answers the act that drops the model on the scene. */
export async function prepareDrop(
  page: Page,
  triangles: number,
  name: keyof typeof WRITERS = 'ball.stl',
): Promise<() => Promise<void>> {
  const body = Buffer.from(WRITERS[name]({ meshes: [toModelMesh(makeTriangleSoup(triangles))] }));
  await page.route(`**/${name}`, (route) => route.fulfill({ body }));
  const file = await page.evaluateHandle(
    async (name) => new File([await (await fetch(`/${name}`)).blob()], name),
    name,
  );
  await page.unroute(`**/${name}`);
  return () =>
    file.evaluate((dropped) => {
      const dataTransfer = new DataTransfer();
      dataTransfer.items.add(dropped);
      const event = new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true });
      Corvane.Services.rendererService.canvas.dispatchEvent(event);
    });
}

export async function walkWithLargeModel(page: Page, triangles: number, measure: Measure): Promise<void> {
  const named = (road: string) => `${triangles.toLocaleString('en')} triangles: ${road}`;
  const drop = await prepareDrop(page, triangles);
  await measure(named('drop an STL'), () => step(page, drop));
  await save(page);
  await measure(named('reopen'), () => reopen(page));
  await page.keyboard.press('Control+a');
  await settle(page);
  await step(page, () =>
    page.evaluate(() => {
      const { coloringService } = Corvane.Services;
      coloringService.storeInitialState(true);
      coloringService.setSelectionColor('#ff0000');
      return coloringService.finalizeColorChanges('#ff0000');
    }),
  );
  await measure(named('undo of a colour'), () => undo(page));
  await measure(named('typed rotate'), await prepareTyping(page, 'Rotate', '30'));
  await measure(named('undo of a rotate'), () => undo(page));
  await measure(named('export as binary STL'), async () => {
    const download = page.waitForEvent('download');
    await page.evaluate(() => Corvane.Services.importExportService.export(undefined, 'stlb'));
    await download;
  });
  await waitUntilFree(page);
  const dropObj = await prepareDrop(page, triangles, 'ball.obj');
  await measure(named('drop an OBJ'), () => step(page, dropObj));
}
