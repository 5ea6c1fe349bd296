import { Matrix4 } from 'three';
import { afterEach, expect, test, vi } from 'vitest';
import { mapRegionLists } from '../../kernel/tutorial/regionLists';
import type { ParameterValues } from '../../kernel/tutorial/steps';
import { TutorialV2 } from '../../kernel/tutorial/tutorialV2';
import { fakeService } from '../../tests/fakes/editorFakes';
import { type ServiceMap, type ServiceName, Services } from '../core/services';
import './tutorialModeService';
import './tutorialVersionManagerService';

/** Does nothing, whatever it is asked for besides the given members. */
function idle<Name extends ServiceName>(name: Name, members: Partial<ServiceMap[Name]> = {}): void {
  fakeService(name, new Proxy(members, { get: (given, member) => Reflect.get(given, member) ?? (() => {}) }));
}

const objects = ['A', 'B'].map((name) => ({
  name,
  uuid: name,
  matrix: new Matrix4().makeTranslation(10, 0, 0),
  geometry: { isMesh: () => true },
}));
const scene = { faces: [1] };

idle('threejsService', {
  getAllRealObjectUUIDs: () => ['A', 'B'],
  getObjectByUUID: (uuid) => objects.find((object) => object.uuid === uuid) as never,
  getSelectedObjects: () => [objects[1]] as never,
  getSelectedObjectUUIDs: () => ['B'],
});
idle('regionSelectionService', {
  getAllSelectionIds: () => ({ parts: [], ...mapRegionLists((name) => (name === 'faces' ? scene.faces : [])) }),
});
idle('toolsAPI', {
  complexTransform: { chosen: () => false } as never,
  dynamicTransform: { isPaused: () => false } as never,
});
idle('mainService', { getTransformations: () => ({ setTutorialMode() {}, setTutorialDimensions() {} }) as never });
idle('tutorialService', { closeActiveToolsAndPanels: async () => {} });
for (const name of ['tutorialVisualizationHelperService', 'tutorialRecordService'] as const) idle(name);
for (const kind of ['vertex', 'edge', 'face', 'polygon', 'material'] as const) idle(`${kind}SelectionService`);
Services.addConstant('loftService' as never, { getSegmentIndices: () => [0, 1, 2] } as never);
vi.stubGlobal('document', { querySelectorAll: () => [] });
vi.stubGlobal(
  'MutationObserver',
  class {
    observe() {}
    disconnect() {}
  },
);

const player = Services.tutorialModeService;
const P = { x: 1, y: 2, z: 3 };
const off = (by: number) => ({ ...P, x: P.x + by });
const seams = (...ids: number[]) => ({
  A: { seamEdgeIds: ids, seamEdgeMap: Object.fromEntries(ids.map((id) => [id, true])) },
});

/** The step stands between two others, so that the objects have their keys and completing it shows. */
function begin(type: string, data: ParameterValues, description = ''): void {
  const tutorial = new TutorialV2();
  tutorial.addStep('', '', '', 'pressHotKey', { hotKeyId: 'first' });
  tutorial.addStep('', description, '', type, { toolId: 'tool', ...data });
  tutorial.addStep('', '', '', 'pressHotKey', { hotKeyId: 'last' });
  player.setFromString(tutorial.packToString());
  player.validateHotKeyPress('first');
}

const isCompleted = () => player.getActiveStep()?.currentStep === 2;

afterEach(() => player.finish(true));

type Report = () => unknown;

