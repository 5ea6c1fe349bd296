/*
 * Keeps the light and shadow values that the panel shows, and writes them into the edited objects.
 * Switches and sliders commit through a control at the gate, whose `apply` first stores the value
 * in `values` and then calls the method that writes from there. The colour and target rows do
 * without such a control and finish at the gate themselves. Switching the lamp and choosing its
 * target concern the first object only, whereas the other settings go to all. `capture` and
 * `restore` treat the shown values and the objects' states as one, since the two can differ.
 */
import type { Mesh } from '../../../kernel/geometry/contracts';
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import { isTutorialPlaying, isTutorialRecorded } from '../../tools/tutorialGate';
import { normalizeHex } from '../../ui/widgets/colors';
import { type LightState, ORIGIN, readLightState, showLightSettings, writeLightState } from '../lightSource';
import type { Range } from './attributes';
import { CATEGORY, type MaterialGate, resetButton } from './materialGate';
import { createRow, type Handler, limitsOf, type Option, type Row, readColorChange, toNumber } from './panelRows';

const PICKER = { id: 'colorpickerlightcolor', label: 'Color', description: 'change material color' };

/** The light and shadow of the panel; they are those of the first object until they are changed. */
export interface LightValues {
  isLightSource: boolean;
  isLightSourceVisible: boolean;
  spotLightColor: string;
  lightTargetUUID: string;
  angle: number;
  intensity: number;
  penumbra: number;
  receiveShadow: boolean;
  castShadow: boolean;
}

/** What a stroke keeps: after a reset the panel shows other values than the objects hold. */
export interface LightSectionState {
  shown: LightValues;
  objects: LightState[];
}

type SpotName = 'angle' | 'intensity' | 'penumbra';
type ShadowName = 'receiveShadow' | 'castShadow';

const STANDARD: Readonly<LightValues> = {
  isLightSource: false,
  isLightSourceVisible: true,
  spotLightColor: '#ffffff',
  lightTargetUUID: ORIGIN,
  angle: 0.9,
  intensity: 1,
  penumbra: 0,
  receiveShadow: false,
  castShadow: false,
};

const SHADOW_NAMES = ['receiveShadow', 'castShadow'] as const;

function listTargets(objects: readonly Mesh[]): Option[] {
  // The edited objects are left out, so that a lamp is not offered itself as its target.
  const others = Services.threejsService.getAllRealObjects((other) => !objects.some((object) => object === other));
  return [
    { value: ORIGIN, label: text('material/sceneOrigin') },
    ...others.map(({ uuid, name }) => ({ value: uuid, label: name })),
  ];
}

/** The first object as a lamp; colour, cone and shadows go to all objects. */
export class LightSection {
  readonly values: LightValues;
  readonly lightTargets: readonly Option[];
  readonly lightRows: Row[];
  readonly shadowRows: Row[];
  readonly resetSettings: () => Promise<unknown>;
  readonly handlers: Record<string, Handler>;
  readonly #objects: readonly Mesh[];
  readonly #gate: MaterialGate;

