/*
 * Turns what the user sets in the Align panel into moves of the selection. In position mode each
 * change aligns at once; for angle and plane the offset is only kept until apply is pressed. User
 * input mostly passes through inTurn, then a tutorial check, then the change itself, then the
 * recording. The object `stored` holds the last settled values, which serve as the previous ones
 * in a recording and as the ones to return to, so it is updated only after the recording.
 * Tutorials read and write the panel through the callbacks given to followTutorial.
 */
import { Vector3 } from 'three';
import { GEOM_TOLERANCE } from '../../../kernel/base/constants';
import type { PlainPoint } from '../../../kernel/geometry/contracts';
import type { ParameterValues } from '../../../kernel/tutorial/steps';
import { Services } from '../../core/services';
import { inTurn } from '../../core/turns';
import { makeSelectionWait } from '../../tools/selectionToCome';
import type { Tool } from '../../tools/tool';
import { isTutorialAtWork, isTutorialPlaying, performGated } from '../../tools/tutorialGate';
import { followTutorial, isAwaited, type TutorialFollower, type TutorialPanel } from '../../tools/tutorialSettings';
import {
  AXES,
  type AxisFields,
  makeAxisField,
  pickTyped,
  readValues,
  ShownUnit,
  setLimits,
  showValues,
  showWhatHolds,
  type TypedAxes,
} from '../../transform/axisFields';
import type { ExpectedParameters } from '../../tutorials/tutorialModeService';
import type { AxisValues } from '../../ui/controls/axisInputs';
import { BoxChoice } from '../boxChooser';
import { leaveTool } from '../standingPanel';
import { applyAlignment } from './applyAlignment';
import { type AlignMode, DEFAULTS, ElementChoice } from './elementChoice';

/** What a recording needs to know of the panel to undo a step. */
export interface AlignParameters {
  activeMode: AlignMode;
  /** "grid", or the uuid of an object. */
  reference: string;
  layer: string;
  position: string;
  /** As the fields show them. */
  x: string;
  y: string;
  z: string;
}

/**
 * Texts with two decimals, the form in which #describe writes the fields, so that the two can be
 * compared.
 */
const NO_OFFSET = { x: '0.00', y: '0.00', z: '0.00' };
const CATEGORY = 'adjustPosition';

export const makeAlignParameters = (): AlignParameters => ({
  activeMode: 'position',
  reference: 'grid',
  layer: 'bottom',
  position: 'center',
  ...NO_OFFSET,
});

/**
 * Looked up at each call rather than held, so it always gives the service currently registered.
 */
const engine = () => Services.objectTransformationsService;

/**
 * Keeps undefined apart from text; String alone would turn a missing value into the word
 * 'undefined'.
 */
const toText = (value: unknown) => (value === undefined ? undefined : String(value));

/** The panel of the tool Align: by boxes at once, by edges or a plane when the user applies it. */
export class AlignPanel extends ElementChoice implements TutorialPanel {
  isTutorialPlaying = isTutorialPlaying();
  readonly blockedByTutorialsFeatures: Record<string, boolean> = { reference: false };
  readonly blockedByTutorialsButtons: Record<string, boolean> = {
    originSelection: false,
    referenceSelection: false,
    changePickingMode: false,
    applyAlign: false,
    enableIndividualAlignment: false,
  };

  positionAnglePlaneMode: AlignMode = 'position';
  /**
   * These three follow positionAnglePlaneMode and are set together with it in #showMode; setting
   * one alone would let them disagree.
   */
  isPosition = true;
  isAngle = false;
  isPlane = false;

