import { Vector3 } from 'three';
import { LEAST_LENGTH } from '../../kernel/base/numbers';
import type { PlainPoint } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';
import { inTurn } from '../core/turns';
import { makeSelectionWait } from '../tools/selectionToCome';
import { isTutorialAtWork } from '../tools/tutorialGate';
import {
  AXES,
  type AxisFields,
  makeAxisField,
  pickTyped,
  readValues,
  ShownUnit,
  setAvailability,
  setLimits,
  showValues,
  showWhatHolds,
  type TypedAxes,
} from '../transform/axisFields';
import { borrowOptions } from '../transform/exactTransformation';
import type { AxisId } from '../ui/controls/axisInputs';
import { letDragsPass } from '../ui/letDragsPass';

const SUBSCRIBER = 'behaviors/selectionDetailsBehavior';

type Mode = 'move' | 'scale';

/** Where the selection stands by its bottom, or how large it is. */
function readSelection(mode: Mode): PlainPoint {
  const box = Services.mainService.getSurroundingBox();
  return mode === 'scale' ? box.size() : new Vector3(box.center.x, box.min.y, box.center.z);
}

/** One row of three fields. */
class DetailsRow {
  readonly #mode: Mode;
  readonly axisData: AxisFields;

  constructor(mode: Mode) {
    this.#mode = mode;
    const unit = new ShownUnit(mode);
    const make = (id: AxisId) => makeAxisField(id, { unit, mode, value: 0, min: 0, max: 0, available: true });
    this.axisData = { x: make('x'), y: make('y'), z: make('z') };
    this.updateLimits();
  }

  refresh(): void {
    const { x, y, z } = Services.mainService.getSurroundingBox().size();
    const least = LEAST_LENGTH;
    if (this.#mode === 'scale')
      setAvailability(this.axisData, { x: x > least, y: y > least, z: z > least }, this.#mode);
    showValues(this.axisData, readSelection(this.#mode), new ShownUnit(this.#mode));
  }

  updateLimits(): void {
    const limits = Services.objectTransformationsService.getTransformationConstraints(this.#mode);
    setLimits(this.axisData, limits, new ShownUnit(this.#mode));
  }

  openTransformationSidebar = (): void => {
    const command = this.#mode === 'move' ? 'transformationMove' : 'transformationScale';
    Services.commandsManager.tryUseCommand(command, 'positionSizePanel');
  };

  /** What is typed right after a copy is meant for that; the other fields are as they are then. */
  axisValuesChanged = async (typed: Required<TypedAxes>): Promise<void> => {
    const changed = pickTyped(this.axisData, typed);
    const { isObjectSelected } = Services.threejsService;
    await inTurn(() => isObjectSelected() && this.#apply(changed));
    if (!isObjectSelected()) return;
    this.refresh();
    showWhatHolds(this.axisData);
  };

  /** Works on the plain box of the selection, whatever the tool in use has set. */
  #apply(typed: TypedAxes): void {
    const current = readSelection(this.#mode);
    const values = readValues(this.axisData, typed, current, new ShownUnit(this.#mode));
    if (AXES.every((id) => values[id] === current[id])) return;
    const { mainService, objectTransformationsService, eventManagerService } = Services;
    const controller = mainService.getTransformations();
    const giveBack = borrowOptions(controller, this.#mode);
    try {
      controller.offsetPivotPosition(new Vector3(0, this.#mode === 'move' ? -1 : 0, 0));
      objectTransformationsService.applyTypedValues(values, this.#mode);
    } finally {
      giveBack();
      mainService.updateHolder();
    }
    eventManagerService.objectTransformedFromDetailsPanel();
  }
}

/** The fields for place and size of the selection, in the right panel. */
class SelectionDetails {
  readonly #container: HTMLElement;
  readonly #position = new DetailsRow('move');
  readonly #size = new DetailsRow('scale');
  readonly #model = { isVisible: false, axisPositionData: this.#position, axisScaleData: this.#size };
  readonly #awaitsSelection = makeSelectionWait(() => this.refresh());
  isWanted = false;

  constructor(container: HTMLElement) {
    this.#container = container;
  }

  async show(): Promise<void> {
    await Services.templatesManager.render(this.#container, 'ui/selection-details-section.html', this.#model);
  }

  refresh = (): void => {
    const { threejsService, toolsAPI } = Services;
    const { dynamicTransform, complexTransform } = toolsAPI;
    const isBlocked =
      toolsAPI.isBasicTransformationsBlocked() ||
      complexTransform.chosen() ||
      toolsAPI.activeToolId() === 'reshape' ||
      (dynamicTransform.chosen() && !dynamicTransform.isPaused());
    const isUsable = this.isWanted && !isBlocked && !isTutorialAtWork();
    if (isUsable && this.#awaitsSelection()) return;
    this.#model.isVisible = isUsable && threejsService.isObjectSelected();
    if (!this.#model.isVisible) return;
    this.#position.refresh();
    this.#size.refresh();
  };

  updateLimits = (): void => {
    this.#position.updateLimits();
    this.#size.updateLimits();
    this.refresh();
  };
}

Services.behaviorsManager.registerBehavior('selectionDetailsBehavior', {
  dependencies: ['eventManagerService', 'rendererService'],
  attach(container, events, { rendererContainer }) {
    const details = new SelectionDetails(container);
    letDragsPass(container, rendererContainer);
    const { ApplicationTools, Central, Preferences, Transformation, Tutorial } = events;
    Preferences.ShowPositionSizeChanged.subscribeAndReproduceLatestNow((isWanted) => {
      details.isWanted = isWanted === true;
      details.refresh();
    }, SUBSCRIBER);
    for (const signal of [Preferences.GridDimensionChanged, Preferences.UnitsChanged, Central.OrientationChanged]) {
      (signal as typeof Central.OrientationChanged).subscribe(details.updateLimits, SUBSCRIBER);
    }
    ApplicationTools.StateChanged.subscribe(details.refresh, SUBSCRIBER);
    Central.RegionSelectionChanged.subscribe(details.refresh, SUBSCRIBER);
    Central.SelectedObjectsLengthChanged.subscribe(details.refresh, SUBSCRIBER);
    Transformation.ObjectTransformationRunning.subscribe(details.refresh, SUBSCRIBER);
    Transformation.ObjectTransformationCompleted.subscribe(details.refresh, SUBSCRIBER);
    Tutorial.TutorialRecordingStatusChanged.subscribe(details.refresh, SUBSCRIBER);
    Tutorial.TutorialPlayingStatusChanged.subscribe(details.refresh, SUBSCRIBER);
    details.show().catch(globalThis.reportAppError);
  },
});
