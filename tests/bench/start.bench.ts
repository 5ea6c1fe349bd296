import { afterAll, bench, describe } from 'vitest';
import { openEditor } from '../openEditor';

const FEW = { iterations: 5, time: 0, warmupIterations: 1, warmupTime: 0 };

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

describe('the editor page', async () => {
  const { page, close } = await openEditor();
  let announce = () => {};
  await page.exposeFunction('announceLoaded', () => announce());
  await page.addInitScript(announceLoading);
  await page.evaluate(fillUndoLog);
  afterAll(close);

  bench(
    'from navigation to the open editor',
    async () => {
      const loaded = new Promise<void>((resolve) => {
        announce = resolve;
      });
      await page.reload({ waitUntil: 'commit' });
      await loaded;
    },
    FEW,
  );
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
    FEW,
  );
});
