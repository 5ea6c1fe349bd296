/*
 * Drives the real editor through its own toolbar and panels to build a small scene, then saves a
 * screenshot of it as `editor.png`. The steps share the editor's selection: objects are made,
 * found again as the selected ones, changed and deselected, so their order matters.
 */
import { fileURLToPath } from 'node:url';
import type { Page } from 'playwright-core';
import { boxSolid } from '../../tests/kernel/solids';
import { addSolids, pressToolbarEntry, startAfresh, typeSetting } from '../../tests/modellingHands';
import { openEditor } from '../../tests/openEditor';
import { lookFrom } from '../../tests/pickingHands';
import { addCube, apply } from '../help/drawExamples';

const PICTURE = fileURLToPath(new URL('./editor.png', import.meta.url));
const BLUE: [number, number, number] = [0.25, 0.62, 0.75];

async function addGear(page: Page): Promise<void> {
  await pressToolbarEntry(page, 'generators', 'gearGenerator');
  await page.locator('.panel-actions .btn-main:visible').click();
  await page.waitForFunction(() => Corvane.Services.threejsService.getAllRealObjects().length > 0);
  await page.evaluate(() => {
    const { threejsService } = Corvane.Services;
    const [gear] = threejsService.getAllRealObjects();
    gear.name = 'Gear';
    gear.position.set(-110, gear.position.y, 0);
    gear.updateMatrixWorld(true);
    // `drawEditor` later takes the first selected object as the lid, so the gear must not stay
    // selected.
    threejsService.deselectAllObjects();
  });
}

/** A box with a rounded rim while it is made, and its lid and a gear beside it. */
async function drawEditor(page: Page): Promise<void> {
  await startAfresh(page);
  await addGear(page);
  await addCube(page, { width: 70, height: 5, depth: 60, positionX: 90 });
  await page.evaluate(() => {
    const { threejsService } = Corvane.Services;
    const [lid] = threejsService.getSelectedObjects();
    lid.name = 'Lid';
    lid.changeMaterialColors(THREEkv.SELECTION_COLOR.clone().set(0xf29e40));
    threejsService.deselectAllObjects();
  });
  // The second solid leaves walls and a floor 6 thick, and reaches up to 60, past the box's top at
  // 45, so that the difference opens the box upwards.
  await addSolids(
    page,
    { name: 'Box', color: BLUE, ...boxSolid([-35, 0, -30], [35, 45, 30]) },
    { name: 'Inside', color: BLUE, ...boxSolid([-29, 6, -24], [29, 60, 24]) },
  );
  await pressToolbarEntry(page, 'Boolean', 'difference');
  await page.locator('.boolean-objects .select-toggle').click();
  await page.locator('.select-menu:visible').getByText('Inside', { exact: true }).click();
  await page.click('.boolean-panel .section-title');
  await apply(page);
  await pressToolbarEntry(page, 'Modify', 'fillet');
  await typeSetting(page, 'size', 2);
  // The hollowed box has 8 outer and 8 inner corners, so more than 16 vertices show that the
  // fillet has arrived.
  await page.waitForFunction(() => {
    const [box] = Corvane.Services.threejsService.getSelectedObjects();
    return box.geometry.getVertexAmount() > 16 && !Corvane.Services.blockingService.getBlockState();
  });
  await lookFrom(page, [75, 240, 315], [5, 0, 0]);
  // The first frame callback runs before that frame is painted. Waiting for a second one lets the
  // page show the removal of the toasts before the screenshot.
  await page.evaluate(() => {
    document.querySelector('#toast-container')?.replaceChildren();
    return new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
  });
  await page.screenshot({ path: PICTURE });
}

const editor = await openEditor({ allFrames: true });
await drawEditor(editor.page);
await editor.close();