  /**
   * A click waits for its turn, so an alignment does not start in the middle of another change.
   * The clicked argument names the row, layer or position.
   */
  readonly place = new BoxChoice('layer', 'position', (clicked) => void inTurn(() => this.#alignChanged(clicked)));
  references = engine().getAlignReferences();
  reference = 'grid';
  multipleObjectsNow = Services.threejsService.getSelectedObjects().length > 1;
  /** Each object by itself, so that their middles meet. */
  separatedAlignForMultipleObjects = false;
  readonly axisData: AxisFields;

  /** Of edges and planes, in millimetres: it waits for the user to apply it. */
  readonly #offset = new Vector3();
  /**
   * While this answers true the fields are left as they are; the callback fills them afterwards.
   */
  readonly #awaitsSelection = makeSelectionWait(() => this.#showOffset());
  /** What was typed last, as a step of a tutorial names it. */
  #typed: Record<string, unknown> = { ...NO_OFFSET };
  readonly #tutorial: TutorialFollower;

  constructor(
    private readonly tool: Tool,
    private readonly stored: AlignParameters,
  ) {
    super();
    const unit = new ShownUnit('align');
    const make = (id: 'x' | 'y' | 'z') =>
      makeAxisField(id, { unit, mode: 'align', value: 0, min: 0, max: 0, available: true, checkboxDisabled: true });
    this.axisData = { x: make('x'), y: make('y'), z: make('z') };
    // Gives the fields their real limits in place of the zeros above, so it has to follow their
    // creation.
    this.followUnits();
    // In a tutorial the panel starts from fixed defaults, whatever is selected. Otherwise it
    // starts at the place nearest to where the selection already stands. The caller's object is
    // filled in place in both cases.
    if (isTutorialAtWork()) {
      Object.assign(stored, makeAlignParameters());
    } else {
      const { layer, position } = engine().detectClosestAlignPointForSelectedObjects();
      this.place.show(layer, position);
      Object.assign(stored, { ...makeAlignParameters(), layer, position });
    }
    this.#showOffset();
    // The offset depends on the place chosen above, so x, y and z are added last, replacing the
    // zeros of the defaults.
    Object.assign(stored, this.#readFields());
    this.#tutorial = followTutorial({
      model: this,
      groups: { offset: ['x', 'y', 'z'] },
      read: () => this.#readParameters(),
      write: (values) => this.#writeParameters(values),
      played: () => this.#playParameters(),
      mark: (expected) => this.#mark(expected),
    });
  }

  /**
   * The tutorial is stopped first, so it no longer follows the panel while picking ends and the
   * marks are removed.
   */
  close(): void {
    this.#tutorial.stop();
    this.stopPicking();
    this.elements.close();
  }

  /**
   * Converts only the limits and the shown numbers; the offset itself is held in millimetres and
   * does not change.
   */
  followUnits(): void {
    setLimits(this.axisData, engine().getTransformationConstraints('align'), new ShownUnit('align'));
    this.#showOffset();
  }

  followSelection(): void {
    this.followObjects();
    this.multipleObjectsNow = Services.threejsService.getSelectedObjects().length > 1;
    // Separate alignment has no meaning for one object, and left on it would take effect again
    // with the next larger selection.
    if (!this.multipleObjectsNow) this.separatedAlignForMultipleObjects = false;
    this.resetElements();
    this.#showOffset();
  }

  /** A reference that is gone leaves the grid, and nothing moves. */
  followObjects(): void {
    this.references = engine().getAlignReferences();
    // Compared by value with the new list, so a reference that still exists survives the refresh.
    if (!this.references.some(({ value }) => value === this.reference)) this.reference = 'grid';
  }

  followChanges = (): void => {
    this.forgetMovedElements();
    this.#showOffset();
  };

  readonly submitForm = (event: Event): void => event.preventDefault();
  readonly closeCallback = (): Promise<void> => leaveTool(this.tool, 'Align');

  /** A panel that is unfolded while another tool pauses for it takes over again. */
  readonly onMaximize = (): void => {
    const { dynamicTransform, toggleTool } = Services.toolsAPI;
    if (dynamicTransform.chosenAndActive() && !dynamicTransform.isPaused())
      void toggleTool(this.tool.typeId, this.tool.id);
  };

  readonly changeMode = ({ currentTarget }: Event): void => {
    // The mode is the name of the button. Another element, an unknown name or the mode already
    // shown ends the call without effect.
    const name = currentTarget instanceof HTMLButtonElement && currentTarget.name;
    const mode = (['position', 'angle', 'plane'] as const).find((one) => one === name);
    if (!mode || mode === this.positionAnglePlaneMode) return;
    const previous = this.positionAnglePlaneMode;
    // Only shown for now, because the tutorial check reads the mode from the panel. The picked
    // elements and the offset are cleared in #switchMode, once the check has passed.
    this.#showMode(mode);
    if (!this.#tutorial.check()) return;
    this.#record({ positionAnglePlaneMode: mode }, { positionAnglePlaneMode: previous }, 'alignObject', {
      positionAnglePlaneMode: 'Align mode',
    });
    this.#switchMode(mode);
  };

