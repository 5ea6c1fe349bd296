/*
 * Checks both versions of tutorials through their public methods: reading and writing files,
 * upgrading old steps, undo snapshots and clones. Content of version 1 is made by hand as a plain
 * object and goes through JSON text, as a saved file would; version 2 is recorded step by step.
 */
import { expect, test } from 'vitest';
import { readTutorial } from './readTutorial';
import type { ParameterValues } from './steps';
import type { Tutorial } from './tutorial';
import { TutorialV1 } from './tutorialV1';
import { TutorialV2 } from './tutorialV2';

/**
 * The default data is a new object at each call, so two steps never share theirs by accident.
 */
const add = (tutorial: Tutorial, title: string, stepData: ParameterValues = {}) =>
  tutorial.addStep(title, '', '', 'pressButton', stepData);

/**
 * Each step gets the same texts under its own key, so a test can tell kept texts from replaced
 * ones. JSON drops an undefined type, which gives a step without one.
 */
function makeVersionOne(...steps: [type: string | undefined, stepData: object][]) {
  const keys = steps.map((_, index) => `step_${index}`);
  const texts = { stepTitle: 'Activate Stitch & Scoop', stepDescription: 'Old', detailsDescription: 'Why' };
  return {
    translations: { english: { title: 'Old lesson', ...Object.fromEntries(keys.map((key) => [key, texts])) } },
    steps: Object.fromEntries(steps.map(([type, stepData], index) => [keys[index], { type, stepData }])),
  };
}

/**
 * The empty lists stand in if no tutorial is read, so that the comparison fails rather than the
 * access.
 */
function upgrade(...steps: Parameters<typeof makeVersionOne>) {
  const tutorial = readTutorial(JSON.stringify(makeVersionOne(...steps)));
  tutorial?.updateOlderVersions();
  return { steps: tutorial?.getAllSteps() ?? [], rows: tutorial?.getStepsForUI() ?? [] };
}

test('steps keep their groups through a file, and are walked in both directions', () => {
  const recorded = new TutorialV2();
  for (const size of [2, 0, 1, 3]) {
    recorded.addGroup(`Of ${size}`, '');
    for (let step = 0; step < size; step++) add(recorded, 'Step');
  }
  // Together with the group of 0 steps, this gives an empty group in the middle and one at the
  // end.
  recorded.addGroup('Left empty', '');
  const tutorial = readTutorial(recorded.packToString()) as Tutorial;
  const places = tutorial.getStepsForUI().map(({ key, groupId, stepId }) => [key, groupId, stepId]);
  // Each text is group and step: the five recorded groups come back as three, renumbered without
  // gaps, so the group of one step is now 1 and that of three is 2.
  expect(places.map(([, ...indices]) => indices.join(''))).toEqual(['00', '01', '10', '20', '21', '22']);
  for (const place of places) {
    expect(tutorial.getActivePlace()).toEqual(place);
    tutorial.nextStep();
  }
  // Going back from the first step of a group leads to the last step of the one before.
  expect(tutorial.getPrevStepIndices(1, 0)).toEqual({ groupId: 0, stepId: 1 });
  // A place outside the tutorial answers undefined instead of throwing.
  expect(tutorial.getStep('step_9', 9, 0)).toBeUndefined();
});

test('the version decides how a text is read, and a damaged one is refused', () => {
  const read = (content: object) => readTutorial(JSON.stringify(content));
  // A missing version and 0 both count as 1.
  for (const version of [undefined, 0, 1]) expect(read({ ...makeVersionOne(), version })).toBeInstanceOf(TutorialV1);
  // Without stored settings the default grid is used.
  expect(read({ version: 2, stepGroups: [] })?.getWorkspaceSettings()).toEqual({ size: 700, step: 50 });
  expect(read({ version: 3 })).toBeNull();
  // The data of the step is a number where a record is needed.
  expect(() => read({ version: 2, stepGroups: [{ steps: [{ type: 'pressButton', stepData: 4 }] }] })).toThrow(
    'damaged',
  );
});

