import { expect, test, vi } from 'vitest';
import { fakeEditor, fakeService, user } from '../../../tests/fakes/editorFakes';
import { Services } from '../../core/services';
import './openWithCorvaneService';

test('a file whose link is followed twice is fetched once; when it does not arrive, the user is told and may go on', async () => {
  vi.useFakeTimers();
  fakeEditor();
  fakeService('sceneService', { getSceneSignal: () => new AbortController().signal });
  vi.stubGlobal('desktopBridge', {});
  const fetched = vi.fn(async () => new Response(null, { status: 404 }));
  vi.stubGlobal('fetch', fetched);
  const { openWithCorvaneService } = Services;
  for (const id of ['x1', 'x1']) void openWithCorvaneService.import(id);
  // The file and its name.
  expect(fetched).toHaveBeenCalledTimes(2);
  await vi.advanceTimersByTimeAsync(29_000);
  expect([openWithCorvaneService.doFilesWait(), user.notices]).toEqual([true, []]);
  await vi.advanceTimersByTimeAsync(60_000);
  expect([openWithCorvaneService.doFilesWait(), user.notices]).toEqual([false, ['sharing/fileIsLate']]);
});
