import { MathUtils } from 'three';
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import { isTutorialPlaying } from '../../tools/tutorialGate';
import { registerBinder, registerComponent } from '../../ui/binding/registry';
import { findState, registerWithTemplate } from '../../ui/controls/controlTemplate';
import type { OptionItem } from '../../ui/controls/selects';
import type { ColorChangeData } from '../../ui/widgets/colorPicker';
import type { Range } from './attributes';
import type { MaterialGate, Outcome } from './materialGate';

/** What a control tells with its event. */
export interface Told {
  value?: unknown;
  target?: EventTarget | null;
}

export type Handler = (event: Told) => unknown;

/** What a colour field remembers of its last use. */
export interface ColorChange {
  color: string;
  oldestColor: string;
  colorChangeData: ColorChangeData | undefined;
}

/** What a row shows; `read` answers it anew after every edit. */
interface RowState {
  label: string;
  value: unknown;
  isShown: boolean;
  /** A playing tutorial asks for something else. */
  isLocked: boolean;
  options: OptionItem[];
  low: number;
  high: number;
  min: number;
  max: number;
  step: number;
  unit: string;
  /** What tutorials lock it by. */
  parameters: readonly string[];
}

/** One line of the panel, as `ui/material/rows.html` draws it. */
export interface Row extends Partial<RowState> {
  kind: 'slider' | 'range' | 'switch' | 'color' | 'select' | 'segments' | 'list' | 'button';
  /** Under this name it has its label and hint. */
  name: string;
  /** What tutorials lock a button by. */
  buttonId?: string;
  hint: string;
  decimals?: number | 'length';
  isAwaited?: boolean;
  read(): Partial<RowState>;
  /** The change is finished. */
  commit: Handler;
  /** Shows a value that is still being chosen. */
  preview?: Handler;
}

export const createRow = (row: Omit<Row, 'hint' | 'read'> & Partial<Pick<Row, 'read'>>, textsName = row.name): Row => ({
  label: text(`material/${textsName}/label`),
  hint: text(`material/${textsName}/hint`),
  isShown: true,
  read: () => ({}),
  ...row,
});

export const limitsOf = ([min, max, step]: Range) => ({ min, max, step, decimals: step < 1 ? 2 : 0 });

/** Within the range; what is no number gives the present value. */
export function toNumber(given: unknown, [min, max]: Range, present: number): number {
  const number = typeof given === 'string' ? Number.parseFloat(given) : Number(given);
  return Number.isFinite(number) ? MathUtils.clamp(number, min, max) : present;
}

export const readColorChange = ({ target }: Told): ColorChange | undefined =>
  target instanceof Element ? findState<ColorChange>(target, 'context') : undefined;

/** Saved as it was when the picker was opened. */
export const isColorKept = (change: ColorChange | undefined): boolean =>
  change !== undefined && change.color === change.oldestColor;

/** The id that a tile or its remove button carries. */
export const readTileId = ({ target }: Told, dataKey: string): string | undefined =>
  target instanceof Element ? target.closest<HTMLElement>(`[data-${dataKey}]`)?.dataset[dataKey] : undefined;

export interface Option {
  readonly value: string | number;
  readonly label: string;
}

export interface Choice<Chosen extends Option> {
  /** As tutorials call it. */
  parameter: string;
  /** Under which it has its texts, where that differs. */
  textsName?: string;
  options(): readonly Chosen[];
  current(): Option | undefined;
  /** What recorded steps keep of the chosen option. */
  comparedBy: keyof Option;
  recordedLabel?: string;
  flashes?: boolean;
  /** False refuses the option before any tutorial hears of it. */
  mayChoose?(option: Chosen): boolean;
  choose(option: Chosen, outcome: Outcome): void;
}

/** What the active step waits for in a drop-down; only steps that change parameters do. */
export function readAwaitedValue(parameter: string): unknown {
  const { tutorialModeService: player } = Services;
  if (!isTutorialPlaying() || player.getActiveStepType() !== 'toolParameterChange') return undefined;
  const expected = player.getAvailableParameters()?.[parameter];
  return expected?.validated === false ? expected.value : undefined;
}

/** A drop-down that passes the gate. */
export function createChoice<Chosen extends Option>(gate: MaterialGate, choice: Choice<Chosen>): Row {
  const { parameter, textsName, options, current, comparedBy, recordedLabel, flashes } = choice;
  const change = gate.addControl({
    read: () => ({ [parameter]: current()?.[comparedBy] }),
    apply(values, outcome) {
      const option = options().find((one) => one[comparedBy] === values[parameter]);
      if (option) choice.choose(option, outcome);
    },
    labels: recordedLabel ? { [parameter]: recordedLabel } : undefined,
    flashes,
  });
  const mark = ({ value, label }: Option): OptionItem => ({
    value,
    label,
    selected: value === current()?.value,
    highlighted: { value, label }[comparedBy] === readAwaitedValue(parameter),
  });
  return createRow(
    {
      kind: 'select',
      name: parameter,
      parameters: [parameter],
      read: () => ({ value: current()?.value, options: options().map(mark) }),
      commit({ value }) {
        const option = options().find((one) => String(one.value) === String(value));
        if (option && choice.mayChoose?.(option) !== false) change({ [parameter]: option[comparedBy] });
        else gate.ending.showState();
      },
    },
    textsName,
  );
}

registerBinder<Record<string, string>>('dataset', (element, data) => void Object.assign(element.dataset, data));

for (const name of ['rows', 'uv-section']) {
  registerWithTemplate(`ui/material/${name}.html`, (template) =>
    registerComponent(`material-${name}`, { template, initialize: (_, attributes) => attributes }),
  );
}
