/*
 * Describes which members of the editor's services tutorials may call, and fetches them by name at
 * run time. The interfaces cover small abilities, such as clicking, dragging or restoring
 * parameters, and TaughtServices combines them for each service. The types at the end compare this
 * picture with the real service map during compilation. Callers get a bound method or undefined
 * from taught, so they have to allow for a missing one, as readStored does with an optional call.
 */
import type { ParameterValues, StepData } from '../../kernel/tutorial/steps';
import { type ServiceMap, type ServiceName, Services } from '../core/services';

/**
 * Methods that play something return unknown, so callers cannot build on a result, and a service
 * may return whatever it likes.
 */
interface Clicks {
  invokeMouseClickFromTutorialAutoPlaying(): unknown;
}
interface ClicksDetails {
  invokeMouseClickOnDetailFromTutorialAutoPlaying(): unknown;
}
interface DragsDetails {
  invokeDragDetailFromTutorialAutoPlaying(): unknown;
}
interface TypesMeasures {
  invokeMeasureValueTypeInFromTutorialAutoPlaying(): unknown;
}
interface AddsSegments {
  invokeAddSegment(): unknown;
}
interface PressesButtons {
  invokeButtonPress(buttonId: string): unknown;
}
interface Closes {
  closePanel(): unknown;
}
interface ClosesByButton extends Closes {
  invokeCloseCallback(): unknown;
}
/**
 * The stored parameters may be undefined, so readers need a fallback.
 */
interface Stores {
  getStoredParameters(): object | undefined;
}
/**
 * Extends Stores because an undo needs both halves: reading the present parameters and putting
 * earlier ones back.
 */
interface Restores extends Stores {
  setParametersFromTutorialUndoRedo(parameters: object): unknown;
}
interface HasPanel {
  isPanelOpened(): boolean;
}
/**
 * The segments and their order are separate lists; ids may be numbers or text, so compare them
 * after bringing both to one type.
 */
interface HasSegments {
  getSegments(): readonly { _ID: number | string; name?: string }[];
  getSegmentIndices(): readonly (number | string)[];
}
type Planes = readonly { _name: string; _nameToSave: string }[];

/** What tutorials call of the tools, to play a step for the learner and to follow an undo while recording. */
export interface TaughtServices {
  addDetailsService: Clicks & ClicksDetails & DragsDetails & TypesMeasures;
  addDetailsToolService: Restores;
  alignToolService: Clicks &
    ClicksDetails &
    Restores &
    HasPanel & { referenceChangedFromTutorialAutoPlaying(kind: 'object' | 'grid', uuid: string): unknown };
  animationPanelManagerService: Closes;
  basicDrawingToolsService: Stores & { setEraseMode(isOn: boolean): unknown };
  bevelMeshToolService: { selectFacesToRemove(faceIds: readonly number[]): unknown };
  booleanToolService: { setBooleanParameterstFromTutorialAutoPlaying(): unknown };
  bridgeToolService: HasSegments;
  copyOffsetService: AddsSegments &
    PressesButtons &
    ClosesByButton &
    HasPanel & {
      /**
       * May give null or undefined, while the setter below takes an object alone, so check before
       * handing a read value back.
       */
      getCopyOffsetData(): object | null | undefined;
      setCopyOffsetData(data: object): unknown;
      openCopyOffsetPanel(): unknown;
    };
  cutWithPlaneService: Clicks & { getPlanes(): Planes };
  /**
   * One service draws both freehand and otherwise, so its playing methods take isFreehand first; a
   * call has to pass the same flag as the stroke it continues.
   */
  drawingService: {
    invokeMouseClickFromTutorialAutoPlaying(isFreehand: boolean): unknown;
    invokeMeasureValueTypeInFromTutorialAutoPlaying(isFreehand: boolean): unknown;
    /**
     * Typed by the step's own data, so a change to the form of that step shows up here at compile
     * time.
     */
    invokeMovePointsSelectFromTutorialAutoPlaying(isFreehand: boolean, data: StepData<'updateDrawingSelect'>): unknown;
    invokeMovePointsDragFromTutorialAutoPlaying(isFreehand: boolean, data: StepData<'updateDrawingDrag'>): unknown;
    cancelCurrentStroke(isFreehand: boolean): unknown;
    getDrawingPlanes(): Planes;
    getBasicDrawingPlanes(): Planes;
    resetDrawingPlanes(): unknown;
    setFont(isFreehand: boolean, font: string): unknown;
  };
  drawingToolsService: Restores & { resetParameters(): unknown };
  extrusionToolService: ClicksDetails & AddsSegments;
  followPathService: Clicks;
  loftService: ClicksDetails & PressesButtons & HasSegments;
  materialSectionService: { referenceChangedFromTutorialAutoPlaying(target: string): unknown };
  measurementsService: Clicks & TypesMeasures;
  measurementsToolService: Restores & { resetParameters(): unknown };
  mirrorService: Clicks &
    ClicksDetails & {
      selectRegionToMirrorAround(uuid: string, vertexIds: readonly number[], edgeIds: readonly number[]): unknown;
    };
  referenceImageService: DragsDetails &
    PressesButtons &
    ClosesByButton &
    HasPanel & {
      openReferenceImageDialog(): unknown;
      getPictures(): readonly object[];
      setPictures(pictures: readonly object[]): unknown;
    };
  revolveService: Clicks & DragsDetails & { selectEdgeToRevolveAround(uuid: string, edgeId: number): unknown };
  selectionToolService: ClicksDetails &
    ClosesByButton & { getSelectionSettings(): object; setDataFromTutorialUndoRedo(settings: object): unknown };
  shapeCreationService: AddsSegments;
  snapToolService: Restores & { invokeMouseClickFromTutorialAutoPlaying(isAltOrCtrlDown: boolean): unknown };
  textGeneratorService: Clicks & ClicksDetails;
  uvUnwrappingService: DragsDetails & {
    invokeRegionsSelectionFromTutorialAutoPlaying(): unknown;
    invokeSeamsEditFromTutorialAutoPlaying(): unknown;
    invokeClickOnUnwrappedDetailFromTutorialAutoPlaying(): unknown;
    setTutorialClickOnProfileDetailPreview(profileId: number, regionType: string, edgeId?: number): unknown;
  };
}