  constructor(objects: readonly Mesh[], gate: MaterialGate) {
    // At least one object is required, because all starting values are read from the first.
    const [first] = objects;
    this.#objects = objects;
    this.#gate = gate;
    // Must come before `values`, as `#isTarget` searches this list. A stored target that is not in
    // it shows as the scene origin.
    this.lightTargets = listTargets(objects);
    this.values = {
      isLightSource: first.lightSource,
      isLightSourceVisible: first.lightSourceVisible,
      spotLightColor: first.lightSourceColor,
      lightTargetUUID: this.#isTarget(first.lightTargetUUID) ? first.lightTargetUUID : ORIGIN,
      ...first.lightParameters,
      receiveShadow: first.receiveShadow,
      castShadow: first.castShadow,
    };
    // The keys serve twice: their order is the order of the rows, and under the same names
    // `handlers` gives out each row's commit, for example `angleFinalized`.
    const light = {
      updateSource: this.#createSwitch('isLightSource', () => this.applyLightSourceToggle(), 'Object as light source'),
      updateVisibility: this.#createSwitch(
        'isLightSourceVisible',
        () => this.applyLightSourceVisibility(),
        'Light source object visible',
      ),
      updateTarget: this.#createTargetRow(),
      spotLightColorFinalized: this.#createColorRow(),
      angleFinalized: this.#createSlider('angle', [0.05, 1.57, 0.01], 'Cone size'),
      intensityFinalized: this.#createSlider('intensity', [0, 5, 0.05], 'Light Intensity'),
      penumbraFinalized: this.#createSlider('penumbra', [0, 1, 0.01]),
    };
    const shadow = {
      receiveShadowChanged: this.#createSwitch('receiveShadow', () => this.setShadowFlag('receiveShadow')),
      castShadowChanged: this.#createSwitch('castShadow', () => this.setShadowFlag('castShadow')),
    };
    this.lightRows = Object.values(light);
    this.shadowRows = Object.values(shadow);
    this.handlers = Object.fromEntries(
      Object.entries({ ...light, ...shadow }).map(([name, { commit }]) => [name, commit]),
    );
    this.resetSettings = gate.addButton(resetButton('lightResetDefaults', () => this.reset(), false));
  }

  /** Colour, cone and target stay in the objects until the lamp is switched on again. */
  reset(): void {
    Object.assign(this.values, STANDARD);
    // With `isLightSource` now false, this switches the lamp off and makes the surfaces of all
    // objects visible again. It does not write the shadow flags, so they follow separately.
    this.applyLightSourceToggle();
    for (const name of SHADOW_NAMES) this.setShadowFlag(name);
  }

  /**
   * The shown values are copied, since `values` is changed in place by later edits.
   */
  capture = (): LightSectionState => ({ shown: { ...this.values }, objects: this.#objects.map(readLightState) });

  restore({ shown, objects }: LightSectionState): void {
    Object.assign(this.values, shown);
    // States are matched to objects by position, so they must come from a `capture` of this same
    // section.
    for (const [at, mesh] of this.#objects.entries()) writeLightState(mesh, objects[at]);
  }

  applyLightSourceToggle(): void {
    const [first] = this.#objects;
    const { isLightSource, spotLightColor, lightTargetUUID, angle, intensity, penumbra } = this.values;
    // After a reset the object may still hold its old colour and cone while the panel shows the
    // standard ones. Writing the shown values before the lamp is switched on makes the two agree.
    if (isLightSource) {
      first.setObjectLightSourceColor(spotLightColor);
      first.setObjectLightTargetUUID(lightTargetUUID);
      first.setObjectLightSourceParameters({ angle, intensity, penumbra });
    }
    const target = Services.threejsService.getObjectByUUID(lightTargetUUID);
    Services.materialService.toggleObjectAsLightSource(first, isLightSource, target);
    // An object hidden while it was a lamp would otherwise stay hidden after it has stopped being
    // one.
    if (!isLightSource) {
      this.values.isLightSourceVisible = true;
      this.applyLightSourceVisibility();
    }
    Services.eventManagerService.refreshSceneGraph('lightToggle');
  }

  applyLightSourceVisibility(): void {
    this.#writeAll((mesh) => mesh.setObjectLightSourceVisible(this.values.isLightSourceVisible));
    Services.eventManagerService.refreshSceneGraph('lightToggle');
  }

  setLightTarget(uuid: string): void {
    const [first] = this.#objects;
    if (this.#isTarget(uuid)) this.values.lightTargetUUID = uuid;
    first.setObjectLightTargetUUID(uuid);
    showLightSettings(first);
  }

  setLightSourceColor(): void {
    this.#writeAll((mesh) => mesh.setObjectLightSourceColor(this.values.spotLightColor));
  }

  setLightParameter(name: SpotName): void {
    // Only the named value is replaced and the rest is each mesh's own: setting `angle` to 0.5
    // leaves an intensity of 3 on one object and of 1 on another.
    this.#writeAll((mesh) =>
      mesh.setObjectLightSourceParameters({ ...mesh.lightParameters, [name]: this.values[name] }),
    );
  }

  setShadowFlag(name: ShadowName): void {
    for (const mesh of this.#objects) mesh[name] = this.values[name];
  }

  #isTarget = (uuid: string): boolean => this.lightTargets.some(({ value }) => value === uuid);

  /**
   * The settings are shown anew for each mesh right after its write, so callers need only say what
   * to write.
   */
  #writeAll(write: (mesh: Mesh) => void): void {
    for (const mesh of this.#objects) {
      write(mesh);
      showLightSettings(mesh);
    }
  }

  #createSwitch(name: 'isLightSource' | 'isLightSourceVisible' | ShadowName, apply: () => void, label?: string): Row {
    const change = this.#gate.addControl({
      read: () => ({ [name]: this.values[name] }),
      apply: (values) => {
        // Stored first, because the methods behind `apply` take no value and read it from
        // `values`.
        this.values[name] = Boolean(values[name]);
        apply();
      },
      labels: label ? { [name]: label } : undefined,
    });
    // A hidden surface can be shown again also where the lamp is another object's.
    const isShown = () => name !== 'isLightSourceVisible' || this.values.isLightSource || !this.values[name];
    return createRow({
      kind: 'switch',
      name,
      parameters: [name],
      read: () => ({ value: this.values[name], isShown: isShown() }),
      commit: ({ value }) => change({ [name]: Boolean(value) }),
    });
  }

  #createSlider(name: SpotName, range: Range, label?: string): Row {
    // The present value goes along as the fallback for input that gives no number.
    const take = (given: unknown) => toNumber(given, range, this.values[name]);
    // Shared by the preview and the gate's control, so dragging and committing write in the same
    // way.
    const apply = (given: unknown) => {
      this.values[name] = take(given);
      this.setLightParameter(name);
    };
    const change = this.#gate.addControl({
      read: () => ({ [name]: this.values[name] }),
      apply: (values) => apply(values[name]),
      labels: label ? { [name]: label } : undefined,
      writesBack: true,
    });
    return createRow({
      kind: 'slider',
      name,
      parameters: [name],
      ...limitsOf(range),
      read: () => ({ value: this.values[name], isShown: this.values.isLightSource }),
      preview: ({ value }) => apply(value),
      commit: ({ value }) => change({ [name]: take(value) }),
    });
  }

  #createColorRow(): Row {
    /** While another colour is tried: each lamp may have had one of its own. */
    let before: LightSectionState | undefined;
    const apply: Handler = ({ value }) => {
      this.values.spotLightColor = normalizeHex(String(value)) ?? this.values.spotLightColor;
      this.setLightSourceColor();
    };
    return createRow({
      kind: 'color',
      name: 'spotLightColor',
      buttonId: PICKER.id,
      read: () => ({ value: this.values.spotLightColor, isShown: this.values.isLightSource }),
      preview: (event) => {
        if (event.value === this.values.spotLightColor) return;
        // Taken once, before the first colour is tried, and kept through the following previews.
        before ??= this.capture();
        // Going back to the colour shown at first restores every object instead of painting them
        // all. Say the first lamp is #ff0000 and the second #0000ff: trying #00ff00 paints both,
        // and returning to #ff0000 gives the second its #0000ff back.
        if (event.value !== before.shown.spotLightColor) return apply(event);
        this.restore(before);
        before = undefined;
      },
      commit: (event) => {
        // The previews have already put the new colour into the objects, so the comparison below
        // needs their state from before. Without a preview, that state has to be captured ahead of
        // `apply`.
        const { objects } = before ?? this.capture();
        before = undefined;
        apply(event);
        // Objects that are no light source do not count: if only they had another colour, nothing
        // is finished at the gate.
        const isNew = ({ lightSource, lightSourceColor }: LightState) =>
          lightSource && lightSourceColor !== this.values.spotLightColor;
        if (objects.some(isNew)) this.#gate.finishColor(PICKER, readColorChange(event));
      },
    });
  }

  #createTargetRow(): Row {
    const { tutorialModeService: player } = Services;
    // True only while a playing tutorial waits for a target to be chosen.
    const isAsked = () => isTutorialPlaying() && player.isObjectReferenceChangeAvailable();
    // Marks a copy, because the options in `lightTargets` are shared by all reads while the
    // selection and the tutorial's step change.
    const mark = (option: Option) => ({
      ...option,
      selected: option.value === this.values.lightTargetUUID,
      highlighted: isAsked() && option.value === player.getAvailableReferenceObjectUUID(),
    });
    return createRow({
      kind: 'select',
      name: 'target',
      read: () => ({
        value: this.values.lightTargetUUID,
        options: this.lightTargets.map(mark),
        isShown: this.values.isLightSource,
      }),
      // While a tutorial plays without asking for a target, the present one is committed in place
      // of the chosen one. `isAsked` is evaluated here, before the change can move the tutorial
      // on.
      commit: ({ value }) =>
        this.#changeTarget(isTutorialPlaying() && !isAsked() ? this.values.lightTargetUUID : String(value), isAsked()),
    });
  }

  #changeTarget(uuid: string, isAsked: boolean): void {
    const { tool } = this.#gate;
    if (isTutorialRecorded()) {
      Services.tutorialRecordService.recordReferenceObjectChange(
        tool.id,
        tool.typeId,
        tool.getName(),
        uuid,
        CATEGORY,
        true,
      );
    }
    this.setLightTarget(uuid);
    this.#gate.finish();
    // The tutorial checks the choice last, when the target is set and the gate has finished.
    if (isAsked) Services.tutorialModeService.validateObjectReference(uuid);
  }
}
