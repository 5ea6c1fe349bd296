/*
 * Checks chamfers and fillets on a cube with sides of 100 by measuring the resulting solid. Every
 * test starts from a fresh scene and a fixed view, though all share one page. The tools change the
 * solid in the page, and the expectations poll its volume until the geometry has caught up.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { countUndoSteps, undo, waitForNotice } from '../exchangeHands';
import { applyTool, flipSetting, panelButton, pressToolbarEntry, startAfresh, typeSetting } from '../modellingHands';
import { type OpenEditor, openEditor } from '../openEditor';
import { checkSolids, chooseMode, clickPoint, lookFrom, setScene, type WorldPoint } from '../pickingHands';

let editor: OpenEditor;
let page: Page;

const start = (command: string) => pressToolbarEntry(page, 'Modify', command);
const preview = () => panelButton(page, 'preview').click();
/**
 * The array form also demands that there is exactly one solid. The extra properties come last, so
 * a caller could override closed or outward.
 */
const expectSolid = (expected: object) =>
  expect.poll(() => checkSolids(page)).toMatchObject([{ closed: true, outward: true, ...expected }]);

beforeAll(async () => {
  editor = await openEditor();
  page = editor.page;
});
afterAll(() => editor.close());
beforeEach(async () => {
  await startAfresh(page);
  await setScene(page, {});
  await lookFrom(page, [250, 300, 400]);
});

// The volumes fit a chamfer of 10. One edge loses 10 × 10 / 2 × 100 = 5,000, which leaves 995,000.
// Four edges around a face lose 20,000 less the 1,333 that overlaps at their corners, and a single
// corner loses 1,000 / 6, about 167. The object row picks nothing, so its point is unused.
test.each<['object' | 'edge' | 'polygon' | 'vertex', WorldPoint, number, string]>([
  ['object', [0, 100, 0], 945_333, '49'],
  ['edge', [0, 100, 50], 995_000, '98'],
  ['polygon', [0, 100, 0], 981_333, '49'],
  ['vertex', [50, 100, 50], 999_833, '98'],
])('a chamfer of a picked %s, and the cube again after Cancel', async (mode, point, volume, largest) => {
  if (mode !== 'object') {
    await chooseMode(page, mode);
    await clickPoint(page, point);
  }
  await start('chamfer');
  await preview();
  await expectSolid({ volume });
  const box = page.locator('[data-setting="size"] .numeric-box input');
  await expect.poll(() => box.getAttribute('max')).toBe(largest);
  await panelButton(page, 'cancel').click();
  await expectSolid({ vertices: 8, volume: 1_000_000 });
});

test('a fillet is one step, and without anything to fill it says so and stays open', async () => {
  await start('fillet');
  await typeSetting(page, 'level', 10);
  await expectSolid({ volume: 975_216 });
  await page.locator('.panel-advanced summary').last().click();
  for (const name of ['fillPolygons', 'fillEdges', 'fillCorners']) await flipSetting(page, name);
  // With all three fills off, apply must give the notice and the untouched cube. Flipping them on
  // again works only while the panel is still open.
  await panelButton(page, 'apply').click();
  await waitForNotice(page, 'Fillet has no result');
  await expectSolid({ volume: 1_000_000 });
  for (const name of ['fillPolygons', 'fillEdges', 'fillCorners']) await flipSetting(page, name);
  await expectSolid({ volume: 975_216 });
  await applyTool(page);
  // One step in all means that neither the previews nor the refused apply left an undo step
  // behind.
  expect(await countUndoSteps(page)).toBe(1);
  await undo(page);
  await expectSolid({ vertices: 8, volume: 1_000_000 });
});
