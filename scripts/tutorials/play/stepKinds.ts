/*
 * Maps each type of step to its rules: how to set up its goal, tell from the editor that it is
 * done, word its instruction and do it for the learner. The work itself lies in the imported
 * modules, and the table joins them. Callers go through `rulesOf`, which checks the step and gives
 * back functions already bound to its data, so they need not know which type they hold. Setting
 * up, asking and acting are separate calls, and `rulesOf` itself runs none of them.
 */
import { isStepOf, isStepType, type StepData, type StepType, type TutorialStep } from '../../../kernel/tutorial/steps';
import { findButton, findHotKey, findToolButton, type StepAction } from '../autoplay/buttons';
import * as objects from '../autoplay/objectActions';
import * as pointer from '../autoplay/pointerActions';
import * as tools from '../autoplay/toolActions';
import { taught } from '../taughtServices';
import * as goals from './goals';
import * as keywords from './keywords';
import { nameObject, naming } from './keywords';
import { markClickedDetail, markDraggedDetail, markSeams } from './marks';
import * as setUps from './setUps';

/** All that the player knows of one kind of step. */
interface StepKind<Data> {
  /** Works out what is expected, and marks it. */
  setUp?(data: Data): void;
  /** For steps whose end shows in the state of the editor; all others end by a report of their tool. */
  isDone?(data: Data): boolean;
  /** Replaces the keywords of the instruction. */
  describe?(description: string, data: Data): string;
  /** What does the step for the learner; undefined when nothing can. */
  findAction(data: Data): StepAction | undefined;
}

/**
 * Shared by the kinds whose instruction names one object, which the data may leave out or hold as
 * null.
 */
const ofNamedObject = naming(({ objectKey }: { objectKey?: string | null }) => ({
  objectsName: nameObject(objectKey),
}));

/**
 * The mapped type asks for an entry per `StepType`, so a new type fails to compile until it has
 * rules here, and each entry sees the data of its own type. `findAction` is required while the
 * other three may be missing; `bindKind` fills in for them. A kind without `isDone` depends on a
 * report from its tool, so adding one here means that some check must complete it.
 */
