import { expect, test } from 'vitest';
import { makePanelTitle } from './sidebarPanel';
import { foldActions, type SidebarAction } from './toolSidebar';

test.each<[SidebarAction[], object]>([
  [['show', 'collapse', 'hide'], { show: false, expand: false }],
  [['hide', 'expand'], { show: true, expand: true }],
  [['expand', 'hide'], { show: false, expand: true }],
])('%j in a row make one effect', (actions, expected) => {
  expect(foldActions(actions)).toEqual(expected);
});

test.each([
  ['cameraSettings', undefined, 'Camera Settings'],
  ['myMiniFactory', undefined, 'MyMiniFactory'],
  ['tools', 'Tools', 'Shape Generator'],
])('the panel %s is called %s %s', (id, title, expected) => {
  expect(makePanelTitle(id, title)).toBe(expected);
});
