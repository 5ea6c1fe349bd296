import { afterAll, beforeAll, bench, describe } from 'vitest';
import { buildEditor } from '../../tools/build';
import { type OpenEditor, openEditor } from '../openEditor';

const SOME = { iterations: 10, time: 0, warmupIterations: 2, warmupTime: 0 };
const FEW = { iterations: 3, time: 0, warmupIterations: 1, warmupTime: 0 };
/** Each measured call does its work so many times: asking the page costs a millisecond itself. */
const REPEATS = 10;

let editor: OpenEditor;
beforeAll(async () => {
  await buildEditor();
  editor = await openEditor();
  await editor.page.evaluate(() => Corvane.Services.viewportService.stopAnimation());
}, 600_000);
afterAll(() => editor.close());

const once = (work: () => Promise<void>) => {
  let done: Promise<void> | undefined;
  return () => {
    done ??= work();
    return done;
  };
};

/** A sphere of a million triangles, alone in the scene and selected. */
const addLargeObject = once(() =>
  editor.page.evaluate(async () => {
    const { threejsService, sceneCellBrowserService } = Corvane.Services;
    threejsService.deleteObjects([...threejsService.getAllRealObjects()]);
    const { sphere } = sceneCellBrowserService.getPrimitives();
    const large = await sphere?.mesh({ horizontalSegments: 1000, verticalSegments: 502 });
    if (!large) throw new Error('There is no sphere.');
    await threejsService.addToScene(large, { skipUndo: true });
    threejsService.selectObjects([large]);
  }),
);

describe('a solid of a million triangles', () => {
  bench(
    `find it under the pointer, ${REPEATS} times`,
    () =>
      editor.page.evaluate((repeats) => {
        const { threejsService, rendererService } = Corvane.Services;
        const { left, top, width, height } = rendererService.canvas.getBoundingClientRect();
        const place = { clientX: left + width / 2, clientY: top + height / 2 };
        const event = new MouseEvent('mousemove', place);
        Object.defineProperty(event, 'target', { value: rendererService.canvas });
        for (let repeat = 0; repeat < repeats; repeat++) {
          if (!threejsService.pickObject(event)) throw new Error('The pointer is beside it.');
        }
      }, REPEATS),
    { ...SOME, setup: addLargeObject },
  );
  bench(
    `try colours on it, ${REPEATS} times`,
    () =>
      editor.page.evaluate((repeats) => {
        const { coloringService } = Corvane.Services;
        for (let repeat = 0; repeat < repeats; repeat++) coloringService.setSelectionColor(`#00${repeat}0ff`);
      }, REPEATS),
    {
      ...SOME,
      async setup() {
        await addLargeObject();
        await editor.page.evaluate(() => Corvane.Services.coloringService.storeInitialState(true));
      },
    },
  );
  bench(
    'copy it',
    () =>
      editor.page.evaluate(async () => {
        const { copyService, threejsService } = Corvane.Services;
        const [original] = threejsService.getAllRealObjects();
        await copyService.copyObjects();
        threejsService.deleteObjects(threejsService.getAllRealObjects().slice(1));
        threejsService.selectObjects(original ? [original] : []);
      }),
    { ...FEW, setup: addLargeObject },
  );
});

describe('many objects', () => {
  bench(
    'group 200 cubes',
    () =>
      editor.page.evaluate(async () => {
        const { groupingService, threejsService, undoRedoService } = Corvane.Services;
        threejsService.selectObjects(threejsService.getAllRealObjects());
        await groupingService.group();
        await undoRedoService.undo();
      }),
    {
      ...FEW,
      setup: once(() =>
        editor.page.evaluate(async () => {
          const { threejsService, sceneCellBrowserService } = Corvane.Services;
          threejsService.deleteObjects([...threejsService.getAllRealObjects()]);
          for (let index = 0; index < 200; index++) {
            const cube = await sceneCellBrowserService.getPrimitives().cube?.mesh({ width: 20, height: 20, depth: 20 });
            if (!cube) throw new Error('There is no cube.');
            cube.position.set((index % 20) * 30 - 300, 10, Math.floor(index / 20) * 30 - 150);
            await threejsService.addToScene(cube, { skipUndo: true });
          }
        }),
      ),
    },
  );

  const list2000 = once(() =>
    editor.page.evaluate(() => {
      const { threejsService, eventManagerService } = Corvane.Services;
      const [cube] = threejsService.getAllRealObjects();
      const names = Array.from({ length: 2000 }, (_, index) => `copy ${index}`);
      const copies = names.map((name) => Object.create(cube ?? null, { uuid: { value: name }, name: { value: name } }));
      threejsService.getAllRealObjects = () => copies;
      eventManagerService.resetScenePagination();
      return new Promise<void>((resolve) => setTimeout(resolve, 2000));
    }),
  );
  bench(
    `scroll a list of 2,000, ${REPEATS} times`,
    () =>
      editor.page.evaluate(async (repeats) => {
        const list = document.querySelector('.scene-object-list-scroll-container');
        for (let repeat = 0; repeat < repeats; repeat++) {
          if (list) list.scrollTop += 60;
          list?.dispatchEvent(new Event('scroll'));
          await Promise.resolve();
        }
      }, REPEATS),
    { ...SOME, setup: list2000 },
  );
});