export type TaughtName = keyof TaughtServices;

/**
 * Just members known to both sides are compared. One that the real service lacks is not reported
 * by this check; taught answers undefined for it at run time.
 */
type Shared<Name extends TaughtName & ServiceName> = keyof ServiceMap[Name] & keyof TaughtServices[Name];
/**
 * Maps each service to never when its shared members fit and to its own name when they do not.
 * Indexing by all the names then joins the results into a union, from which never vanishes, so
 * just the names in conflict remain.
 */
type Disagreeing = {
  [Name in TaughtName & ServiceName]: Pick<ServiceMap[Name], Shared<Name>> extends Pick<
    TaughtServices[Name],
    Shared<Name>
  >
    ? never
    : Name;
}[TaughtName & ServiceName];
/**
 * The constraint is the check itself: never is the one type that satisfies it, so any name left in
 * the union is an error.
 */
type None<Names extends never> = Names;
/** Fails to compile, with the name of the service, when a member there has another form than here. */
export type ServicesAgree = None<Disagreeing>;

/**
 * A member of a tool's service, ready to be called; undefined where the editor has no such tool. Tutorials reach tools
 * only this way, so that a lesson which needs a missing one stops at that step and harms nothing.
 */
export function taught<Name extends TaughtName, Member extends keyof TaughtServices[Name] & string>(
  name: Name,
  member: Member,
): TaughtServices[Name][Member] | undefined {
  // Widened to string because a name listed here need not be a key of the service map.
  const serviceName: string = name;
  if (!Services.exists(serviceName)) return undefined;
  // Object() turns null or undefined into an empty object, so that the "in" test below answers
  // false where it would otherwise throw.
  const service: object = Object(Services.getService(serviceName));
  // The test with "in" also finds methods on the prototype, where those of a class live. Binding
  // keeps "this" when the caller holds the method apart from its service; each call makes a new
  // function, so do not compare results by identity.
  return member in service ? Reflect.get(service, member).bind(service) : undefined;
}

/** What a tool keeps of its panel. */
export function readStored(name: 'drawingToolsService' | 'basicDrawingToolsService'): ParameterValues {
  // Spreading undefined gives an empty object, so a missing tool and one with nothing stored read
  // alike. The copy is shallow: replacing a value in it leaves the tool alone, but nested objects
  // are shared.
  return { ...taught(name, 'getStoredParameters')?.() };
}
