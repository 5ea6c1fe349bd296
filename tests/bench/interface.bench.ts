import { afterAll, beforeAll, bench, describe } from 'vitest';
import { buildEditor } from '../../tools/build';
import { type OpenEditor, openEditor } from '../openEditor';

/** Each measured call does its work so many times: asking the page costs a millisecond itself. */
const REPEATS = 20;
const OPTIONS = { iterations: 10, time: 500 };

let editor: OpenEditor;
beforeAll(async () => {
  await buildEditor();
  editor = await openEditor();
}, 120_000);
afterAll(() => editor.close());

describe(`one changed row in a bound list, ${REPEATS} times`, () => {
  for (const count of [1000, 10_000]) {
    let isBound = false;
    bench(
      `${count} rows`,
      () =>
        editor.page.evaluate(
          async ([repeats, size]) => {
            const { rows } = Reflect.get(globalThis, `list${size}`) as { rows: { name: string }[] };
            for (let repeat = 0; repeat < repeats; repeat++) {
              const row = rows[(repeat * 37) % rows.length];
              if (row) row.name = `changed ${performance.now()}`;
              if (repeat % 2) rows.push(...rows.splice(0, 1));
              await Promise.resolve();
            }
          },
          [REPEATS, count] as const,
        ),
      {
        ...OPTIONS,
        async setup() {
          if (isBound) return;
          isBound = true;
          await editor.page.evaluate(async (size) => {
            const list = document.createElement('div');
            list.style.cssText = 'position: fixed; height: 0; overflow: hidden';
            document.body.append(list);
            const model = { rows: Array.from({ length: size }, (_, index) => ({ name: `row ${index}` })) };
            Object.assign(globalThis, { [`list${size}`]: model });
            const markup = '<p rv-each-row="rows"><b>{row.name}</b></p>';
            await Corvane.Services.templatesManager.renderWithInnerHTML(list, markup, model);
          }, count);
        },
      },
    );
  }
});

describe(`a refresh of a toolbar, ${REPEATS} times`, () => {
  let isMade = false;
  bench(
    '300 items',
    () =>
      editor.page.evaluate((repeats) => {
        const toolbar = Corvane.Services.toolbarsManager.getToolbarModel('bench');
        for (let repeat = 0; repeat < repeats; repeat++) toolbar?.refresh();
      }, REPEATS),
    {
      ...OPTIONS,
      async setup() {
        if (isMade) return;
        isMade = true;
        await editor.page.evaluate(() => {
          const children = Array.from({ length: 300 }, (_, index) => ({
            id: `item${index}`,
            text: `Item ${index}`,
            isEnabled: `getSelectedObjectsCount() > ${index}`,
            clickHandler: 'always',
          }));
          Corvane.Services.toolbarsManager.applyLoadedJSON('bench', { groups: [{ id: 'all', children }] });
        });
      },
    },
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
    OPTIONS,
  );
});