  readonly axisValuesChanged = async (typed: AxisValues): Promise<void> => {
    // Taken from the fields before waiting, since another change whose turn comes first may
    // rewrite them.
    const changed = pickTyped(this.axisData, typed);
    await inTurn(() => this.#takeTyped(changed));
    // Runs even if the typed values were refused or changed nothing, so the fields return to what
    // really holds.
    showWhatHolds(this.axisData);
  };

  #takeTyped(typed: TypedAxes): void {
    const unit = new ShownUnit('align');
    // In angle and plane mode this is the live offset vector, hence the new vector below, which
    // can be changed without touching it.
    const before = this.#findOffset();
    const offset = new Vector3().copy(readValues(this.axisData, typed, before, unit));
    // Typing the value that is there already is no step: nothing moves, and nothing is counted or
    // recorded.
    if (offset.equals(before)) return;
    // A lesson compares with what the axes were just now: other settings move them too.
    this.#typed = this.#describeTyped(before);
    this.#tutorial.accept();
    this.#typed = this.#describeTyped(offset);
    if (!this.#tutorial.check()) return;
    this.#takeOffset(offset);
    // Typed offsets of edges and planes are not recorded here; they go into the recording with the
    // alignment when it is applied.
    if (!this.isPosition) return;
    this.#count('axisBoxes');
    // The fields are read again after the move, so the recording has the offset as it turned out,
    // with `stored` still holding the one before.
    this.#record(this.#readFields(), { ...this.stored });
    Object.assign(this.stored, this.#readFields());
  }

  readonly referenceChanged = (): void => void inTurn(() => this.#takeReference());

  #takeReference(): void {
    // Held in a constant, so the report and the recording name the reference that was chosen, even
    // if the field is set back meanwhile.
    const { reference } = this;
    void performGated({
      isExpected: (player) => player.isObjectReferenceChangeAvailable(),
      giveBack: () => {
        this.reference = this.stored.reference;
      },
      perform: () => this.#alignNow(),
      report: (player) => player.validateObjectReference(reference),
      record: (recorder) =>
        recorder.recordReferenceObjectChange(this.tool.id, this.tool.typeId, this.tool.getName(), reference, CATEGORY),
    });
    this.#count('referencePick');
    Object.assign(this.stored, { reference: this.reference, ...this.#readFields() });
  }

  readonly toggleIndividualAlignment = (): void => {
    // Switching off goes straight to the alignment; switching on is a button press that a tutorial
    // can ask for and a recording keeps.
    if (this.separatedAlignForMultipleObjects) void inTurn(() => this.#alignSeparately(false));
    else this.enableIndividualAlignment();
  };

  readonly enableIndividualAlignment = (): void => {
    const press = () =>
      this.press(
        'enableIndividualAlignment',
        () => this.#alignSeparately(true),
        (recorder) =>
          recorder.recordPressToolButton(
            'enableIndividualAlignment',
            'Merge objects centers',
            'merge centers of selected objects',
            CATEGORY,
          ),
      );
    void inTurn(press);
  };

  readonly optionsChanged = (): void => {
    // A refused change of the options is not applied to what is shown.
    if (this.#tutorial.check()) this.applyOptions();
  };

  readonly applyAlign = (): void => {
    const apply = () =>
      performGated({
        isExpected: (player) => player.isButtonPressAvailable('applyAlign'),
        perform: () => this.#apply(),
        report: (player) => player.validateButtonPress('applyAlign'),
      });
    // Whether it can be applied is asked when the turn comes, not at the click, as an earlier
    // change in the queue may have reset the picked elements.
    void inTurn(() => this.canApply && !this.isPosition && apply());
  };

  /**
   * Plays a step of a tutorial without the gate that a user's choice has to pass, then reports the
   * reference as if it had been chosen.
   */
  playReference(kind: 'object' | 'grid', uuid: string): void {
    this.reference = kind === 'grid' ? 'grid' : uuid;
    this.#alignNow();
    Services.tutorialModeService.validateObjectReference(this.reference);
    Object.assign(this.stored, { reference: this.reference, ...this.#readFields() });
  }

  /** Shows the parameters of an undone recording; nothing moves. */
  restore(parameters: AlignParameters): void {
    // Comes first because switching the mode clears the offset and the picked elements. An
    // unchanged mode is left alone, so that what was picked stays.
    if (parameters.activeMode !== this.positionAnglePlaneMode) this.#switchMode(parameters.activeMode);
    this.reference = parameters.reference;
    this.place.show(parameters.layer, parameters.position);
    Object.assign(this.stored, parameters);
    this.#showOffset();
  }

  /** The options go back as well, which a lesson would hold against the learner's next choice. */
  protected override resetElements(): void {
    super.resetElements();
    // Takes the reset options as the tutorial's new starting point.
    this.#tutorial.accept();
  }

  /**
   * Changes only what the panel shows; picked elements, offset and `stored` remain until
   * #switchMode.
   */
  #showMode(mode: AlignMode): void {
    this.positionAnglePlaneMode = mode;
    this.isPosition = mode === 'position';
    this.isAngle = mode === 'angle';
    this.isPlane = mode === 'plane';
  }

  #switchMode(mode: AlignMode): void {
    this.#showMode(mode);
    this.stored.activeMode = mode;
    // An offset set for one mode is not carried into the next. It is cleared before the fields are
    // shown again.
    this.#offset.set(0, 0, 0);
    this.resetElements();
    this.#showOffset();
  }

  get #target() {
    // Worked out anew at each reading, so it follows a reference object or a choice of place that
    // has changed in between. The word 'grid' becomes undefined for the service.
    return {
      reference: engine().getAlignReference(this.reference === 'grid' ? undefined : this.reference),
      point: engine().resolveAlignPoint(this.place.layer, this.place.position),
    };
  }

  /** Answers whether something has moved. */
  #alignNow(offset?: Vector3): boolean {
    const { reference, point } = this.#target;
    const objects = [...Services.threejsService.getSelectedObjects()];
    // Cloned because the alignment may change the position vectors in place, which would make the
    // comparison below find no movement.
    const before = objects.map(({ position }) => position.clone());
    // A typed offset moves the selection as a whole, even when separate alignment is on.
    engine().alignSelectedObjects(reference, point, offset, !offset && this.separatedAlignForMultipleObjects);
    this.#showOffset();
    // One object moved by more than the tolerance is enough; smaller differences count as
    // rounding. With nothing selected the answer is false.
    return objects.some(({ position }, at) => position.distanceTo(before[at]) > GEOM_TOLERANCE);
  }

  #alignChanged(clicked: string): void {
    if (!this.#tutorial.check()) return;
    const hasMoved = this.#alignNow();
    this.#count('alignBoxes');
    // Suppose 'bottom' was stored and is clicked again, and the selection moves: the previous
    // layer is then passed as undefined, so old and new differ. If nothing moved, both are
    // 'bottom'.
    const { layer, position } = this.place;
    // A place that was lit already is a step, too, when the selection stood elsewhere.
    this.#record({ layer, position }, { ...this.stored, ...(hasMoved && { [clicked]: undefined }) });
    Object.assign(this.stored, { layer, position, ...this.#readFields() });
  }

  /**
   * Aligns in both directions, so switching off brings the objects under the common alignment
   * again.
   */
  #alignSeparately(isOn: boolean): void {
    this.separatedAlignForMultipleObjects = isOn;
    this.#alignNow();
    Services.usageMonitor.toolConfigured(this.tool, 'individualAlign', isOn, 'toolUI');
  }

  /** How far the selection is from being aligned, in millimetres; of edges and planes, how far it shall be. */
  #findOffset(): PlainPoint {
    // This is the vector itself, not a copy, so callers must not change what they get.
    if (!this.isPosition) return this.#offset;
    const { reference, point } = this.#target;
    const { center } = Services.mainService.getSurroundingBox();
    return engine().computeAlignOffsetForPosition(center, reference, point);
  }

  #showOffset(): void {
    // Nothing is written while the selection is still awaited, when the offset would belong to the
    // old one.
    if (!this.#awaitsSelection()) showValues(this.axisData, this.#findOffset(), new ShownUnit('align'));
  }

  #takeOffset(offset: Vector3): void {
    // In position mode the objects move and the offset is then measured anew; otherwise the number
    // is only kept.
    if (this.isPosition) this.#alignNow(offset);
    else this.#offset.copy(offset);
    this.#showOffset();
  }

  /** Lessons compare these texts, so that a zero must have no minus. */
  #describe({ x, y, z }: PlainPoint): Record<'x' | 'y' | 'z', string> {
    const { show } = new ShownUnit('align');
    // A shown value of -0.001 becomes '-0.00' at first; as a number that is minus zero, and
    // toFixed writes it as '0.00'. A value of 1.239 simply gives '1.24'.
    const write = (value: number) => Number(show(value).toFixed(2)).toFixed(2);
    return { x: write(x), y: write(y), z: write(z) };
  }

  /**
   * In position mode these are texts in the shown unit, otherwise plain numbers in millimetres.
   * #playParameters has to undo the same difference.
   */
  #describeTyped = ({ x, y, z }: PlainPoint) => (this.isPosition ? this.#describe({ x, y, z }) : { x, y, z });
  #readFields = () => this.#describe(this.#findOffset());

  /**
   * The axes come from what was typed last, not from the present offset, as that also changes when
   * the place or the reference does.
   */
  #readParameters(): ParameterValues {
    const { positionAnglePlaneMode, translate, swapOrigin, swapReference, localOffset } = this;
    const { layer, position } = this.place;
    return {
      positionAnglePlaneMode,
      layer,
      position,
      translate,
      swapOrigin,
      swapReference,
      localOffset,
      ...this.#typed,
    };
  }

  #writeParameters({ layer, position, positionAnglePlaneMode, x, y, z, ...options }: ParameterValues): void {
    this.place.show(toText(layer), toText(position));
    if (positionAnglePlaneMode) this.#showMode(positionAnglePlaneMode as AlignMode);
    // An axis the step does not mention keeps its last value. The names left over in options, such
    // as translate, are set on the panel under the same name.
    for (const [id, value] of Object.entries({ x, y, z })) if (value !== undefined) this.#typed[id] = value;
    Object.assign(this, options);
  }

