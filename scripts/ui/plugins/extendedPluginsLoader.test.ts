import { beforeEach, expect, test, vi } from 'vitest';
import { type ServiceName, Services } from '../../core/services';
import './extendedPluginsLoader';

let files: Record<string, unknown> = {};
const registered: string[] = [];
const registerCommand = vi.fn(({ id }: { id: string }) => {
  if (registered.includes(id)) throw new Error(`Command already registered ${id}`);
  if (id === 'broken') throw new Error('broken command');
  registered.push(id);
});
const getJSON = vi.fn(async (url: string) => {
  if (!(url in files)) throw new Error('404');
  return files[url];
});

const services = {
  siteLoader: { resolveDeploymentUrl: (path: string) => path.replace('~currentDeployment/plugins/', '') },
  HttpService: { getJSON },
  uiContext: { registerPluginVariable: vi.fn() },
  commandsManager: { registerCommand },
  eventManagerService: { GUI: { HotkeysConfurationUpdated: { broadcast: vi.fn() } } },
};
for (const [name, service] of Object.entries(services)) {
  Services.addConstant(name as ServiceName, service as never);
}

beforeEach(() => {
  vi.stubGlobal('reportAppError', vi.fn());
  registered.length = 0;
  getJSON.mockClear();
});

const describePlugin = (id: string, rest: object = {}) => ({ [`${id}/plugin.json`]: { metadata: { id }, ...rest } });
const { extendedPluginsLoader: loader } = Services;

test('dependencies install first and once, even when two plugins share one', async () => {
  files = {
    ...describePlugin('top', { dependencies: ['left', 'right'], commands: [{ id: 'top' }] }),
    ...describePlugin('left', { dependencies: ['shared'], commands: { group: [{ id: 'left' }] } }),
    ...describePlugin('right', { dependencies: ['shared'], commands: { id: 'right' } }),
    ...describePlugin('shared', { commands: 'commands.json' }),
    'shared/commands.json': [{ id: 'shared' }],
  };
  await loader.ensurePluginInstalled('top');
  expect(registered[0]).toBe('shared');
  expect(registered.at(-1)).toBe('top');
  expect(registered).toHaveLength(4);
});

test('plugins that need each other are refused', async () => {
  files = { ...describePlugin('hen', { dependencies: ['egg'] }), ...describePlugin('egg', { dependencies: ['hen'] }) };
  await expect(loader.ensurePluginLoaded('hen')).rejects.toThrow('Recursive dependency detected: hen for plugin egg');
  await expect(loader.ensurePluginLoaded('hen')).rejects.toThrow('Plugin is not available');
});

test('a second attempt goes on after what is installed', async () => {
  files = describePlugin('halfway', { commands: [{ id: 'first' }, { id: 'broken' }, { id: 'last' }] });
  await expect(loader.ensurePluginInstalled('halfway')).rejects.toThrow('broken command');
  registerCommand.mockImplementationOnce(({ id }) => void registered.push(id));
  await loader.ensurePluginInstalled('halfway');
  expect(registered).toEqual(['first', 'broken', 'last']);
});

test('a damaged plugin names its file', async () => {
  files = describePlugin('damaged', { menus: 'menus.json' });
  await expect(loader.ensurePluginLoaded('damaged')).rejects.toThrow('menus.json of the plugin "damaged"');
  files = { ...describePlugin('cut', { commands: 'commands.json' }), 'cut/commands.json': '[{ "id": ' };
  await expect(loader.ensurePluginLoaded('cut')).rejects.toThrow('commands.json of the plugin "cut"');
  files = { 'folder/plugin.json': { metadata: { id: 'other' } } };
  await expect(loader.ensurePluginLoaded('folder')).rejects.toThrow('plugin id mismatch');
});