test('retired tools of version 1 become the steps of their successors', () => {
  // Three old steps become six: three for merge, one for move, which stays, and two for
  // removeDuplicates.
  const { steps, rows } = upgrade(
    ['toolActivation', { toolId: 'merge' }],
    ['transformation', { toolId: 'move', parameters: { x: 5 } }],
    ['toolActivation', { toolId: 'removeDuplicates' }],
  );
  expect(steps.map(({ type, stepData }) => `${type} ${stepData.toolId}`)).toEqual([
    'toolActivation combineObjects',
    'toolParameterChange combineObjects',
    'toolFinalization combineObjects',
    'transformation move',
    'toolActivation geomClean',
    'toolFinalization geomClean',
  ]);
  // Merge drops the details, move keeps them, and Geom Clean shows them at its activation only.
  expect(rows.map((row) => row.detailsDescription)).toEqual(['', '', '', 'Why', 'Why', '']);
});

test('old values and names of version 1 are renewed', () => {
  // The parameter `name` holds "Top" as well, to show that only the direction is translated.
  const { steps, rows } = upgrade(
    ['transformation', { toolId: 'rotate', parameters: { x: 90, y: 45 } }],
    ['toolParameterChange', { toolId: 'followPath', parameters: { direction: 'Top', name: 'Top' } }],
    ['toolParameterChange', { toolId: 'align', parameters: { swapOrigin: true, translate: true } }],
    [undefined, { selectedObjects: [] }],
    ['toolActivation', { toolId: 'boolean' }],
  );
  expect(steps.slice(0, 3).map(({ stepData }) => stepData.parameters)).toEqual([
    { x: -90, y: -45 },
    { direction: 'Bottom / Top', name: 'Top' },
    { swapOrigin: 'end', translate: true },
  ]);
  expect([rows[0].stepDescription, steps[3].type, rows[4].stepTitle]).toEqual([
    'Set x to -90, y to -45',
    'booleanChanges',
    'Activate Boolean',
  ]);
});

test.each([TutorialV1, TutorialV2])('a snapshot keeps edited texts, but only of the very same step: %o', (Version) => {
  const tutorial: Tutorial = new Version();
  // Long enough to stand for an embedded picture, which must not be copied into each snapshot.
  const file = 'x'.repeat(100_000);
  add(tutorial, 'First', { additionalData: { imageSrc: file } });
  tutorial.addObjectToMap('one');
  const early = tutorial.packForUndoRedo();
  add(tutorial, 'Second');
  tutorial.addObjectToMap('two');
  const late = tutorial.packForUndoRedo();
  // Edited after both snapshots were taken, so neither holds these texts.
  tutorial.setStepTitle('step_0', 0, 0, 'Edited');
  tutorial.setStepDetailsDescription('step_0', 0, 0, 'Details');

  tutorial.setFromUndoRedo(early);
  // Going back also forgets the second object, not just the second step.
  expect([tutorial.getStepAmount(), tutorial.getObjectKey('two')]).toEqual([1, undefined]);
  // This step has the same type and equal data as "Second" but is another step, so its title must
  // not be carried over when the late snapshot returns.
  add(tutorial, 'Another in its place');
  tutorial.setFromUndoRedo(late);
  expect(tutorial.getStepsForUI()).toMatchObject([
    { stepTitle: 'Edited', detailsDescription: 'Details' },
    { stepTitle: 'Second' },
  ]);
  // The late snapshot brings back its own keys: "one" was object_0, so "two" is object_1.
  expect(tutorial.getObjectUUID('object_1')).toBe('two');
  // The snapshot holds only a number for the step data, while the text for a file holds the
  // picture itself.
  expect([late.dataString.includes(file), tutorial.packToString().includes(file)]).toEqual([false, true]);
});

test('a clone shares nothing, and lists each tool once under its last name', () => {
  const tutorial = new TutorialV2();
  // Tool "a" comes twice under different names, and "boolean" is there because it is left out of
  // the list of tools.
  for (const [toolId, toolName] of [
    ['a', 'A1'],
    ['boolean', '-'],
    ['b', 'B'],
    ['a', 'A2'],
  ]) {
    add(tutorial, '', { toolId, toolName });
  }
  const clone = tutorial.clone();
  // Changes the data of tool "b" in the source after cloning; a shared object would show the new
  // name in the clone.
  Object.assign(tutorial.getAllSteps()[2].stepData, { toolName: 'Changed' });
  expect(clone.getUniqueTools()).toEqual({ a: 'A2', b: 'B' });
});
