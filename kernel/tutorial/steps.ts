/*
 * Defines what kinds of tutorial steps there are, what data each holds, and how to tell whether a
 * step read from a file can be used. The types describe sound steps, but a loaded one starts as a
 * TutorialStep with unchecked data; isStepOf tests it against the table of needed members and only
 * then narrows its type. The names of the kinds and the keyword marks are also put on THREEkv for
 * code that reaches them there. Two helpers count those marks in a text and compare values
 * loosely.
 */
import { isRecord } from '../base/isRecord';
import { THREEkv } from '../base/namespace';
import type { PlainPoint } from '../geometry/contracts';
import type { StoredRegionLists } from './regionLists';

declare module '../base/namespace' {
  // Tells the type checker of the members that the last two statements of the module assign.
  interface KernelMembers {
    predefinedTutorialChangeTypes: typeof predefinedTutorialChangeTypes;
    predefinedTutorialKeywords: typeof predefinedTutorialKeywords;
  }
}

export type ParameterValues = Readonly<Record<string, unknown>>;
export type HitKind = 'object' | 'grid' | 'plane' | 'previewLine';

/** The objects that a step works on, in the order in which its tool took them. */
export interface StepSelection {
  selectedObjects: readonly string[];
  /**
   * Beside the objects, a step may hold picked regions; old files may lack lists or spell ids as
   * texts, which readRegionLists evens out.
   */
  selectedRegions?: StoredRegionLists;
}

type Tool = { toolId: string; toolName: string; typeId?: string };
/**
 * Both undefined and null stand for no additional data, so readers must allow for either.
 */
type Extra = { additionalData?: ParameterValues | null };
type Values = { parameters: ParameterValues };
type Button = { buttonId: string; buttonName: string };
/** Steps name objects by the keys of their document; an object that has none leaves the member out. */
type OfObject = { objectKey?: string | null };
export type OfPlane = { planeIndex: number; isBasicDrawing: boolean; isCutWithPlane: boolean };

/** What each kind of step holds. */
interface StepDataMap {
  /**
   * A new kind needs an entry here and one in NEEDED, or the module does not compile, as NEEDED is
   * a record over all these keys.
   */
  toolActivation: Tool & Extra;
  toolFinalization: Tool & Extra;
  toolPause: Tool;
  toolResume: Tool;
  toolParameterChange: Tool & Values & Extra;
  objectParameterChanged: Values & Extra;
  planeParameterChange: Tool & OfPlane & Values;
  /**
   * Here additionalData is required, unlike in Extra, as it names the segment. The check asks only
   * for a record, so segmentId itself remains untested.
   */
  segmentParameterChange: Tool & Values & { additionalData: { segmentId: number | string } };
  transformation: Tool & Values & Extra & { direction?: string };
  pressButton: Button;
  pressToolButton: Button & Extra;
  pressObjectButton: Button & OfObject;
  pressPlaneButton: Button & OfPlane;
  pressHotKey: { hotKeyId: string; hotKeyName: string };
  /** The point of a click on an object lies in that object's own space. */
  mouseClick: Tool &
    OfObject &
    Extra & { intersetedObjectType: HitKind; isAltOrCtrlDown: boolean; isShiftDown: boolean; point: PlainPoint };
  mouseClickOnDetail: Tool & OfObject & Extra & { detailType: string };
  /** The drag of a gizmo has neither object nor detail. */
  dragDetail: Tool & OfObject & Extra & { detailType?: string };
  typeInMeasureValue: Tool & { measurementType: string; measurementLabelId: string; value: number };
  objectSelection: { selectedObjects: readonly string[] };
  regionSelection: StoredRegionLists;
  regionDeselection: StoredRegionLists;
  toolRegionSelection: Tool & OfObject & StoredRegionLists;
  pickingModeChanged: { pickingModeName: string; selectionModeName: string };
  booleanChanges: { selectedObjects: readonly string[]; keepSubtractedObject?: boolean };
  /**
   * This `type` is a member of the data, apart from the type of the step itself. Although
   * objectData may be null here, such a step does not pass isStepOf, which needs a text.
   */
  dragToScene: Extra & { type: 'primitives' | 'scene'; position: PlainPoint; objectData: string | null };
  drawingProfileSelect: { selectedObject?: string };
  objectRename: OfObject & { newName: string };
  doubleClickOnObject: OfObject;
  planeRename: OfPlane & { isPlaneToSave: boolean; newName: string };
  addStepOrSegment: Tool;
  dragSegment: Tool & { additionalData: { segmentId: number | string; segmentIndex: number } };
  segmentSelect: { type: string; segments: readonly (number | string)[] };
  updateDrawingSelect: Tool & { type: 'select' | 'deselect'; vertices: readonly number[] };
  updateDrawingDrag: Tool & { delta: PlainPoint };
  /**
   * An inner list may be null, and the check lets that pass.
   */
  unwrappingSelection: { selection: readonly (readonly number[] | null)[] };
  seamsEdit: OfObject & {
    type: 'select' | 'deelect';
    isLoop: boolean;
    /**
     * May be left out, but if present it must be a list, or the step is refused.
     */
    selection?: readonly number[];
    loopEdgeId?: number;
    loopFaceId?: number;
  };
  unwrappingMouseClickOnProfileDetail: { profileId: number; regionType: string; edgeId?: number };
  dragCopy: Tool & { delta: PlainPoint; fromGizmo: boolean; direction?: string };
  referenceObjectChange: Tool & OfObject;
  panelClose: { panelTitle: string };
}