const STEP_KINDS: { [Type in StepType]: StepKind<StepData<Type>> } = {
  toolActivation: { setUp: setUps.expectTool, isDone: goals.isToolActive, findAction: tools.activate },
  toolFinalization: { isDone: goals.isToolFinalized, findAction: tools.finalize },
  toolPause: { setUp: setUps.expectPause, isDone: goals.isToolPaused, findAction: tools.pause },
  toolResume: { setUp: setUps.expectTool, findAction: tools.resume },
  panelClose: { isDone: goals.isPanelGone, findAction: tools.closePanel },

  toolParameterChange: { setUp: setUps.expectValues, findAction: tools.signal('SetToolParametersFromAutoPlay') },
  objectParameterChanged: { setUp: setUps.expectValues, findAction: tools.signal('SetObjectParametersFromAutoPlay') },
  transformation: { setUp: setUps.expectTransformation, findAction: tools.transform },
  booleanChanges: {
    // An undefined flag is left out instead of passed on. `awaitAll` would otherwise make an entry
    // with the value undefined, which neither true nor false equals, and
    // `validateBooleanParameters` could not complete the step.
    setUp: ({ selectedObjects, keepSubtractedObject }) =>
      setUps.expectObjects(selectedObjects, keepSubtractedObject === undefined ? {} : { keepSubtractedObject }),
    describe: naming(({ selectedObjects }) => ({ objectsName: keywords.nameObjects(selectedObjects) })),
    // The arrow puts off the lookup until the action is asked for, so it finds what is registered
    // then and not what was there when this module loaded. The method found is returned, not
    // called.
    findAction: () => taught('booleanToolService', 'setBooleanParameterstFromTutorialAutoPlaying'),
  },
  referenceObjectChange: {
    describe: naming(({ objectKey }) => ({ refObjectName: nameObject(objectKey) })),
    findAction: tools.changeReference,
  },

  pressButton: { findAction: findButton },
  pressToolButton: { findAction: findToolButton },
  pressHotKey: { findAction: findHotKey },

  planeParameterChange: {
    setUp: setUps.expectValues,
    describe: naming((data) => ({ planeName: keywords.namePlane(data) })),
    findAction: tools.signal('SetPlaneParametersFromAutoPlay'),
  },
  pressPlaneButton: {
    describe: naming((data) => ({ planeName: keywords.namePlane(data) })),
    findAction: tools.signal('InvokePlaneButtonPressFromAutoPlay'),
  },
  planeRename: {
    describe: naming((data) => ({ oldName: keywords.namePlane(data, data.isPlaneToSave), newName: data.newName })),
    findAction: tools.signal('InvokePlaneRenameFromAutoPlay'),
  },

  addStepOrSegment: { findAction: tools.addSegment },
  segmentParameterChange: {
    setUp: setUps.expectValues,
    describe: naming((data) => ({ segmentName: keywords.nameSegment(data.toolId, data.additionalData.segmentId) })),
    findAction: tools.signal('SetSegmentParametersFromAutoPlay'),
  },
  dragSegment: {
    setUp: setUps.expectSegmentOrder,
    describe: naming((data) => ({
      segmentName: keywords.nameSegment(data.toolId, data.additionalData.segmentId),
      prevSegmentName: keywords.namePreviousSegment(data),
    })),
    findAction: tools.signal('InvokeSegmentDragFromAutoPlay'),
  },
  segmentSelect: {
    setUp: setUps.expectNoValues,
    describe: naming((data) => ({ segmentNames: keywords.nameSelectedSegments(data) })),
    findAction: tools.signal('InvokeSegmentSelectFromAutoPlay'),
  },

  objectSelection: {
    isDone: goals.areObjectsSelected,
    describe: keywords.describeSelection,
    findAction: objects.select,
  },
  regionSelection: {
    setUp: setUps.expectRegionSelection,
    isDone: goals.isRegionSelectionComplete,
    findAction: objects.selectRegions,
  },
  regionDeselection: {
    setUp: setUps.expectRegionDeselection,
    isDone: goals.isRegionSelectionComplete,
    findAction: objects.deselectRegions,
  },
  pickingModeChanged: { isDone: goals.isPickingModeActive, findAction: objects.changePickingMode },
  drawingProfileSelect: {
    setUp: setUps.expectSketch,
    describe: naming(({ selectedObject }) => ({ objectsName: nameObject(selectedObject) })),
    findAction: objects.selectProfile,
  },

  pressObjectButton: { describe: ofNamedObject, findAction: objects.pressRowButton },
  doubleClickOnObject: { describe: ofNamedObject, findAction: objects.doubleClickRow },
  objectRename: {
    describe: naming(({ objectKey, newName }) => ({ oldName: nameObject(objectKey), newName })),
    findAction: objects.rename,
  },
  dragToScene: {
    setUp: setUps.expectDrop,
    describe: naming(({ objectData }) => ({ objectsName: nameObject(objectData) })),
    findAction: objects.drop,
  },
  dragCopy: { findAction: objects.dragCopy },

  mouseClick: { setUp: setUps.expectClick, findAction: pointer.click },
  mouseClickOnDetail: { setUp: markClickedDetail, findAction: pointer.clickDetail },
  dragDetail: { setUp: markDraggedDetail, findAction: pointer.dragDetail },
  typeInMeasureValue: { findAction: pointer.typeMeasure },
  toolRegionSelection: { setUp: setUps.expectToolRegions, findAction: pointer.pickInTool },
  updateDrawingSelect: { setUp: setUps.expectNoValues, findAction: pointer.selectSketchPoints },
  updateDrawingDrag: { findAction: pointer.dragSketchPoints },

  unwrappingSelection: {
    setUp: setUps.expectIslandFaces,
    // Returns the method itself as the action. The auto player calls it without arguments, so the
    // step's data doesn't reach it from here.
    findAction: () => taught('uvUnwrappingService', 'invokeRegionsSelectionFromTutorialAutoPlaying'),
  },
  seamsEdit: {
    setUp: (data) => markSeams(data),
    // Looked up at each request like the other taught methods; undefined tells the auto player
    // that nothing can do this step now.
    findAction: () => taught('uvUnwrappingService', 'invokeSeamsEditFromTutorialAutoPlaying'),
  },
  unwrappingMouseClickOnProfileDetail: {
    setUp: setUps.expectIslandDetail,
    // Separate from the preview in `expectIslandDetail`: that one shows the detail to the learner,
    // this one clicks it in the learner's place.
    findAction: () => taught('uvUnwrappingService', 'invokeClickOnUnwrappedDetailFromTutorialAutoPlaying'),
  },
};

/**
 * Ties a type to its data through one type parameter. Indexing the table with the plain union
 * would give a union of kinds, and TypeScript could not tell that the data belongs to the kind
 * that was picked.
 */
function bindKind<Type extends StepType>(type: Type, step: TutorialStep) {
  // Knowing the type isn't enough, as the data may not fit it. Returning undefined here spares the
  // functions of the table from checking the shape of their data again.
  if (!isStepOf(step, type)) return undefined;
  const kind: StepKind<StepData<Type>> = STEP_KINDS[type];
  const data: StepData<Type> = step.stepData;
  // The closures keep the step's data, so the result goes on describing this step even after
  // another has become active. A caller that waits in between has to compare the active step
  // itself, as the auto player does before it acts.
  return {
    setUp: () => kind.setUp?.(data),
    // False for a kind without the rule means "not to be seen from the state", not "still open":
    // such a step ends by a report.
    isDone: () => kind.isDone?.(data) ?? false,
    // Without a rule the text is returned as it was recorded.
    describe: (description: string) => kind.describe?.(description, data) ?? description,
    // Finding must stay free of effects. The auto player asks once just to learn whether the step
    // can be done, and again when it wants to run the action.
    findAction: () => kind.findAction(data),
  };
}

/** The rules of the step's kind, applied to its data; undefined for a step that is unknown or damaged. */
export const rulesOf = (step: TutorialStep | undefined) =>
  step && isStepType(step.type) ? bindKind(step.type, step) : undefined;
