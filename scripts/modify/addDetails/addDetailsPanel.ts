import { DEFAULT_SETTINGS, type DetailSettings, type SnapSettings } from '../../../kernel/details/contracts';
import { Services } from '../../core/services';
import { warn } from '../../core/texts';
import { HeldSettings } from '../../tools/heldSettings';
import type { Tool } from '../../tools/tool';
import { createPanelMembers } from '../../tools/toolPanel';
import { lockFieldsForTutorial } from '../../tools/tutorialGate';
import { followTutorial } from '../../tools/tutorialSettings';
import { findVisibleControls, PARAMETERS } from './parameters';

const LIMITS = {
  minStepSize: { min: 0, max: 100, decimals: 1 },
  minAngleStep: { min: 1, max: 360 },
  offsetValue: { min: 0, max: 100, decimals: 1, isLength: true },
  segmentsAmountValue: { min: 1, max: 50 },
};

const SNAP_NAMES = ['snapToGuides', 'snapToVertices', 'snapToProfiles'] as const;
const FIRST_SNAP_SETTINGS: SnapSettings = { snapToGuides: true, snapToVertices: true, snapToProfiles: true };

/** The panel of one use of the tool: every change reaches the engine at once. */
export class AddDetailsPanel {
  readonly model;
  readonly #held = new HeldSettings<DetailSettings & Record<string, unknown>>({ ...DEFAULT_SETTINGS }, LIMITS);
  readonly #describe: () => ReturnType<typeof findVisibleControls>;
  readonly #tutorial;
  #settings = this.#held.read();

  constructor(tool: Tool, isMeshSelected: boolean, hadSelectedEdges: boolean) {
    this.#describe = () => findVisibleControls(this.#held.read(), isMeshSelected, hadSelectedEdges);
    this.model = {
      ...createPanelMembers(tool),
      ...this.#held.fields,
      ...this.#describe(),
      choose: ({ target }: { target: Element }): void => this.#choose(target),
      ...FIRST_SNAP_SETTINGS,
      toggleSnap: ({ target }: { target: Element }): void => this.#toggleSnap(target.closest('button')?.name),
    };
    this.#held.onChange = () => this.#take();
    this.#tutorial = followTutorial({
      model: this.model,
      read: () => this.#held.read(),
      write: (values) => this.#held.write(values),
      played: () => this.#settle(),
      mark: () => lockFieldsForTutorial({ parameters: this.#held.fields }),
    });
  }

  close(): void {
    this.#tutorial.stop();
  }

  /** A press on one of a row of buttons. */
  #choose(target: Element): void {
    const button = target.closest('button');
    const name = button?.closest<HTMLElement>('[data-setting]')?.dataset['setting'];
    if (!button || !name) return;
    if (name === 'removeMode' && this.#settings.keepObjectManifold) {
      // Only edges can go without opening the solid.
      warn('messages/switchRegionKeepManifold');
      return;
    }
    const field = this.#held.fields[name];
    field.value = button.name;
    field.valueChanged();
  }

  #toggleSnap(chosen: string | undefined): void {
    for (const name of SNAP_NAMES) if (name === chosen) this.model[name] = !this.model[name];
    const { snapToGuides, snapToVertices, snapToProfiles } = this.model;
    Services.addDetailsService.setSnapSettings({ snapToGuides, snapToVertices, snapToProfiles });
  }

  #take(): void {
    if (!this.#tutorial.check()) return;
    const settings = this.#held.read();
    if (settings.moveOption !== this.#settings.moveOption && settings.snapToAllObjects) {
      this.#held.write({ moveOption: this.#settings.moveOption });
      warn('messages/moveOptionWithSnapToAllObjects');
    }
    for (const name of Object.keys(PARAMETERS) as (keyof DetailSettings)[]) {
      if (settings[name] !== this.#settings[name]) this.#held.write(PARAMETERS[name].entails?.(settings) ?? {});
    }
    this.#settle();
  }

  #settle(): void {
    this.#settings = this.#held.read();
    Object.assign(this.model, this.#describe());
    Services.addDetailsService.setParameters(this.#settings);
  }
}
