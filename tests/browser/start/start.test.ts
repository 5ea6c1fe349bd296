import { expect, test } from 'vitest';
import { openEditor } from '../../openEditor';

test('the editor starts, with one registry for all bundles', async () => {
  const editor = await openEditor();
  const state = await editor.page.evaluate(() => ({
    classes: [...document.body.classList],
    startupInProgress: globalThis.__startupInProgress,
    sameRoot: globalThis.Corvane === globalThis.App,
    scripts: performance
      .getEntriesByType('resource')
      .flatMap(({ name }) => name.match(/[\w~-]+\.js(?=\.gzip|$)/) ?? []),
  }));
  expect(state.classes).toEqual(expect.arrayContaining(['app-loaded', 'web-gl-enabled']));
  expect(state.classes).not.toContain('app-ui-hidden');
  expect(state.startupInProgress).toBe(false);
  expect(state.sameRoot).toBe(true);
  expect(new Set(state.scripts).size).toBe(state.scripts.length);
  const bundles = ['startup.js', 'packages.js', 'components.js', 'libs.js', 'threekv.js', 'scripts.js'];
  expect(state.scripts.filter((name) => bundles.includes(name))).toEqual(bundles);
  await editor.close();
});

test('every service can be made', async () => {
  const editor = await openEditor();
  const failures = await editor.page.evaluate(() => {
    const { Services } = globalThis.Corvane;
    return [...Services._getIntrospectionGraph().keys()].flatMap((name) => {
      if (!Services.exists(name)) return [`${name} is needed, but nobody registers it`];
      try {
        Services.getService(name);
        return [];
      } catch (error) {
        return [`${name}: ${error}`];
      }
    });
  });
  expect(failures).toEqual([]);
  await editor.close();
});
