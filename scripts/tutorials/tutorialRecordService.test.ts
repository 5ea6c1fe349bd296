/*
 * Checks which steps and instruction texts the recorder writes for given actions. Fake services
 * stand in for the editor and read one mutable scene object, which a test changes before it calls
 * the recorder. The steps then land in the tutorial held by the shared recording state, from which
 * two helpers list data and texts. That state outlives a single test, so it is rebuilt before each
 * one.
 */
import { Matrix4 } from 'three';
import { beforeEach, expect, test } from 'vitest';
import { mapRegionLists } from '../../kernel/tutorial/regionLists';
import { TutorialV2 } from '../../kernel/tutorial/tutorialV2';
import { fakeService } from '../../tests/fakes/editorFakes';
import { Services } from '../core/services';
import type { RegionPickingModeName } from '../tools/regionPickingModes';
import { recording } from './record/recording';
import { labelFromName } from './record/stepTexts';
import './tutorialRecordService';

/**
 * The fakes read this object at call time, so assigning to its fields is enough to simulate a
 * click or a change of picking mode.
 */
const scene = { selected: ['a'], faces: [] as number[], mode: 'findObject' as RegionPickingModeName };

// Answers with the key itself, so the expected texts below need no translations.
fakeService('localizationService', { tryResolveTemplateString: (key) => String(key) });
// The leading blank is why the expected Boolean activation text has two blanks before (K).
fakeService('hotKeysService', { getHotkeyTextById: () => ' (K)' });
fakeService('measurementLabelsService', { getLabel1Controls: () => ({ getLabelId: () => 'label1' }) as never });
fakeService('toolsAPI', {
  Drawing: { isActive: () => false } as never,
  Transformation: { resolveTool: (id: string) => ({ id, typeId: 'transformation', getName: () => 'Align' }) } as never,
});
// The order of these uuids sets the tutorial keys: a becomes object_0 and b becomes object_1.
fakeService('threejsService', {
  getSelectedObjectUUIDs: () => scene.selected,
  getAllRealObjectUUIDs: () => ['a', 'b'],
});
// Faces are copied on each call, so a snapshot kept by the recorder does not share its array with
// the scene. The mode name is cut after "find", which turns findFace into "Face Selection".
fakeService('regionSelectionService', {
  getAllSelectionIds: () => ({ parts: [], ...mapRegionLists((name) => (name === 'faces' ? [...scene.faces] : [])) }),
  getActivePickingModeName: () => scene.mode,
  getActivePickingMode: () => ({ getSelectionModeName: () => `${scene.mode.slice(4)} Selection` }) as never,
  isPickingModePaused: () => false,
});

const recorder = Services.tutorialRecordService;
/**
 * The leading arguments that many record methods share, spread into the calls. The name Tool and
 * the shortcut (T) come back in the expected texts.
 */
const TOOL = ['tool', 'toolkit', 'Tool', 'Tools', '(T)', 'editObject'] as const;
const P = { x: 1, y: 2, z: 3 };

const listInstructions = () => recording.tutorial?.getStepsForUI().map((row) => row.stepDescription) ?? [];
const listData = () => recording.tutorial?.getAllSteps().map((step) => step.stepData) ?? [];

// The scene and the new tutorial are put in place before the two refreshes, so the recorder starts
// from object a selected, no faces picked and an empty list of steps.
beforeEach(() => {
  Object.assign(scene, { selected: ['a'], faces: [], mode: 'findObject' });
  Object.assign(recording, { isOn: true, tutorial: new TutorialV2(), lastPickingMode: 'findObject' });
  recorder.refreshObjectsMap();
  recorder.refreshCurrentSelectionMap();
});

// Words are split at capitals and underscores, and a bare number is dropped: segment_0_smoothOut
// loses its 0.
test('labels are made of names', () => {
  expect(['bevelOffset', 'segment_0_smoothOut', 'hsb_h', 'x'].map(labelFromName)).toEqual([
    'Bevel Offset',
    'Segment Smooth Out',
    'Hsb H',
    'X',
  ]);
});

