import { afterAll, beforeAll, describe } from 'vitest';
import { type OpenEditor, openEditor } from '../openEditor';
import { bench } from './figures';

/** Asking the page costs a millisecond itself. */
const STEPS = 10;

let editor: OpenEditor;
beforeAll(async () => {
  editor = await openEditor();
  await editor.page.evaluate(() => Corvane.Services.viewportService.stopAnimation());
});
afterAll(() => editor.close());

describe('a solid of a million triangles', () => {
  beforeAll(() =>
    editor.page.evaluate(async () => {
      const { threejsService, sceneCellBrowserService, coloringService } = Corvane.Services;
      const { sphere } = sceneCellBrowserService.getPrimitives();
      const large = await sphere?.mesh({ horizontalSegments: 1000, verticalSegments: 502 });
      if (!large) throw new Error('There is no sphere.');
      await threejsService.addToScene(large, { skipUndo: true });
      threejsService.selectObjects([large]);
      coloringService.storeInitialState(true);
    }),
  );
  bench(
    'find it under the pointer',
    () =>
      editor.page.evaluate((steps) => {
        const { threejsService, rendererService } = Corvane.Services;
        const { left, top, width, height } = rendererService.canvas.getBoundingClientRect();
        const place = { clientX: left + width / 2, clientY: top + height / 2 };
        const event = new MouseEvent('mousemove', place);
        Object.defineProperty(event, 'target', { value: rendererService.canvas });
        for (let step = 0; step < steps; step++) {
          if (!threejsService.pickObject(event)) throw new Error('The pointer is beside it.');
        }
      }, STEPS),
    { aim: 5, steps: STEPS },
  );
  bench(
    'try a colour on it',
    () =>
      editor.page.evaluate((steps) => {
        const { coloringService } = Corvane.Services;
        for (let step = 0; step < steps; step++) coloringService.setSelectionColor(`#00${step}0ff`);
      }, STEPS),
    { aim: 100, steps: STEPS },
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
    { aim: 3000 },
  );
});

describe('many objects', () => {
  beforeAll(() =>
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
  );
  bench(
    'group 200 cubes, and undo it',
    () =>
      editor.page.evaluate(async () => {
        const { groupingService, threejsService, undoRedoService } = Corvane.Services;
        threejsService.selectObjects(threejsService.getAllRealObjects());
        await groupingService.group();
        await undoRedoService.undo();
      }),
    { aim: 2000 },
  );

  describe('a list of 2,000', () => {
    beforeAll(() =>
      editor.page.evaluate(() => {
        const { threejsService, eventManagerService } = Corvane.Services;
        const [cube] = threejsService.getAllRealObjects();
        const names = Array.from({ length: 2000 }, (_, index) => `copy ${index}`);
        const copies = names.map((name) =>
          Object.create(cube ?? null, { uuid: { value: name }, name: { value: name } }),
        );
        threejsService.getAllRealObjects = () => copies;
        eventManagerService.resetScenePagination();
        return new Promise<void>((resolve) => setTimeout(resolve, 2000));
      }),
    );
    bench(
      'scroll it',
      () =>
        editor.page.evaluate(async (steps) => {
          const list = document.querySelector('.scene-object-list-scroll-container');
          for (let step = 0; step < steps; step++) {
            if (list) list.scrollTop += 60;
            list?.dispatchEvent(new Event('scroll'));
            await Promise.resolve();
          }
        }, STEPS),
      { aim: 8, steps: STEPS },
    );
  });
});
