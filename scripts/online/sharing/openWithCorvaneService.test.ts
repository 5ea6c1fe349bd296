import { expect, test, vi } from 'vitest';
import { fakeEditor, fakeService, user } from '../../../tests/fakes/editorFakes';
import { Services } from '../../core/services';
import './openWithCorvaneService';

test('a file that does not arrive holds up the page for a while only, then the user is told', async () => {
  vi.useFakeTimers();
  fakeEditor();
  fakeService('sceneService', { getSceneSignal: () => new AbortController().signal });
  vi.stubGlobal('desktopBridge', {});
  vi.stubGlobal('fetch', async () => new Response(null, { status: 404 }));
  const { openWithCorvaneService } = Services;
  void openWithCorvaneService.import('x1');
  await vi.advanceTimersByTimeAsync(29_000);
  expect([openWithCorvaneService.doFilesWait(), user.notices]).toEqual([true, []]);
  await vi.advanceTimersByTimeAsync(60_000);
  expect([openWithCorvaneService.doFilesWait(), user.notices]).toEqual([false, ['sharing/fileIsLate']]);
});