test('only values that really differ become a step', () => {
  // New values come before the old ones: a is 1 in both, b went from 3 to 2, so just b yields a
  // step.
  recorder.recordToolParameterChange('tool', 'Tool', 'editObject', { a: 1, b: 2 }, { a: 1, b: 3 });
  // Values are compared loosely: 1 equals '1' and true equals 1, so no step arises.
  recorder.recordToolParameterChange('tool', 'Tool', 'editObject', { a: 1, b: true }, { a: '1', b: 1 });
  // A value with no former one counts as changed, and the panel name Font ends up in the hint.
  recorder.recordToolParameterChange('textGenerator', 'Text', 'editObject', { text: 'Hi' }, {}, {}, false, 'Font');
  expect(listInstructions()).toEqual([
    'Set B to 2.',
    'Set Text to Hi (this parameters can be found in Font). (All text are case sensitive).',
  ]);
});

test('what was selected becomes steps once, when somebody needs it', () => {
  // Registering twice in a row proves that a change is used up by the first call; a second step
  // would lengthen the list checked below.
  const select = (changes: Partial<typeof scene>) => {
    Object.assign(scene, changes);
    recorder.pickingModeChanged();
    recorder.registerSelectionChangeIfNeeded();
    recorder.registerSelectionChangeIfNeeded();
  };
  // Emptying the object selection adds no step of its own; the expected list begins with the next
  // change.
  select({ selected: [] });
  select({ selected: ['b', 'a'] });
  // Two changes at once give two steps, the object selection before the picking mode.
  select({ selected: ['b'], mode: 'findFace' });
  // The ids are stored as strings in numeric order, so 12, 3 becomes '3', '12'.
  select({ faces: [12, 3] });
  select({ faces: [12] });
  // Going from 12 to 7 takes two steps: one that deselects 12 and one that selects 7.
  select({ faces: [7] });
  // Leaving face mode with the picks gone records only the mode, not a deselection of face 7.
  select({ faces: [], mode: 'findObject' });
  expect(listData()).toMatchObject([
    { selectedObjects: ['object_1', 'object_0'] },
    { selectedObjects: ['object_1'] },
    { pickingModeName: 'findFace' },
    { faces: ['3', '12'], edges: [] },
    { faces: ['3'] },
    { faces: ['12'] },
    { faces: ['7'] },
    { pickingModeName: 'findObject' },
  ]);
  // These two steps both deselect. Face 3 goes while 12 stays picked, which gives the marquee
  // text; then 12 goes as the last one, which gives the text about the grid.
  expect(listInstructions().slice(4, 6)).toEqual([expect.stringMatching('marquee'), expect.stringMatching('on grid')]);
});

test("a click on an object is kept in that object's own space", () => {
  const matrix = new Matrix4().makeTranslation(10, 0, 0);
  // The object is moved by 10 along x, so the world point x = 12 is stored as 12 - 10 = 2.
  recorder.recordMouseClick('t', 'y', 'T', 'editObject', 'object', 'b', { x: 12, y: 1, z: 0 }, matrix, null, 'draw');
  expect(listData()).toMatchObject([{ objectKey: 'object_1', point: { x: 2, y: 1, z: 0 } }]);
});

/**
 * Only segment 1 has _interpolate_edges set, which gives the single "Sharp corners" step. The
 * order 2, 0, 1 passed with the segments is reached from 0, 1, 2 by one move, so one move step is
 * expected.
 */
const segments = [0, 1, 2].map((_ID) => ({ _ID, _interpolate_edges: _ID === 1, _rotation: 0 }));
/**
 * An id of -1 means not used, whereas 0 is a real id, so this rail comes from an arc. Being marked
 * as removed, it yields the steps for adding it and then the one for taking it away.
 */
const rail = {
  railID: 4,
  removed: true,
  needToRecord: true,
  profileUUID: 'b',
  type: 'arc',
  edgeId: -1,
  splineId: -1,
  arcId: 0,
};
/**
 * Set as well, but in point mode the mirror row expects a step for the pivot alone, not for this
 * line.
 */
const line = { isSet: true, edgeId: -1, meshUUID: '', pointA: P, pointB: P };
const pivot = { isSet: true, vertexId: 5, meshUUID: 'a', point: P };
const corners = { pointA: P, pointB: P, pointC: P };
const mirrorStep = (x: number, y: number) => ({ steps: [{ operation: 'mirror', x, y, z: 0 }], amountOfCopies: 1 });
/**
 * Serves as both ends of the measurement. Each end carries the typed length 25, yet it must be
 * written once, between the two clicks; the unused angle gives no step.
 */
