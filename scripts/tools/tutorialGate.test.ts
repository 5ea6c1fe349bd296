import { expect, test, vi } from 'vitest';
import { fakeEditor, fakeService, user } from '../../tests/fakes/editorFakes';
import { performGated } from './tutorialGate';

fakeEditor();

test.each([
  ['no tutorial', false, false, false, ['performed']],
  ['a step that expects it', true, true, false, ['performed', 'told']],
  ['a step that expects something else', true, false, false, ['given back']],
  ['a recording', false, false, true, ['selection written down', 'performed', 'written down']],
])('an action runs as tutorials allow: %s', async (_, isPlaying, isExpected, isRecording, expected) => {
  const calls: string[] = [];
  const log = (call: string) => () => void calls.push(call);
  user.reset();
  fakeService('tutorialModeService', { isTutorialMode: () => isPlaying });
  fakeService('tutorialRecordService', {
    getTutorialRecordingStatus: () => isRecording,
    registerSelectionChangeIfNeeded: log('selection written down') as never,
    refreshCurrentSelectionMap: vi.fn(),
  });
  await performGated({
    isExpected: () => isExpected,
    warning: 'notNow',
    giveBack: log('given back'),
    perform: log('performed'),
    report: log('told'),
    record: log('written down'),
  });
  expect(calls).toEqual(expected);
  expect(user.notices).toEqual(isPlaying && !isExpected ? ['notNow'] : []);
});
