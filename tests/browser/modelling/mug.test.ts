/*
 * Drives the real editor page through one long chain: sketches become two solids, the solids
 * become one, and the result goes through undo, redo and an STL round trip. Each stage works on
 * what the stage before left in the scene, so the order cannot change. Volumes worked out from the
 * sketch measures show whether a stage made the right shape.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { countUndoSteps, dropFiles, exportAs, listScene, undo } from '../../exchangeHands';
import { applyTool, panelButton, pressToolbarEntry, startAfresh, typeSetting } from '../../modellingHands';
import { type OpenEditor, openEditor } from '../../openEditor';
import { addSketches, clickPoint, hoverPoint, lookFrom, type WorldPoint } from '../../pickingHands';
import { polygonSketch } from '../../sketchShapes';

let editor: OpenEditor;

beforeAll(async () => {
  editor = await openEditor();
});
afterAll(() => editor.close());

/**
 * Half a cross-section, turned about its side at x = 0: a floor 4 thick and a wall from radius 36
 * to 40.
 */
const OUTLINE: WorldPoint[] = [
  [0, 0, 0],
  [40, 0, 0],
  [40, 80, 0],
  [36, 80, 0],
  [36, 4, 0],
  [0, 4, 0],
];

test('a revolved cup and a swept handle unite into a mug that can be undone, exported and read again', async () => {
  const { page } = editor;
  await startAfresh(page);
  await lookFrom(page, [100, 120, 250], [20, 40, 0]);
  const only = (...names: string[]) =>
    page.evaluate((names) => {
      const { threejsService } = Corvane.Services;
      threejsService.deselectAllObjects();
      threejsService.selectObjects(threejsService.getAllRealObjects().filter(({ name }) => names.includes(name)));
    }, names);
  const findSolid = async () => (await listScene(page)).find(({ isMesh }) => isMesh);
  await addSketches(
    page,
    polygonSketch('Section', [
      [-4, 100, 0],
      [4, 100, 0],
      [4, 108, 0],
      [-4, 108, 0],
    ]),
    {
      name: 'Handle',
      points: [
        [38, 20, 0],
        [68, 20, 0],
        [68, 60, 0],
        [38, 60, 0],
      ],
      edges: [
        [0, 1],
        [1, 2],
        [2, 3],
      ],
    },
    polygonSketch('Cup', OUTLINE),
  );

  await only('Cup');
  await pressToolbarEntry(page, 'Tools', 'revolve');
  await panelButton(page, 'revolveAroundEdge').click();
  await hoverPoint(page, [0, 2, 0]);
  await clickPoint(page, [0, 2, 0]);
  await panelButton(page, 'revolveAroundEdge').waitFor();
  await typeSetting(page, 'segments', 64);
  await applyTool(page);
  // With 64 segments a circle of radius r has the area 3.13655 r², so the cup holds 3.13655 × (40²
  // × 80 − 36² × 76) = 92,540.7.
  expect(await findSolid()).toMatchObject({ isClosed: true, volume: expect.closeTo(92_540.7, 0) });

  await only('Section', 'Handle');
  await pressToolbarEntry(page, 'Tools', 'followPath');
  await panelButton(page, 'extrude').click();
  await applyTool(page);
  const solids = (await listScene(page)).filter(({ isMesh }) => isMesh);
  // The section is 8 × 8 and the path 30 + 40 + 30 long: 64 × 100 = 6400.
  expect(solids.find(({ name }) => !name.startsWith('revolved'))?.volume).toBeCloseTo(6400, 0);

  await only(...solids.map(({ name }) => name));
  await pressToolbarEntry(page, 'Boolean', 'union');
  await applyTool(page);
  const mug = await findSolid();
  expect(mug?.isClosed).toBe(true);
  // The handle starts at x = 38, inside the wall, so about 244 of the summed 98,940.7 is shared
  // and counts once.
  expect(Math.abs((mug?.volume ?? 0) / 98_697 - 1)).toBeLessThan(0.001);

  expect(await countUndoSteps(page)).toBe(3);
  for (let step = 0; step < 3; step++) await undo(page);
  await expect.poll(async () => (await listScene(page)).filter(({ isMesh }) => isMesh).length).toBe(0);
  // Waiting for the count after each key press keeps the next redo from starting before the last
  // has ended.
  for (let step = 1; step <= 3; step++) {
    await page.keyboard.press('Control+y');
    await expect.poll(() => countUndoSteps(page)).toBe(step);
  }
  await expect.poll(findSolid).toMatchObject({ name: mug?.name, volume: expect.closeTo(mug?.volume ?? 0, 1) });

  await only(mug?.name ?? '');
  const [{ content }] = await exportAs(page, 'stl');
  await startAfresh(page);
  await dropFiles(page, { name: 'mug.stl', content });
  await expect.poll(findSolid).toMatchObject({ isClosed: true });
  expect(Math.abs(((await findSolid())?.volume ?? 0) / 98_697 - 1)).toBeLessThan(0.001);
});
