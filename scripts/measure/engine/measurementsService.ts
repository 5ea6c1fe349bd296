import { MathUtils, Vector3 } from 'three';
import { isClick } from '../../../kernel/base/clicks';
import { THREEkv } from '../../../kernel/base/namespace';
import type { Units } from '../../../kernel/base/units';
import type { DimensionType } from '../../../kernel/dimension/contracts';
import { findAngleAxes, measureAngle, pointAtAngle } from '../../../kernel/dimension/measureAngle';
import type { MoveMode } from '../../../kernel/dimension/typedMoves';
import type { PlainPoint, SceneObject } from '../../../kernel/geometry/contracts';
import { NO_ID } from '../../../kernel/geometry/layout';
import { isPoint } from '../../../kernel/tutorial/steps';
import { Services } from '../../core/services';
import { warn } from '../../core/texts';
import type { MeasurementLabelControls } from '../../scene/measurementLabelsService';
import type { InteractionFilterContext, PointerLike } from '../../scene/pointer/interactionService';
import { CANVAS_ID } from '../../scene/rendererService';
import { readTaughtPoint, reportTaughtClick, type SnappedPoint } from '../../selection/pointPicking/snappedPoint';
import { isTutorialPlaying } from '../../tools/tutorialGate';
import { findDimensionPoint, findMeasuredPoint } from './measurePicking';
import { MeasurePoint, type TypedValues } from './measurePoint';
import { MeasurePreview } from './measurePreview';
import { StoredDimensions } from './storedDimensions';
import { applyTypedChange } from './typedChange';

/** Measurements can be typed over, dimensions stay with their object. */
export type MeasuringCaller = 'measurements' | 'dimensions';

/** Measures between points that the user clicks, and keeps the stored dimensions readable. */
interface MeasurementsService {
  activate(caller: MeasuringCaller): void;
  deactivate(): void;
  /** Drops the measurement in progress. */
  setMode(mode: DimensionType): void;
  getMode(): DimensionType;
  setMoveMode(mode: MoveMode): void;
  setApplyToEntireObject(isOn: boolean): void;
  setShowGuides(isOn: boolean): void;
  setUnits(units: Units): void;
  /** Forgets the points that are placed. */
  hidePreview(): void;
  pressEnterHandler(): void;
  dimensionsAmountChanged(): void;
  invokeMouseClickFromTutorialAutoPlaying(): void;
  invokeMeasureValueTypeInFromTutorialAutoPlaying(): void;
}

declare module '../../core/services' {
  interface ServiceMap {
    measurementsService: MeasurementsService;
  }
}

const SUBSCRIBER = 'services/measurementsService';
const LEFT = 1;
const MOST_DEGREES = 360;
const CURSORS = { measurements: 'measuring-tape', dimensions: 'dimensions-cursor' };
const HAND = 'hand-cursor';

function setCursor(name: string, isOn: boolean): void {
  const { uiHelper } = Services;
  if (isOn) uiHelper.addClassBySelector(`#${CANVAS_ID}`, name);
  else uiHelper.removeClassBySelector(`#${CANVAS_ID}`, name);
}

const toDegrees = (places: readonly Vector3[]) =>
  MathUtils.radToDeg(measureAngle(places[0], places[1], places[2]).angle);

class Measuring implements MeasurementsService {
  readonly #stored = new StoredDimensions();
  #caller: MeasuringCaller | undefined;
  #mode: DimensionType = 'length';
  #moveMode: MoveMode = 'start';
  #appliesToObjects = false;
  #showsGuides = true;
  #units: Units = 'mm';
  #points: MeasurePoint[] = [];
  /** They hold for the next point, wherever the pointer goes. */
  #typed: TypedValues = {};
  /** Typed over a measurement that is complete. */
  #pending: number | undefined;
  readonly #pointer = new Vector3();
  #preview: MeasurePreview | undefined;
  #press = { x: 0, y: 0 };
  #detach = (): void => {};

