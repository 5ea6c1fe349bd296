import { afterAll, beforeAll, describe } from 'vitest';
import { type OpenEditor, openEditor } from '../openEditor';
import { bench } from './figures';

/** Asking the page costs a millisecond itself. */
const STEPS = 20;

let editor: OpenEditor;
beforeAll(async () => {
  editor = await openEditor();
  await editor.page.evaluate(() => Corvane.Services.viewportService.stopAnimation());
});
afterAll(() => editor.close());

describe('one changed row in a bound list', () => {
  beforeAll(() =>
    editor.page.evaluate(async () => {
      for (const size of [1000, 10_000]) {
        const list = document.createElement('div');
        list.style.cssText = 'position: fixed; height: 0; overflow: hidden';
        document.body.append(list);
        const model = { rows: Array.from({ length: size }, (_, index) => ({ name: `row ${index}` })) };
        Object.assign(globalThis, { [`list${size}`]: model });
        const markup = '<p rv-each-row="rows"><b>{row.name}</b></p>';
        await Corvane.Services.templatesManager.renderWithInnerHTML(list, markup, model);
      }
    }),
  );
  const changeRows = (size: number) => () =>
    editor.page.evaluate(
      async ([steps, size]) => {
        const { rows } = Reflect.get(globalThis, `list${size}`) as { rows: { name: string }[] };
        for (let step = 0; step < steps; step++) {
          const row = rows[(step * 37) % rows.length];
          if (row) row.name = `changed ${performance.now()}`;
          if (step % 2) rows.push(...rows.splice(0, 1));
          await Promise.resolve();
        }
      },
      [STEPS, size] as const,
    );
  bench('1,000 rows', changeRows(1000), { steps: STEPS, aim: 2 });
  bench('10,000 rows', changeRows(10_000), { steps: STEPS, aim: 10 });
});

describe('a refresh of a toolbar', () => {
  beforeAll(() =>
    editor.page.evaluate(() => {
      const children = Array.from({ length: 300 }, (_, index) => ({
        id: `item${index}`,
        text: `Item ${index}`,
        isEnabled: `getSelectedObjectsCount() > ${index}`,
        clickHandler: 'always',
      }));
      Corvane.Services.toolbarsManager.applyLoadedJSON('bench', { groups: [{ id: 'all', children }] });
    }),
  );
  bench(
    '300 items',
    () =>
      editor.page.evaluate((steps) => {
        const toolbar = Corvane.Services.toolbarsManager.getToolbarModel('bench');
        for (let step = 0; step < steps; step++) toolbar?.refresh();
      }, STEPS),
    { steps: STEPS, aim: 4 },
  );
});

describe('a process over a million faces that does nothing', () => {
  bench(
    'steps of 7,500 faces',
    () =>
      editor.page.evaluate(async () => {
        let faces = 0;
        await Corvane.Services.codeService
          .beginCancelableProcess((next, complete) => {
            faces += 7500;
            if (faces < 1_000_000) next();
            else complete();
          })
          .getResultPromise();
      }),
    { aim: 20 },
  );
});
