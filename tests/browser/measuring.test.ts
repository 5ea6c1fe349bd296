import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { countUndoSteps, undo } from '../exchangeHands';
import { pressToolbarEntry, startAfresh } from '../modellingHands';
import { type OpenEditor, openEditor } from '../openEditor';
import { checkSolids, clickPoint, lookFrom, setScene, settle, type WorldPoint } from '../pickingHands';

let editor: OpenEditor;
let page: Page;

const CUBE = { at: [0, 50, 0] as WorldPoint };
const small = (...at: WorldPoint) => ({ at, parameters: { width: 20, height: 20, depth: 20 } });

const choose = (name: string) => page.locator(`.tool-panel button[name="${name}"]:visible`).click();
const axisInput = (axis: string) =>
  page.locator(`.tool-panel .axis-input[data-axis="${axis}"] .axis-value input:visible`);

const selectOnly = (...names: string[]) =>
  page.evaluate((names) => {
    const { threejsService } = Corvane.Services;
    threejsService.deselectAllObjects();
    threejsService.selectObjects(threejsService.getAllRealObjects(({ name }) => names.includes(name)));
  }, names);

const boxes = async () => (await checkSolids(page)).map(({ min, max }) => [min, max]);

async function typeOffset(axis: string, value: number): Promise<void> {
  await axisInput(axis).fill(String(value));
  await axisInput(axis).press('Tab');
  await settle(page);
}

async function alignTo(name: string): Promise<void> {
  await page.click('.align-reference .select-toggle');
  await page.locator('.select-row:visible').getByText(name, { exact: true }).click();
  await settle(page);
}

/** The ends of the edge of an object that is nearest to the eye, and a spot just beside its middle. */
const findNearEdge = (name: string) =>
  page.evaluate((name) => {
    const { threejsService, mainService } = Corvane.Services;
    const [object] = threejsService.getAllRealObjects((one) => one.name === name);
    const eye = mainService.getViewport().getActiveCamera().position;
    const { geometry } = object;
    if (!geometry.isMesh()) throw new Error('No solid.');
    const placeOf = (id: number) => object.localToWorld(eye.clone().fromArray(geometry.getVertices(), id * 3));
    const edges = Array.from({ length: geometry.getEdgeAmount() }, (_, edge) => {
      const [start, end] = [...geometry.getEdges().subarray(edge * 6, edge * 6 + 2)].map(placeOf);
      return { start, end, middle: start.clone().lerp(end, 0.5) };
    });
    const [{ start, end, middle }] = edges.sort((a, b) => a.middle.distanceTo(eye) - b.middle.distanceTo(eye));
    const spot = middle.clone().lerp(object.position, 0.03);
    return { start: start.toArray(), end: end.toArray(), middle: middle.toArray(), spot: spot.toArray() };
  }, name);

beforeAll(async () => {
  editor = await openEditor();
  page = editor.page;
});
afterAll(() => editor.close());
beforeEach(async () => {
  await page.evaluate(() => Corvane.Services.toolsAPI.activateObjectsSelection());
  await startAfresh(page);
  await lookFrom(page, [250, 300, 400]);
});

test('a box is laid against the grid and an object, with the offset that is typed', async () => {
  await setScene(page, CUBE, small(150, 80, 30));
  await selectOnly('cube1');
  await pressToolbarEntry(page, 'transformationMove', 'align');
  await page.waitForSelector('.align-panel');
  expect(await countUndoSteps(page)).toBe(0);
  await choose('bottom');
  await choose('center');
  expect((await boxes())[1]).toEqual([
    [-10, 0, -10],
    [10, 20, 10],
  ]);
  await typeOffset('y', 10);
  expect((await boxes())[1]).toEqual([
    [-10, 10, -10],
    [10, 30, 10],
  ]);
  expect(await axisInput('y').inputValue()).toBe('10');
  await alignTo('cube0');
  await choose('top');
  expect((await boxes())[1]).toEqual([
    [-10, 100, -10],
    [10, 120, 10],
  ]);
  expect(await page.locator('.modal').count()).toBe(0);
  await selectOnly('cube0');
  await settle(page);
  expect(await page.locator('.align-reference .select-toggle').innerText()).toBe('Grid');
  await undo(page);
});

test('a turned box is laid edge to edge, and its dimension stays on its corners', async () => {
  await setScene(page, CUBE, small(150, 80, 30));
  await selectOnly('cube1');
  await page.evaluate(() => {
    const [box] = Corvane.Services.threejsService.getSelectedObjects();
    box.rotation.set(Math.PI / 6, Math.PI / 6, 0);
    box.updateMatrix();
    box.updateMatrixWorld();
    box.createAndAddDimension('length', [0, 1], 0, 'mm', '#fff', '#fff', '#fff', '#fff');
    Corvane.Services.mainService.updateHolder();
  });
  const [, before] = await boxes();
  await pressToolbarEntry(page, 'transformationMove', 'align');
  await choose('angle');
  await choose('pickOrigin');
  await clickPoint(page, (await findNearEdge('cube1')).spot as WorldPoint);
  await choose('pickReference');
  const reference = await findNearEdge('cube0');
  await clickPoint(page, reference.spot as WorldPoint);
  for (const setting of ['swapOrigin', 'swapReference'])
    await page.selectOption(`[data-setting="${setting}"] select`, 'centerPlus');
  await choose('apply');
  await settle(page);
  const isLaidOn = await page.evaluate((middle) => {
    const [box] = Corvane.Services.threejsService.getSelectedObjects();
    const { geometry } = box;
    if (!geometry.isMesh()) throw new Error('No solid.');
    const vertices = geometry.getVertices();
    const placeOf = (id: number) => box.position.clone().fromArray(vertices, id * 3);
    const edges = Array.from({ length: geometry.getEdgeAmount() }, (_, edge) =>
      [...geometry.getEdges().subarray(edge * 6, edge * 6 + 2)].map((id) => placeOf(id).add(box.position)),
    );
    const meets = edges.some(([a, b]) => a.clone().lerp(b, 0.5).distanceTo(a.clone().fromArray(middle)) < 1e-5);
    const [dimension] = box.getDimensions();
    const cubes = dimension.children.filter((child) => 'isCube' in child && child.isCube);
    return meets && cubes.every(({ position }, at) => position.distanceTo(placeOf(at)) === 0);
  }, reference.middle);
  expect(isLaidOn).toBe(true);
  expect((await boxes())[1][0][1]).toBe(40);
  expect(await countUndoSteps(page)).toBe(1);
  await undo(page);
  expect((await boxes())[1]).toEqual(before);
});

test('a point is brought onto a face, and onto a plane through three points', async () => {
  await setScene(page, CUBE, small(150, 50, 30));
  await selectOnly('cube1');
  await pressToolbarEntry(page, 'transformationMove', 'align');
  await choose('plane');
  for (const draws of [false, true]) {
    await choose('pickOrigin');
    await clickPoint(page, [159.2, 41, 40]);
    await choose('pickReference');
    if (draws) {
      await choose('draw');
      for (const corner of [
        [-49, 100, 49],
        [49, 100, 49],
        [49, 100, -49],
      ] as WorldPoint[])
        await clickPoint(page, corner);
    } else await clickPoint(page, [10, 100, 20]);
    await choose('apply');
    await settle(page);
    expect((await boxes())[1]).toEqual([
      [140, 100, 20],
      [160, 120, 40],
    ]);
    await undo(page);
    expect((await boxes())[1]).toEqual([
      [140, 40, 20],
      [160, 60, 40],
    ]);
  }
});