const measured = {
  setFromVertex: false,
  vertexId: -1,
  objectUuid: 'a',
  matrix: new Matrix4(),
  startPos: P,
  lengthFromKeyboardUsed: true,
  lengthFromKeyboard: 25,
  angleFromKeyboardUsed: false,
  angleFromKeyboard: 0,
};
const ACTIVATE = 'From the Tools Category on the Toolbar choose Tool or use shortcut (T)';
const FINALIZE = 'Tick the check mark (upper left corner) to finalize Tool';
const COPY = 'Click Copy button to create copies.';
const click = (phrase: string) => `Click on highlighted point to ${phrase}.`;

// Each row holds a title, the action and the full list of texts, so a surplus step fails as surely
// as a missing one. Some inputs are there to stay silent: bevelAmount while bevelOffset is 0, and
// the height of the bevel gear. In the first row positionY equals its former value 0 and is still
// written, because localPosition was switched on.
test.each<[string, () => void, string[]]>([
  [
    'a place of its own, which comes first',
    () =>
      recorder.recordToolChanges(
        ...TOOL,
        { positionY: 0, localPosition: true },
        { positionY: 0 },
        {},
        true,
        false,
        {},
        true,
      ),
    ['Set Local Position to true.', 'Set Position Y to 0.', FINALIZE],
  ],
  [
    'a difference',
    () =>
      recorder.recordBooleanChanges('difference', 'toolkit', 'Tool', 'Boolean', '', 'editObject', { b: true }, true, [
        'a',
        'b',
      ]),
    [
      'From the Boolean Category on the Toolbar choose Boolean or use shortcut  (K)',
      'From the tool panel choose Tool',
      'Choose  |objectsName| to substract and set keepSubtractedObject to true',
      FINALIZE,
    ],
  ],
  [
    'a shape, each segment against the one before',
    () => {
      const first = { topRadius: 5, bottomRadius: 9, height: 10, angle: 360, fillWall: false };
      const defaults = { topRadius: 9, bottomRadius: 9, height: 10, angle: 360, fill: { wall: true } };
      // The first segment is held against the defaults, where the top radius differs, 5 against 9.
      // The second is held against the first: the height goes from 10 to 30, while its bottom
      // radius 5 equals the top radius below it and gives no step.
      recorder.recordShape(...TOOL, [first, { ...first, bottomRadius: 5, height: 30 }], {}, defaults, {});
    },
    [ACTIVATE, 'Set Top Radius to 5.', 'Click + button to add new segment', 'Set Height to 30.', FINALIZE],
  ],
  [
    'a bevel gear with its pinion',
    () =>
      recorder.recordGearCreation(
        ...TOOL,
        { gearType: 'bevelGear', createPinion: true, height: 1, shaftAngle: 80 },
        {},
      ),
    [ACTIVATE, 'Set Gear Type to bevelGear.', 'Set Create Pinion to true.', 'Set Shaft Angle to 80.', FINALIZE],
  ],
  [
    'a revolve about a moved axis',
    () =>
      recorder.recordRevolveChanges(
        ...TOOL,
        { flip: true, createCopy: true },
        {},
        -1,
        'a',
        { flip: 'Flip Normals' },
        {},
        false,
        P,
        P,
        [0, 7],
      ),
    [
      ACTIVATE,
      'Set Flip Normals to true.',
      'Drag highlighted gizmo to highlighted point to move revole axis.',
      FINALIZE,
    ],
  ],
  [
    'a mirror at a vertex',
    () => recorder.recordMirrorChanges(...TOOL, { mirrorMode: 'point' }, {}, line, pivot, corners),
    [ACTIVATE, 'Set Mirror Mode to point.', 'Click on highlighted vertex to choose mirror point.', FINALIZE],
  ],
  [
    'a loft in another order, with a rail',
    () =>
      recorder.recordLoftChanged(
        ...TOOL,
        { bevelOffset: 0, bevelAmount: 3 },
        { bevelOffset: 0 },
        {},
        segments,
        [2, 0, 1],
        [rail],
        ['a'],
        null,
      ),
    [
      ACTIVATE,
      'Move |segmentName| to first position.',
      'Set Segment |segmentName| Sharp corners to true.',
      'Click Add Rail button to add profile to use as a rail.',
      'Click on highlighted arc to add profile to use as a rail.',
      'Click Remove Rail button to remove profile from rail list.',
      FINALIZE,
    ],
  ],
  [
    'an extrusion with a macro that stays open',
    () => {
      // Repeat 2 is written as the amount of copies. An inset uses its amount, so axisValues must
      // leave no trace in the steps.
      const macro = { repeat: 2, steps: [{ operation: 'inset', amount: 4, axisValues: P }] };
      recorder.recordExtrusionAndMacro(...TOOL, {}, {}, {}, macro, false, true);
    },
    [
      'Click Add Option (you can find it in Advanced Settings) to add next macro step',
      'Set Operation to inset.',
      'Set Amount to 4.',
      'Set Amount Of Copies to 2.',
      'Click Apply button to apply Tool.',
    ],
  ],
  [
    'copies that are mirrored, and then another way',
    () => {
      recorder.recordMacro(mirrorStep(1, 0), 'copyObjects');
      // Here the old macro comes first and the new one second, the reverse of
      // recordToolParameterChange: X was on, Y is on now.
      recorder.recordMacroEdit(mirrorStep(1, 0), mirrorStep(0, 1), 'copyObjects');
    },
    ['Set Operation to mirror.', 'Select X.', COPY, 'From highlighted step select Y and deselect X.', COPY],
  ],
  [
    'points of a sketch that are dragged',
    () => recorder.recordUpdateDrawingDrag('tool', 'Tool', 'objectCreate', [1, 2], [2, 3], P),
    [
      'Click on the highlighted vertices to deselect them',
      'Click on the highlighted vertices to select them',
      'Drag highlighted vertices to highlighted point.',
    ],
  ],
  [
    'planes that are ticked',
    () => recorder.recordDrawingPlaneSelect('tool', 'Tool', 'objectCreate', { a: true, b: false, c: true }, {}),
    ['From the plane list select: A, C and deselect: B (plane list can be found in Plane Settings).'],
  ],
  [
    'the same colour, and the same map twice',
    () => {
      // The two hex codes differ in letter case alone, so they count as the same colour and no
      // step is written.
      const same = { type: 'pallet', prevColor: '#E53935', palletData: { hex: '#e53935', colorName: 'Red' } } as const;
      recorder.recordColorChange(same, 'colorPicker', 'colorPicker', 'paint', 'objectColorPicker');
      // Applying the same map again adds nothing, hence one instruction for two calls.
      for (const _ of [1, 2]) recorder.recordApplyMap({ id: 'oak', label: 'Oak' }, 'texture', 'editObject');
    },
    ['Click Oak button to apply texture'],
  ],
  [
    'seams, the removed ones first',
    () => {
      // Edge 7 occurs only in the first map and edge 9 only in the second, so one seam goes and
      // another comes.
      const seam = (id: number) => ({ a: { seamEdgeIds: [id], seamEdgeMap: { [id]: true } } });
      recorder.recordUnwrappingSeamsChange(seam(7), seam(9));
    },
    ['Click on highlighted edges to remove seam.', 'Click on highlighted edges to add seam.'],
  ],
  [
    'a typed length from a vertex',
    () =>
      recorder.recordMeasurementsPoints(
        'm',
        'y',
        'M',
        'length',
        'length',
        { ...measured, setFromVertex: true },
        measured,
      ),
    [
      click('set measurement start point'),
      'Type in 25 value into the Length measurement.',
      click('set measurement end point'),
    ],
  ],
  [
    'faces that a chamfer removes',
    () =>
      recorder.recordBevelRemoveFaceSelection(
        'chamfer',
        'y',
        'Chamfer',
        'a',
        { 1: true, 2: true, 3: false },
        [1, 2],
        true,
      ),
    ['Click Remove Selected Faces button to delete selected faces..'],
  ],
])('the steps of %s', (_, record, instructions) => {
  // The action runs here and not while the table is built, so it writes into the tutorial that
  // beforeEach has just made.
  record();
  expect(listInstructions()).toEqual(instructions);
});