  constructor() {
    const { Central, Preferences, Transformation } = Services.eventManagerService;
    const refresh = () => this.#stored.refresh();
    Preferences.UnitsChanged.subscribe(SUBSCRIBER, () => this.#stored.followUnits());
    Transformation.CameraTransformed.subscribe(SUBSCRIBER, this.#stored.scale);
    Central.InvokeDimensionsScale.subscribe(SUBSCRIBER, refresh);
    Central.DimensionsAmountChanged.subscribe(SUBSCRIBER, refresh);
    Central.UndoRedoUsed.subscribe(SUBSCRIBER, refresh);
    Central.SceneUpdated.subscribe(SUBSCRIBER, refresh);
  }

  activate(caller: MeasuringCaller): void {
    this.deactivate();
    this.#caller = caller;
    this.#preview = new MeasurePreview();
    this.#detach = Services.interactionService.attachToolFilters(
      {
        mousedown: (event, context) => this.#pressed(event, context),
        mousemove: (event) => this.#moved(event),
        mouseup: (event, context) => this.#released(event, context),
      },
      { takesAnyButton: true },
    );
    const { measurementLabelsService: labels } = Services;
    labels.subscribeForLabel1ValueChange(this.#typedFirst);
    labels.subscribeForLabel2ValueChange(this.#typedSecond);
    this.#showLabels();
    this.#stored.refresh();
  }

  deactivate(): void {
    if (!this.#caller) return;
    this.hidePreview();
    this.#detach();
    this.#preview?.close();
    this.#preview = undefined;
    setCursor(HAND, false);
    this.#caller = undefined;
    const { measurementLabelsService: labels } = Services;
    labels.unsubscribeFromLabel1ValueChange(this.#typedFirst);
    labels.unsubscribeFromLabel2ValueChange(this.#typedSecond);
    for (const label of this.#labels) label.hide();
  }

  setMode(mode: DimensionType): void {
    this.#mode = mode;
    if (this.#caller) this.activate(this.#caller);
  }

  getMode = (): DimensionType => this.#mode;

  setMoveMode(mode: MoveMode): void {
    this.#moveMode = mode;
  }

  setApplyToEntireObject(isOn: boolean): void {
    this.#appliesToObjects = isOn;
  }

  setShowGuides(isOn: boolean): void {
    if (isOn !== this.#showsGuides) this.hidePreview();
    this.#showsGuides = isOn;
  }

  setUnits(units: Units): void {
    this.#units = units;
    if (this.#caller === 'measurements') {
      this.#pending = undefined;
      this.#showLabels();
      this.#showMeasurement();
    }
  }

  hidePreview(): void {
    this.#points = [];
    this.#typed = {};
    this.#pending = undefined;
    Services.vertexSelectionService.clearHighlight();
    this.#preview?.showPoints([], new Vector3());
    this.#preview?.hideGuides();
    for (const label of this.#labels) label.disable();
    for (const cursor of Object.values(CURSORS)) setCursor(cursor, false);
  }

  pressEnterHandler(): void {
    if (this.#isInProgress) {
      if (!isTutorialPlaying()) this.#place({ point: this.#pointer.clone(), isSnapped: false, vertexId: NO_ID });
      return;
    }
    if (this.#pending === undefined || this.#caller !== 'measurements') return;
    const { tutorialModeService: player } = Services;
    const label = this.#labels[0].getLabelId();
    if (isTutorialPlaying() && !player.isMeasureValueCorrect(label, this.#pending)) {
      warn('messages/tutorials/typeInCorrectValue');
      return;
    }
    this.#applyTyped(this.#pending, true);
  }

  dimensionsAmountChanged(): void {
    this.#stored.refresh();
  }

  invokeMouseClickFromTutorialAutoPlaying(): void {
    const taught = readTaughtPoint();
    if (taught && this.#caller) this.#click(taught);
  }

  invokeMeasureValueTypeInFromTutorialAutoPlaying(): void {
    const data = Services.tutorialModeService.getActiveStepData('typeInMeasureValue');
    if (!data) return;
    const value = Number(data.value);
    const at = this.#labels.findIndex((label) => label.getLabelId() === data.measurementLabelId);
    if (!this.#isInProgress) this.#applyTyped(value, false);
    else {
      this.#labels[at]?.setValue(value);
      if (at === 0) this.#typedFirst(value);
      else this.#typedSecond(value);
    }
  }

  get #labels(): readonly MeasurementLabelControls[] {
    const { measurementLabelsService: labels } = Services;
    return [labels.getLabel1Controls(), labels.getLabel2Controls()].filter((label) => label !== undefined);
  }

  get #pointsNeeded(): number {
    return this.#mode === 'length' ? 2 : 3;
  }

  get #isComplete(): boolean {
    return this.#points.length === this.#pointsNeeded;
  }

  get #isInProgress(): boolean {
    return this.#points.length > 0 && !this.#isComplete;
  }

  get #owner(): SceneObject | undefined {
    return this.#points[0]?.findObject();
  }

  #showLabels(): void {
    if (this.#caller !== 'measurements') return;
    const [first, second] = this.#labels;
    const size = Services.mainService.getGridSize();
    const isLength = this.#mode === 'length';
    first?.show(isLength ? 'length' : 'angle', isLength ? 'Length: ' : 'Angle: ');
    first?.setMax(isLength ? size : MOST_DEGREES);
    if (!isLength) second?.show('length', 'Length: ');
    second?.setMax(size);
    for (const label of this.#labels) label.setMin(0);
    if (this.#points.length === 0) for (const label of this.#labels) label.disable();
  }

  /** The label for the length of the arm that is being drawn. */
  get #lengthLabel(): MeasurementLabelControls | undefined {
    return this.#labels[this.#mode === 'length' ? 0 : 1];
  }

  #enableLabels(): void {
    if (this.#caller !== 'measurements') return;
    const [first, second] = this.#labels;
    const { length } = this.#points;
    const isAngle = this.#mode === 'angle';
    const enabled = [!isAngle || length > 1, isAngle && !this.#isComplete];
    for (const [at, label] of [first, second].entries()) {
      if (enabled[at] === label?.isEnabled()) continue;
      if (enabled[at]) label?.enable();
      else label?.disable(true);
    }
    (enabled[0] ? first : second)?.focus();
  }

  /** Where the next point goes: typed values hold, and the pointer decides the rest. */
  #findTarget(pointer: Vector3): Vector3 {
    const { length, angle } = this.#typed;
    const last = this.#points[this.#points.length - 1]?.position;
    if (!last || this.#isComplete || (length === undefined && angle === undefined)) return pointer;
    const distance = length ?? pointer.distanceTo(last);
    if (angle === undefined || this.#points.length < 2)
      return last.clone().addScaledVector(new Vector3().subVectors(pointer, last).normalize(), distance);
    const axes = findAngleAxes(this.#points[0].position, last, pointer, this.#points[0].planeNormal);
    const sense = axes.isOuter ? -1 : 1;
    return pointAtAngle(last, axes, sense * MathUtils.degToRad(angle), distance);
  }

  /** Follows the pointer, or shows a measurement that is complete. */
  #showMeasurement(): void {
    const places = this.#points.map(({ position }) => position);
    if (this.#isInProgress) places.push(this.#findTarget(this.#pointer));
    this.#preview?.showPoints(places, this.#points[0]?.planeNormal ?? new Vector3());
    if (places.length < 2 || this.#caller !== 'measurements') return;
    const isAngle = places.length === 3;
    const [end, start] = [places[places.length - 1], places[places.length - 2]];
    if (this.#typed.length === undefined && !(isAngle && this.#isComplete))
      this.#lengthLabel?.setValue(start.distanceTo(end));
    if (isAngle && this.#typed.angle === undefined) this.#labels[0]?.setValue(toDegrees(places));
  }

  #find(event: PointerLike): SnappedPoint | undefined {
    if (this.#caller === 'dimensions') return findDimensionPoint(event, this.#owner);
    const last = this.#isInProgress ? this.#points[this.#points.length - 1].position : undefined;
    return this.#preview && findMeasuredPoint(event, last, this.#preview);
  }

  #pressed(event: PointerLike, context: InteractionFilterContext): void {
    this.#press = { x: event.clientX, y: event.clientY };
    const label = this.#caller === 'dimensions' && event.which === LEFT && this.#stored.find(event);
    if (label) this.#stored.beginDrag(event, context, label);
  }

  #moved(event: PointerLike): void {
    Services.vertexSelectionService.clearHighlight();
    const isOnLabel = this.#caller === 'dimensions' && !!this.#stored.find(event);
    setCursor(HAND, isOnLabel);
    const found = isOnLabel ? undefined : this.#find(event);
    this.#preview?.showPointer(found && this.#findTarget(found.point), found?.isSnapped);
    if (!found) return;
    this.#pointer.copy(found.point);
    // The label of a complete measurement may hold a typed value that waits for Enter.
    if (!this.#isComplete) this.#showMeasurement();
  }

  #released(event: PointerLike, context: InteractionFilterContext): void {
    const { clientX, clientY, which } = event;
    if (!isClick(clientX - this.#press.x, clientY - this.#press.y)) return;
    if (which === LEFT) context.markEventHandled();
    const found = this.#find(event);
    if (!found) return;
    if (isTutorialPlaying() && !Services.tutorialModeService.isMouseClickAvailable(found.point)) return;
    this.#click(found);
  }

  #click(found: SnappedPoint): void {
    this.#pointer.copy(found.point);
    this.#place(found);
    if (isTutorialPlaying()) reportTaughtClick(found);
  }

  #place(found: SnappedPoint): void {
    const isTaken = this.#points.some(({ vertexId }) => vertexId === found.vertexId);
    if (this.#caller === 'dimensions' && isTaken) return;
    if (this.#isComplete) this.hidePreview();
    const isTyped = this.#points.length > 0 && Object.values(this.#typed).some((value) => value !== undefined);
    const target = { point: this.#findTarget(found.point), isSnapped: false, vertexId: NO_ID };
    this.#points.push(new MeasurePoint(isTyped ? target : found, this.#typed));
    if (this.#points.length === 1) this.#takeTaughtPlane();
    this.#typed = {};
    this.#pending = undefined;
    this.#enableLabels();
    this.#showMeasurement();
    if (this.#caller) setCursor(CURSORS[this.#caller], !this.#isComplete);
    this.#preview?.hideGuides();
    if (this.#isComplete && this.#caller === 'dimensions') this.#storeDimension();
    else if (this.#isInProgress && this.#showsGuides && this.#caller === 'measurements') {
      const point = this.#points[this.#points.length - 1];
      this.#preview?.showGuides(point, point.findObject());
    }
  }

  /** A recorded measurement is drawn in the plane that it was drawn in. */
  #takeTaughtPlane(): void {
    const { planeNormal } = (isTutorialPlaying() && Services.tutorialModeService.getMouseClickAdditionalData()) || {};
    if (isPoint(planeNormal)) this.#points[0].planeNormal = new Vector3().copy(planeNormal as PlainPoint);
  }

  readonly #typedFirst = (value: number | undefined): void => {
    if (!this.#isInProgress) {
      if (this.#isComplete) this.#pending = value;
      return;
    }
    if (this.#mode === 'length') this.#typeLength(value, 0);
    else this.#takeTyped({ angle: value }, 0);
  };

  readonly #typedSecond = (value: number | undefined): void => {
    if (this.#isInProgress) this.#typeLength(value, 1);
  };

  #typeLength(value: number | undefined, label: number): void {
    if (value !== 0) this.#takeTyped({ length: value }, label);
  }

  #takeTyped(values: TypedValues, label: number): void {
    const { tutorialModeService: player } = Services;
    const labelId = this.#labels[label].getLabelId();
    // A learner who types where a click is asked for would measure something else than the lesson.
    if (isTutorialPlaying() && !player.canMeasureLabelBeUsed(labelId)) return;
    Object.assign(this.#typed, values);
    this.#showMeasurement();
    const value = values.length ?? values.angle;
    if (isTutorialPlaying() && value !== undefined) player.validateMeasurementValue(labelId, value);
  }

  #applyTyped(value: number, isRecorded: boolean): void {
    const { toolsAPI, tutorialModeService: player, tutorialRecordService: recorder } = Services;
    const points = this.#points;
    const label = this.#labels[0].getLabelId();
    const isLength = this.#mode === 'length';
    const change = { points, value, moveMode: this.#moveMode, appliesToObjects: this.#appliesToObjects };
    const isDone = applyTypedChange(change);
    this.hidePreview();
    if (!isDone) return;
    // What the pointer was on has moved away.
    this.#preview?.showPointer(undefined);
    if (isRecorded && recorder.getTutorialRecordingStatus()) {
      const { id, typeId, getName } = toolsAPI.Toolkit.resolveTool('measurements');
      const tool = [id, typeId, getName()] as const;
      recorder.recordMeasurementsPoints(...tool, 'measurements', this.#mode, points[0], points[1], points[2]);
      const [kind, purpose] = isLength ? ['Length', 'set Length'] : ['Angle', 'set Angle'];
      recorder.recordMeasureValueTypedIn(...tool, 'editObject', label, kind, value, purpose);
    }
    if (isTutorialPlaying()) player.validateMeasurementValue(label, value);
  }

  #storeDimension(): void {
    const { undoRedoLogService, eventManagerService } = Services;
    const owner = this.#owner;
    const vertexIds = this.#points.map(({ vertexId }) => vertexId);
    this.hidePreview();
    if (!owner) return;
    const usage = undoRedoLogService.beginActionForUndo('Dimensions');
    const { DIMENSION_POINT_COLOR, DIMENSION_LINE_COLOR, DIMENSION_TEXT_COLOR, DIMENSION_ARC_COLOR } = THREEkv;
    const colors = [DIMENSION_POINT_COLOR, DIMENSION_LINE_COLOR, DIMENSION_TEXT_COLOR, DIMENSION_ARC_COLOR] as const;
    const dimension = owner.createAndAddDimension(this.#mode, vertexIds, 0, this.#units, ...colors);
    usage.dimensionAdded({ _relatedObjectUUID: owner.uuid, uuid: dimension.uuid, name: dimension._name });
    usage.operationCompleted();
    eventManagerService.dimensionsAmountChanged();
    eventManagerService.undoRedoToolStrokesAmountChanged();
  }
}

Services.addFactory('measurementsService', () => new Measuring());
// Stored dimensions are to be readable before anybody measures.
Services.siteLoader.whenSiteLoaded(() => void Services.measurementsService);
