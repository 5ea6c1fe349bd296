import type { Page } from 'playwright-core';
import { afterAll, beforeAll, describe } from 'vitest';
import { type OpenEditor, openEditor, signInAsKnown } from '../openEditor';
import { bench, figure, findMedian } from './figures';

/** 200 MB in the undo log, and among them ten small records from one scene: what is measured is the search. */
async function fillUndoLog(): Promise<void> {
  const storage = new globalThis.IndexedDbStorage();
  for (let record = 0; record < 100; record++) {
    const isWanted = record % 10 === 0;
    const refId = isWanted ? 'wanted' : 'other';
    const item = { type: 'undoRedoLog', id: record, refName: 'sceneId', refId } as const;
    const data = new Float32Array(isWanted ? 1000 : 555_000).fill(record);
    await new Promise<void>((resolve, reject) => storage.saveIntoStorageWithRefId({ ...item, data }, resolve, reject));
  }
}

/** Runs in the page: tells at once when the editor is open, before its first frame is drawn. */
function announceLoading(): void {
  const observer = new MutationObserver(() => {
    if (!document.body?.classList.contains('app-loaded')) return;
    observer.disconnect();
    Reflect.get(globalThis, 'announceLoaded')();
  });
  observer.observe(document, { subtree: true, childList: true, attributeFilter: ['class'] });
}

describe('the editor page', () => {
  let editor: OpenEditor;
  let page: Page;
  let announce = () => {};
  beforeAll(async () => {
    editor = await openEditor();
    page = editor.page;
    await page.exposeFunction('announceLoaded', () => announce());
    await page.addInitScript(announceLoading);
    await page.evaluate(fillUndoLog);
  });
  afterAll(() => editor.close());

  const open = async () => {
    const loaded = new Promise<void>((resolve) => {
      announce = resolve;
    });
    await page.reload({ waitUntil: 'commit' });
    await loaded;
  };
  bench(
    'find ten undo records among 200 MB',
    () =>
      page.evaluate(
        () =>
          new Promise<void>((resolve, reject) => {
            const reference = { type: 'undoRedoLog', refName: 'sceneId', refId: 'wanted' } as const;
            new globalThis.IndexedDbStorage().getObjectListByRefId(reference, () => resolve(), reject);
          }),
      ),
    { aim: 50 },
  );
  // Last, since the page is busy for a while afterwards.
  bench('from navigation to the open editor', open, { aim: 2000 });

  /** In a browser that has never seen the editor; signing in is not counted. */
  const openFirst = async () => {
    const userAgent = await page.evaluate(() => navigator.userAgent);
    const context = await editor.context.browser()?.newContext({ userAgent, reducedMotion: 'reduce' });
    if (!context) throw new Error('The browser is gone.');
    try {
      await signInAsKnown(context.request, editor.address);
      const first = await context.newPage();
      const loaded = new Promise<void>((resolve) => void first.exposeFunction('announceLoaded', resolve));
      await first.addInitScript(announceLoading);
      const start = performance.now();
      await first.goto(`${editor.address}app/`, { waitUntil: 'commit' });
      await loaded;
      return performance.now() - start;
    } finally {
      await context.close();
    }
  };
  figure(
    'first start with an empty profile',
    async () => findMedian([await openFirst(), await openFirst(), await openFirst()]),
    3000,
  );
});
