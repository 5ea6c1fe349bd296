import type { Page } from 'playwright-core';
import { type Measure, prepareDrop } from './roads';

const EDITS = 100;

const waitForTool = (page: Page, id: string | undefined) =>
  page.waitForFunction((id) => Corvane.Services.toolsAPI.complexTransform.tryGetId() === id, id, { polling: 20 });

/** Calls a handler of the panel once per value: asking the page would take longer than an edit. */
const tell = (page: Page, handler: string, ...values: unknown[]) =>
  page.evaluate(
    ([handler, values]) => {
      const { materialSectionService: service, toolsAPI } = Corvane.Services;
      const model = service.createUIModel?.(toolsAPI.Rendering.getTools()[0]) ?? {};
      for (const value of values) Reflect.get(model, handler)({ value });
    },
    [handler, values] as const,
  );

export async function walkWithMaterials(page: Page, triangles: number, measure: Measure): Promise<void> {
  const named = (road: string) => `${triangles.toLocaleString('en')} triangles: ${road}`;
  await (await prepareDrop(page, triangles))();
  await page.waitForFunction(() => Corvane.Services.undoRedoLogService.getUndoCounter() > 0);
  await page.keyboard.press('Control+a');
  await measure(named('open Material'), async () => {
    await page.keyboard.press('Shift+M');
    await page.waitForSelector('.material-panel', { state: 'attached' });
  });
  const colors = Array.from({ length: EDITS }, (_, index) => `#${(0x400000 + index).toString(16)}`);
  await measure(named(`${EDITS} colours`), () => tell(page, 'colorFinalized', ...colors));
  await measure(named('first projection'), () => tell(page, 'projectionChanged', 1));
  await measure(named('second projection'), () => tell(page, 'projectionChanged', 2));
  await measure(named('save Material'), async () => {
    await page.dispatchEvent('.material-panel [name="apply"]', 'click');
    await waitForTool(page, undefined);
  });
}