export type StepType = keyof StepDataMap;
/**
 * The data is read-only because undo snapshots share it: a change in place would reach into every
 * snapshot that refers to it.
 */
export type StepData<Type extends StepType> = Readonly<StepDataMap[Type]>;

/** A step as a file brings it: its type may be none that is known, and its data anything. */
export interface TutorialStep {
  /**
   * Stays a plain string, so that an unknown kind can be carried along; isStepType tells whether
   * it is known.
   */
  readonly type: string;
  readonly stepData: ParameterValues;
  readonly selection: StepSelection | null;
}

/**
 * Number.isFinite does not convert, so NaN, infinities and numbers spelled as texts like "5" are
 * all refused.
 */
export const isPoint = (value: unknown): value is PlainPoint =>
  isRecord(value) && [value.x, value.y, value.z].every(Number.isFinite);

const isText = (value: unknown) => typeof value === 'string';
const isList = Array.isArray;
/**
 * An empty outer list passes; the members of the inner lists are not looked at.
 */
const isListOfLists = (value: unknown) => isList(value) && value.every((list) => list === null || isList(list));

/**
 * Only the id is needed; a missing tool name does not make a step unusable.
 */
const TOOL = { toolId: isText };
const VALUES = { parameters: isRecord };
const BUTTON = { buttonId: isText };

