import { expect, test, vi } from 'vitest';
import { fakeEditor, fakeService, selected } from '../../../tests/fakes/editorFakes';
import type { Tool } from '../../tools/tool';
import { CHAMFER_DEFAULTS } from './bevelSettings';
import type { Connecting } from './connecting';
import { recordBevel } from './recording';

fakeEditor();

function record(values: object, connecting?: Partial<Connecting>, id = 'chamfer') {
  const steps: unknown[] = [];
  fakeService('tutorialRecordService', {
    getTutorialRecordingStatus: () => true,
    recordToolActivation: () => void steps.push('activate'),
    recordToolFinalization: () => void steps.push('finalize'),
    recordPressToolButton: (buttonId) => void steps.push(buttonId),
    recordBevelRemoveFaceSelection: (...[, , , , faces, , usesButton]) => void steps.push([faces, usesButton]),
    recordToolParameterChange(_id, _name, _category, now, before) {
      const changed = Object.keys(now).filter((name) => now[name] !== before[name]);
      if (changed.length > 0) steps.push(changed);
    },
  });
  const tool = {
    id,
    typeId: 'toolkit',
    getName: () => 'Chamfer',
    getToolbarName: vi.fn(),
    tryGetHotKeyName: vi.fn(),
  };
  recordBevel(tool as unknown as Tool, { ...CHAMFER_DEFAULTS, ...values }, CHAMFER_DEFAULTS, connecting as Connecting);
  return steps;
}

test.each<[string, string, object, string[]]>([
  ['the weight that a fillet was given', 'fillet', { level: 3, profileWeight: 0.7 }, ['level', 'profileWeight']],
  ['nothing that a chamfer has left from a connection', 'chamfer', { size: 4, level: 5, profileOffset: 0.8 }, ['size']],
])('a recording names %s', (_, id, values, named) => {
  expect(record(values, undefined, id)).toEqual(['activate', named, 'finalize']);
});

test('a recording names what the mode has used, and the way that faces were taken away', () => {
  expect(record({ size: 4, profileWeight: 0.7 })).toEqual(['activate', ['size'], 'finalize']);
  selected.push({ uuid: 'a', name: 'Cubes', geometry: {} });
  const removal = {
    answer: 'delete',
    marks: { 1: true },
    usedDeleteSelected: true,
    listPickedFaces: () => [1],
  } as const;
  expect(record({ mode: 'connect', size: 4 }, removal)).toEqual([
    'activate',
    ['mode'],
    'bevelDelete',
    [{ 1: true }, true],
    'bevelConfirmDeletion',
    'finalize',
  ]);
});
