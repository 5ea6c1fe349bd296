import { afterAll, beforeAll, expect, test } from 'vitest';
import { type OpenEditor, openEditor } from '../../openEditor';
import { clickPoint, countPicked, dragThrough, type WorldPoint } from '../../pickingHands';
import { dropShape, proveLesson, waitForRest } from '../../tutorialHands';

let editor: OpenEditor;

beforeAll(async () => {
  editor = await openEditor();
  await editor.page.evaluate(() => localStorage.setItem('wireframeModeMessage', 'true'));
});
afterAll(() => editor?.close());

test('a lesson teaches a drag-copy, the cube selection and a loop', async () => {
  const { page } = editor;
  const press = async (selector: string) => {
    await page.click(selector);
    await waitForRest(page);
  };
  const way: WorldPoint[] = [
    [0, 100, 0],
    [80, 100, 0],
    [150, 100, 0],
  ];
  await proveLesson(page, async () => {
    await dropShape(page, 'cube');
    await dragThrough(page, way, { button: 'left', key: 'Alt' });
    await waitForRest(page);
    await press('#selectionCubeCubeIcon');
    await page.fill('#top_editable input', '60');
    await page.keyboard.press('Enter');
    await press('.cube-selection button[name="apply"]');
    await press('#selectionCubeSettingIcon');
    for (const name of ['selectAll', 'deselectAll']) await press(`.selection-settings button[name="${name}"]`);
    await press('[data-setting="loopSelection"] span > label');
    await clickPoint(page, [150, 80, 50]);
    await clickPoint(page, [200, 80, 0]);
    await expect.poll(() => countPicked(page)).toEqual({ faces: 4 });
    await press('[data-setting="fullSelection"] span > label');
    await page.keyboard.press('Control+z');
    await page.locator('[data-setting="step"]').waitFor({ state: 'hidden' });
    await press('#selectionCubeEdge');
    await press('.selection-settings button[name="selectLoose"]');
    await page.keyboard.press('Control+d');
    await waitForRest(page);
  });
});
