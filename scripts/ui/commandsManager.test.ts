import { expect, test, vi } from 'vitest';
import '../core/expressions/Expressions';
import { type ServiceName, Services } from '../core/services';
import './code/codeService';
import './commandsManager';

const warning = vi.fn();
const handler = vi.fn();
const context = { count: 0 };
const services = {
  uiContext: context,
  probe: { handler },
  notificationsManager: { warning },
  localizationService: { createTextFactory: (text: string) => () => text },
  hintsManager: { makeHintInfo: (text: string, severity: string) => ({ text, severity, visible: true }) },
};
for (const [name, service] of Object.entries(services)) Services.addConstant(name as ServiceName, service as never);

const { commandsManager: commands } = Services;

test('a blocked command says why instead of running', () => {
  const command = commands.registerCommand({
    id: 'cut',
    text: 'Cut objects',
    name: 'ignored',
    handler: 'probe/handler',
    isEnabled: 'count > 0',
    defaults: { depth: 1, side: 'left' },
    blockReasons: [
      { when: 'count < 0', text: 'Impossible' },
      { when: 'always', text: 'Select an object first' },
    ],
  });
  expect(command.tryUse('menu')).toBe(false);
  expect(warning).toHaveBeenCalledExactlyOnceWith('Select an object first');
  expect(handler).not.toHaveBeenCalled();
  context.count = 1;
  expect(commands.getCommandUIAdapter('cut', 'hotkey').tryInvoke({ depth: 3 })).toBe(true);
  expect(handler).toHaveBeenCalledExactlyOnceWith({ depth: 3, side: 'left', $approach: 'hotkey' });
});

test.each([
  [{ id: 'noHandler' }, 'Broken UI command configuration was supplied: {"id":"noHandler"}'],
  [{ id: 'cut', handler: 'always' }, 'Command already registered cut'],
])('refuses %j', (definition, message) => {
  expect(() => commands.registerCommand(definition as never)).toThrow(message);
});

test('finds commands by words of their names, the best first', () => {
  for (const text of ['Move object', 'Copy', 'Object colour']) {
    commands.registerCommand({ id: text, text, handler: 'always' });
  }
  expect(commands.findCommands('object-MOVE', 3).map(({ id }) => id)).toEqual(['Move object', 'cut', 'Object colour']);
  expect(commands.findCommands(' -/ ')).toEqual([]);
});