test.each<[type: string, data: ParameterValues, wrong: Report[], right: Report]>([
  [
    'toolActivation',
    { toolId: 'flip' },
    [() => player.validateToolActivation('split')],
    () => player.validateToolActivation('flip'),
  ],
  ['toolPause', {}, [() => player.validateToolResume('tool')], () => player.validateToolPause('tool')],
  [
    'panelClose',
    { panelTitle: 'Align' },
    [() => player.validatePanelClose('Snap')],
    () => player.validatePanelClose('Align'),
  ],
  [
    'toolParameterChange',
    { parameters: { a: 1, b: 2 } },
    [
      () => player.validateParameters({ a: 1 }),
      () => player.validateParameters({ a: 5 }),
      () => player.validateParameters({ b: 2 }),
    ],
    () => player.validateParameters({ a: '1' }),
  ],
  [
    'transformation',
    { parameters: { x: 10 } },
    [() => player.validateParameters({ x: 10.03 }, true), () => player.validateParameters({ x: 10 }, true, true)],
    () => player.validateParameters({ x: 10.01, y: 7 }, true),
  ],
  [
    'transformation',
    { toolId: 'rotate', parameters: { y: -320 } },
    [() => player.validateParameters({ y: 320 }, true)],
    () => player.validateParameters({ y: 40 }, true),
  ],
  [
    'booleanChanges',
    { selectedObjects: ['object_1'], keepSubtractedObject: true },
    [
      () => player.validateBooleanParameters(true, { A: true, B: false }),
      () => player.validateBooleanParameters(false, { B: true }),
    ],
    () => player.validateBooleanParameters(true, { B: true }),
  ],
  [
    'pressToolButton',
    { buttonId: 'applyMap', additionalData: { type: 'bump', mapId: 'oak' } },
    [() => player.validateApplyMap({ id: 'oak' }, 'texture'), () => player.validateApplyMap({ id: 'ash' }, 'bump')],
    () => player.validateApplyMap({ id: 'oak' }, 'bump'),
  ],
  [
    'mouseClick',
    { intersetedObjectType: 'object', objectKey: 'object_0', point: P },
    [() => player.validateMouseClick(P), () => player.validateParameters({})],
    () => player.validateMouseClick(off(10.04)),
  ],
  [
    'dragDetail',
    { objectKey: 'object_0', detailType: 'edge', additionalData: { mouseDown: { edgeId: 0, faceId: 4 } } },
    [() => player.validateDragDetail('face', 4), () => player.validateDetailGizmoDrag()],
    () => player.validateDragDetail('edge', 0),
  ],
  [
    'typeInMeasureValue',
    { measurementLabelId: 'one', value: 25 },
    [() => player.validateMeasurementValue('two', 25), () => player.validateMeasurementValue('one', 25.1)],
    () => player.validateMeasurementValue('one', 25.01),
  ],
  [
    'toolRegionSelection',
    { objectKey: 'object_0', edges: [7] },
    [
      () => player.validateToolRegionSelection('B', [], [], [7], [], [], []),
      () => player.validateToolRegionSelection('A', [], [], [7, 8], [], [], []),
    ],
    () => player.validateToolRegionSelection('A', [], [], [7], [], [], []),
  ],
  [
    'objectRename',
    { objectKey: 'object_0', newName: 'Lid' },
    [() => player.validateObjectRename('B', 'Lid'), () => player.validateObjectRename('A', 'Lids')],
    () => player.validateObjectRename('A', 'lid'),
  ],
  [
    'dragSegment',
    { toolId: 'loft', additionalData: { segmentId: 1, segmentIndex: 0 } },
    [() => player.validateSegmentIndices([1, 2, 0])],
    () => player.validateSegmentIndices(['1', '0', '2']),
  ],
  [
    'updateDrawingSelect',
    { type: 'deselect', vertices: [1, 2] },
    [() => player.validateUpdateDrawingSelection([2, 3])],
    () => player.validateUpdateDrawingSelection([3]),
  ],
  [
    'unwrappingSelection',
    { selection: [[], [4, 5]] },
    [
      () => player.validateUnwrappingSelection({ 0: { 4: true, 5: true } }),
      () => player.validateUnwrappingSelection({ 1: { 4: true } }),
    ],
    () => player.validateUnwrappingSelection({ 0: { 1: false }, 1: { 5: true, 4: true } }),
  ],
  [
    'seamsEdit',
    { objectKey: 'object_0', type: 'select', selection: [2, 5] },
    [() => player.validateSeamsSelection(seams(2))],
    () => player.validateSeamsSelection(seams(2, 5, 9)),
  ],
  [
    'referenceObjectChange',
    {},
    [() => player.validateObjectReference('A')],
    () => player.validateObjectReference('grid'),
  ],
])('only the right report completes a step: %s', (type, data, wrong, right) => {
  begin(type, data);
  for (const report of wrong) report();
  expect(isCompleted()).toBe(false);
  right();
  expect(isCompleted()).toBe(true);
});

test('no question is answered with yes while the step is about something else', () => {
  begin('pressHotKey', { hotKeyId: 'esc' });
  const questions = Object.entries<(...given: unknown[]) => unknown>(Object(player)).filter(([name]) =>
    /^(is|can)(?!TutorialMode)/.test(name),
  );
  expect(questions.length).toBeGreaterThan(30);
  expect(questions.filter(([, ask]) => ask('A', 'A', 0)).map(([name]) => name)).toEqual([]);
});

test('regions are expected on top of those that are picked', () => {
  begin('regionSelection', { faces: ['3', '4'] });
  expect(player.filterRegionsForSelect('face', [2, 3, 4, 5])).toEqual([3, 4]);
  expect([player.canRegionBeDeselected('face', 1), player.canRegionBeSelected('edge', 3)]).toEqual([false, false]);
  for (const faces of [
    [3, 4],
    [1, 3, 4, 5],
    [4, 3, 1],
  ]) {
    expect(isCompleted()).toBe(false);
    scene.faces = faces;
    player.refreshSelectionParameters();
  }
  expect(isCompleted()).toBe(true);
});

test('a selection step names what is left to do, as things were called when it began', () => {
  const description = 'Click on |objectsName| to select it.|part Click on |objectsName| to deselect it.';
  begin('objectSelection', { selectedObjects: ['object_0'] }, description);
  objects[0].name = 'Renamed';
  expect(player.getActiveStep()?.stepDescription).toBe('Click on A to select it. Click on B to deselect it.');
  begin('objectSelection', { selectedObjects: ['object_1'] });
  expect(isCompleted()).toBe(true);
});

test.each([
  ['an unknown type', 'constructor', {}],
  ['a step without its data', 'mouseClick', {}],
  ['an unknown key', 'objectSelection', { selectedObjects: ['__proto__'] }],
])('%s stays the active step', (_, type, data) => {
  vi.stubGlobal('reportAppWarning', () => {});
  begin(type, data);
  player.validateMouseClick(P);
  expect(player.getActiveStep()?.currentStep).toBe(1);
});

test('only a tutorial with a step and a possible grid can be played', () => {
  const step = { type: 'pressButton', stepData: {} };
  const isCorrect = (changes: object) =>
    player.isStringDataCorrect(JSON.stringify({ version: 2, stepGroups: [{ steps: [step] }], ...changes }));
  const faults = [
    { version: 3 },
    { stepGroups: [{ steps: [] }] },
    { workspaceSettings: { size: 1e9, step: 50 } },
    { workspaceSettings: {} },
  ];
  expect([isCorrect({}), ...faults.map(isCorrect), player.isStringDataCorrect('<html>')]).toEqual([
    true,
    false,
    false,
    false,
    false,
    false,
  ]);
});
