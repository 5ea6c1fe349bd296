import { afterAll, beforeAll, describe } from 'vitest';
import { pressToolbarEntry, startAfresh } from '../modellingHands';
import { type OpenEditor, openEditor } from '../openEditor';
import { bench } from './figures';

const STEPS = 20;

let editor: OpenEditor;
let shown = 0;
beforeAll(async () => {
  editor = await openEditor();
});
afterAll(() => editor.close());

async function openSheetOf(triangles: number): Promise<void> {
  if (shown === triangles) return;
  shown = triangles;
  await startAfresh(editor.page);
  await editor.page.evaluate(
    async (segments) => {
      const { threejsService, sceneCellBrowserService } = Corvane.Services;
      const settings = { horizontalSegments: segments, verticalSegments: Math.round(segments / 2) };
      const ball = await sceneCellBrowserService.getPrimitives().sphere?.mesh(settings);
      if (!ball) throw new Error('There is no sphere.');
      await threejsService.addToScene(ball, { skipUndo: true });
      threejsService.selectObjects([ball]);
    },
    Math.round(Math.sqrt(triangles)),
  );
  await pressToolbarEntry(editor.page, 'render', 'projections');
  await editor.page.waitForSelector('.sheet-panel');
}

const addView = () =>
  editor.page.evaluate(() => {
    const canvas = Corvane.Services.projectionsService.getCanvas();
    canvas?.addBaseView('front');
    return canvas?.whenRendered();
  });

async function fillSheet(): Promise<void> {
  await openSheetOf(100_000);
  await editor.page.evaluate(() => {
    const canvas = Corvane.Services.projectionsService.getCanvas();
    while (canvas && canvas.viewLayer.children.length < 6) canvas.addBaseView('top');
    while (canvas && canvas.dimLayer.children.length < 30) canvas.addDimView();
    return canvas?.whenRendered();
  });
}

const dragDimension = () =>
  editor.page.evaluate((steps) => {
    const canvas = Corvane.Services.projectionsService.getCanvas();
    for (let step = 0; step < steps; step++) {
      canvas?.selected?.move({ x: 1, y: 1 }).fire('dragmove');
      canvas?.stage.draw();
    }
  }, STEPS);

async function exportSheet(): Promise<void> {
  const download = editor.page.waitForEvent('download');
  await editor.page.locator('.sheet-panel [name="export"]').dispatchEvent('click');
  await download;
}

describe('a drawing sheet', () => {
  bench('a view of a million triangles', addView, { aim: 6000, prepare: () => openSheetOf(1_000_000) });
  bench('a view of 100,000 triangles', addView, { aim: 2500, prepare: () => openSheetOf(100_000) });
  bench('a drag step among 6 views and 30 dimensions', dragDimension, { aim: 16, steps: STEPS, prepare: fillSheet });
  bench('export it', exportSheet, { aim: 1500 });
});
