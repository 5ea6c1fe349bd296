import { expect, test, vi } from 'vitest';
import { delay } from '../../core/delay';
import { changeScene } from '../../core/turns';
import { KeyboardModes } from './keyboardModes';

vi.stubGlobal('document', { activeElement: null });

test.each([
  ['running work asks keeps', true, ['a']],
  ['comes by itself drops', false, []],
])('a question that %s the keys pressed before it, and takes its own', async (_, isPartOfWork, held) => {
  const modes = new KeyboardModes({ isDown: () => true, cancel() {} });
  const press = (key: string) => modes.hold({ type: 'keydown', key } as KeyboardEvent, key);
  const ask = async () => {
    modes.enterModal({}, true);
    press('a');
    modes.enterModal({}, false);
    press('b');
  };
  await (isPartOfWork ? changeScene(ask) : ask());
  expect(modes.leaveModal().map(({ key }) => key)).toEqual(held);
  await delay(0);
});
