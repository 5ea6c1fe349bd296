import { afterAll, beforeAll, expect, test } from 'vitest';
import { RenderHands } from '../renderToolHands';
import { DesktopProgram } from './desktopProgram';

let program: DesktopProgram;
beforeAll(async () => {
  program = await DesktopProgram.create();
});
afterAll(() => program?.close());

test('the render tool starts its program, gets an HDRI from the web site, outlives a kill, and ends the program', async () => {
  const page = await program.openEditor();
  const hands = new RenderHands(page);
  await page.getByText('Create your first project').click();
  await page.keyboard.type('Lamp');
  await page.keyboard.press('Enter');
  await page.waitForFunction(
    () =>
      Corvane.Services.undoRedoLogService.getCurrentSceneToken()?.storage === 'cloud' &&
      Corvane.Services.sceneService.getCurrentSceneName() === 'Lamp' &&
      Corvane.Services.sceneService.isSceneLoaded() &&
      !Corvane.Services.blockingService.getBlockState(),
  );
  await page.locator('.projects-panel').waitFor({ state: 'hidden' });
  await hands.open();
  await hands.reaches('done');
  process.kill((await hands.findBackend()) ?? Number.NaN, 'SIGKILL');
  await hands.settle(() => hands.field('Brightness').fill('0.9'), /create/);

  await hands.press('Lights', 'HDRI', 'Select HDRI...');
  const card = page.getByRole('article', { name: 'Park' });
  // The backend keeps its maps between runs.
  if ((await card.getByText(/Download|Select/).textContent()) !== 'Select') await card.getByText('Download').click();
  await card.getByText('Select').waitFor();
  await hands.settle(() => card.getByText('Select').click());
  await hands.end();
  await expect.poll(() => hands.findBackend()).toBeUndefined();
});