  /** Auto-play has written the step's values. */
  #playParameters(): void {
    const expected = Services.tutorialModeService.getAvailableParameters() ?? {};
    const isAsked = (...names: string[]) => names.some((name) => isAwaited(expected, name));
    // The mode goes first, because switching clears the offset that the axes may set further down.
    if (isAsked('positionAnglePlaneMode')) this.#switchMode(this.positionAnglePlaneMode);
    if (isAsked('layer', 'position')) this.#alignNow();
    if (isAsked('x', 'y', 'z')) {
      const { read } = new ShownUnit('align');
      // Starts from the present offset, measured after any alignment above, so axes the step does
      // not ask for keep their value.
      const offset = new Vector3().copy(this.#findOffset());
      for (const id of AXES) {
        // In position mode the step names a text in the shown unit, which has to be converted; for
        // edges and planes the number is in millimetres already.
        if (isAsked(id)) offset[id] = this.isPosition ? read(Number(this.#typed[id])) : Number(this.#typed[id]);
      }
      this.#takeOffset(offset);
    }
    this.applyOptions();
    Object.assign(this.stored, { layer: this.place.layer, position: this.place.position, ...this.#readFields() });
  }

  #mark(expected: ExpectedParameters): void {
    const { tutorialModeService: player } = Services;
    const isPlaying = isTutorialPlaying();
    const lists = { swapOrigin: this.swapOriginOptions, swapReference: this.swapReferenceOptions };
    const rows = { layer: this.place.layers, position: this.place.positions, ...lists };
    for (const [name, options] of Object.entries(rows)) {
      // An option is lit only if the step awaits this parameter and this very value; all others
      // are put out in the same pass.
      for (const option of options)
        option.highlighted = isAwaited(expected, name) && expected[name].value === option.value;
    }
    const blocked = this.blockedByTutorialsFeatures;
    this.place.isLayerLocked = blocked['layer'];
    this.place.isPositionLocked = blocked['position'];
    const isReferenceAsked = isPlaying && player.isObjectReferenceChangeAvailable();
    // While a tutorial plays, the reference is blocked unless the step asks for it; without a
    // tutorial it is free.
    blocked['reference'] = isPlaying && !isReferenceAsked;
    // When a reference is asked for but no object is named, the grid is meant. With undefined no
    // entry matches, so all lights go out.
    const asked = isReferenceAsked ? (player.getAvailableReferenceObjectUUID() ?? 'grid') : undefined;
    for (const reference of this.references) reference.highlighted = reference.value === asked;
    this.references = [...this.references];
    for (const id of AXES) {
      // While a tutorial plays only the awaited axes accept input. The notice below comes after
      // both flags are set, so the field is told of them together.
      this.axisData[id].disabledByTutorial = isPlaying && !isAwaited(expected, id);
      this.axisData[id].isTutorialMode = isPlaying;
      this.axisData[id].externalChangeHappened.call(undefined);
    }
  }

  #record(values: ParameterValues, previous: ParameterValues, category = CATEGORY, labels?: Record<string, string>) {
    const { tutorialRecordService: recorder } = Services;
    // Asked here, so callers can record without knowing whether a recording runs. The selection is
    // registered first, as the step depends on it.
    if (!recorder.getTutorialRecordingStatus()) return;
    recorder.registerSelectionChangeIfNeeded();
    recorder.recordToolParameterChange(this.tool.id, this.tool.getName(), category, values, previous, labels);
  }

  #count(feature: string): void {
    Services.usageMonitor.toolFeatureUsed(this.tool, feature, 'toolUI');
  }

  #apply(): void {
    const mode = this.positionAnglePlaneMode;
    if (mode === 'position') return;
    const { swapOrigin, swapReference, translate, localOffset } = this;
    const options = { mode, offset: this.#offset, isOffsetLocal: localOffset, translates: translate };
    // When nothing could be aligned the picked elements and the offset remain, so the user can
    // correct them and apply again.
    if (!applyAlignment(this.elements, options)) return;
    const { tutorialRecordService: recorder } = Services;
    if (recorder.getTutorialRecordingStatus()) {
      const { origin, reference } = this.elements.records;
      const chosen = { swapOrigin, swapReference, translate, localOffset };
      recorder.registerSelectionChangeIfNeeded();
      // Recorded before the reset, which empties the element records and the options. The offset
      // is cloned because the same vector is set to zero just below.
      recorder.recordAnglePlaneAlign(mode, DEFAULTS, chosen, origin, reference, this.#offset.clone());
    }
    // What was applied is used up: without this a second press would begin with the old offset.
    this.#offset.set(0, 0, 0);
    this.resetElements();
    this.#showOffset();
  }
}