/** The members without which a step of the kind can neither be shown nor done. */
const NEEDED: Record<StepType, Readonly<Record<string, (value: unknown) => boolean>>> = {
  toolActivation: TOOL,
  toolFinalization: TOOL,
  toolPause: TOOL,
  toolResume: TOOL,
  toolParameterChange: VALUES,
  objectParameterChanged: VALUES,
  planeParameterChange: VALUES,
  segmentParameterChange: { ...VALUES, additionalData: isRecord },
  transformation: { ...TOOL, ...VALUES },
  pressButton: BUTTON,
  pressToolButton: BUTTON,
  pressObjectButton: BUTTON,
  pressPlaneButton: BUTTON,
  pressHotKey: { hotKeyId: isText },
  mouseClick: { ...TOOL, point: isPoint },
  mouseClickOnDetail: { ...TOOL, detailType: isText },
  dragDetail: TOOL,
  typeInMeasureValue: { ...TOOL, measurementLabelId: isText },
  objectSelection: { selectedObjects: isList },
  regionSelection: {},
  regionDeselection: {},
  toolRegionSelection: TOOL,
  pickingModeChanged: { pickingModeName: isText },
  booleanChanges: { selectedObjects: isList },
  dragToScene: { position: isPoint, objectData: isText },
  drawingProfileSelect: {},
  objectRename: { newName: isText },
  doubleClickOnObject: {},
  planeRename: { newName: isText },
  addStepOrSegment: TOOL,
  dragSegment: { ...TOOL, additionalData: isRecord },
  segmentSelect: { segments: isList },
  updateDrawingSelect: { vertices: isList },
  updateDrawingDrag: { delta: isPoint },
  unwrappingSelection: { selection: isListOfLists },
  seamsEdit: { selection: (value) => value === undefined || isList(value) },
  unwrappingMouseClickOnProfileDetail: {},
  dragCopy: { delta: isPoint },
  referenceObjectChange: TOOL,
  panelClose: { panelTitle: isText },
};

/**
 * Asks for own members only, so that a type such as "toString" from a file is not found on the
 * prototype.
 */
export const isStepType = (type: string): type is StepType => Object.hasOwn(NEEDED, type);

/** Whether the step is of that kind and has what the kind needs. */
export function isStepOf<Type extends StepType>(
  step: TutorialStep | null | undefined,
  type: Type,
): step is TutorialStep & { readonly stepData: StepData<Type> } {
  // A missing member reaches its test as undefined. Kinds with an empty entry, such as
  // regionSelection, pass on their type alone. The type is compared first, so a null step never
  // has its data read.
  return step?.type === type && Object.entries(NEEDED[type]).every(([name, isSound]) => isSound(step.stepData[name]));
}

/**
 * Maps each name to itself, so callers can write a member instead of a bare string. Since it is
 * made from NEEDED, it cannot miss a kind.
 */
export const predefinedTutorialChangeTypes = Object.fromEntries(Object.keys(NEEDED).map((type) => [type, type])) as {
  readonly [Type in StepType]: Type;
};

/** Marks in the instruction of a step, which the player replaces with the names that things have then. */
export const predefinedTutorialKeywords = {
  objectsName: '|objectsName|',
  oldName: '|oldName|',
  newName: '|newName|',
  refObjectName: '|refObjectName|',
  segmentNames: '|segmentNames|',
  planeName: '|planeName|',
  segmentName: '|segmentName|',
  prevSegmentName: '|prevSegmentName|',
  part: '|part',
} as const;

/**
 * Splitting gives one piece more than there are marks, hence the minus 1 for each keyword. "Rename
 * |oldName| to |newName|" has two pieces for either mark and one for the others, so the sum is 2.
 */
export const countKeywords = (description: string): number =>
  Object.values(predefinedTutorialKeywords).reduce((sum, keyword) => sum + description.split(keyword).length - 1, 0);

/** A number and the text that spells it are the same value, and so are true and 1. */
export function isSameValue(one: unknown, other: unknown): boolean {
  // Since typeof null is also "object", null is compared here too and equals null but not
  // undefined. Objects are compared by their text, so the order of members counts: {x: 1, y: 2}
  // differs from {y: 2, x: 1}.
  if (typeof one === 'object' || typeof other === 'object') return JSON.stringify(one) === JSON.stringify(other);
  if (typeof one === typeof other) return one === other;
  // An empty text would become 0 and so equal 0 or false; it is therefore ruled out first. "10"
  // equals 10, while "abc" becomes NaN and equals nothing.
  return one !== '' && other !== '' && Number(one) === Number(other);
}

THREEkv.predefinedTutorialChangeTypes = predefinedTutorialChangeTypes;
THREEkv.predefinedTutorialKeywords = predefinedTutorialKeywords;
