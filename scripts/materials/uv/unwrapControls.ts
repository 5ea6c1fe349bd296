/*
 * Builds the rows of the UV page from callbacks that read and write a value. Each factory
 * registers an action or a control with the gate and gets back a function; the row's `commit`
 * calls it with the new value, and the gate applies, records and replays the change through the
 * callbacks given here. Values are read afresh on each `read`, so a row holds no state of its own,
 * except that the island list takes its ticks from the row's options.
 */
import { Services } from '../../core/services';
import { isTutorialPlaying } from '../../tools/tutorialGate';
import type { Range } from '../material/attributes';
import type { MaterialGate, PanelButton } from '../material/materialGate';
import {
  createChoice,
  createRow,
  limitsOf,
  type Option,
  type Row,
  readAwaitedValue,
  toNumber,
} from '../material/panelRows';
import type { ListedIsland } from './uvUnwrappingService';

const listIslands = () => Services.uvUnwrappingService.getProfilesList();

/** Makes the rows of the UV page; each tells the Material tool of its changes, for the history and for tutorials. */
export class UnwrapControls {
  readonly #gate: MaterialGate;

  constructor(gate: MaterialGate) {
    this.#gate = gate;
  }

  createButton(
    id: string,
    name: string,
    purpose: string,
    perform: () => unknown,
    {
      isShown = () => true,
      ...more
    }: Partial<Pick<PanelButton, 'action' | 'isRecordedLater'>> & { isShown?(): boolean } = {},
  ): Row {
    // The name serves as the action unless `more` brings another one, which wins because it is
    // spread last.
    const commit = this.#gate.addButton({ id, name, purpose, action: name, perform, ...more });
    return createRow(
      { kind: 'button', name: id, buttonId: id, read: () => ({ isShown: isShown() }), commit },
      `uv/${id}`,
    );
  }

  /** A few choices beside each other. While a tutorial plays, only the one that its step waits for can be changed. */
  createSwitch<Value extends string>({
    parameter,
    recordedLabel,
    options,
    current,
    choose,
    isShown = () => true,
  }: {
    parameter: string;
    recordedLabel?: string;
    options: readonly (Option & { readonly value: Value })[];
    current(): Value;
    choose(value: Value): void;
    isShown?(): boolean;
  }): Row {
    const row = createChoice<Option & { readonly value: Value }>(this.#gate, {
      parameter,
      textsName: `uv/${parameter}`,
      comparedBy: 'value',
      recordedLabel,
      options: () => options,
      // Gives undefined if the current value is not among the options.
      current: () => options.find(({ value }) => value === current()),
      mayChoose: () => !isTutorialPlaying() || readAwaitedValue(parameter) !== undefined,
      // Choosing what is already chosen does nothing, so `choose` isn't run again with its side
      // effects.
      choose: ({ value }) => value !== current() && choose(value),
    });
    return {
      ...row,
      kind: 'segments',
      read: () => ({ ...row.read(), isShown: isShown() }),
      // A click may come without a value; then the name of the nearest button around the target
      // counts as the choice. Outside of a button the value stays undefined.
      commit: ({ value, target }) =>
        row.commit({ value: value ?? (target instanceof Element ? target.closest('button')?.name : undefined) }),
    };
  }

  createSlider(
    name: string,
    range: Range,
    recordedLabel: string,
    { read, write, isShown }: { read(): number; write(value: number): void; isShown(): boolean },
  ): Row {
    const change = this.#gate.addControl({
      read: () => ({ [name]: read() }),
      // The limits are applied here as well as in `commit`, since values may also reach `apply`
      // without passing through the row.
      apply: (values) => write(toNumber(values[name], range, read())),
      labels: { [name]: recordedLabel },
      writesBack: true,
    });
    return createRow(
      {
        kind: 'slider',
        name,
        parameters: [name],
        ...limitsOf(range),
        read: () => ({ value: read(), isShown: isShown() }),
        commit: ({ value }) => change({ [name]: toNumber(value, range, read()) }),
      },
      `uv/${name}`,
    );
  }

  createToggle(
    name: string,
    recordedLabel: string,
    { read, write, isShown }: { read(): boolean; write(isOn: boolean): unknown; isShown(): boolean },
  ): Row {
    const change = this.#gate.addControl({
      read: () => ({ [name]: read() }),
      // Anything but true, a missing value included, switches off.
      apply: (values) => write(values[name] === true),
      labels: { [name]: recordedLabel },
    });
    return createRow(
      {
        kind: 'switch',
        name,
        parameters: [name],
        read: () => ({ value: read(), isShown: isShown() }),
        commit: ({ value }) => change({ [name]: value === true }),
      },
      `uv/${name}`,
    );
  }

  /** Tutorials know the islands by their places: "profile_0_isVisible" and so on. */
  createIslandList(isShown: () => boolean): Row {
    const nameOf = (island: number) => `profile_${island}_isVisible`;
    // Makes a record by place: two islands of which the first is selected give profile_0_isVisible
    // true and profile_1_isVisible false.
    const collect = <Value>(read: (island: ListedIsland) => Value) =>
      Object.fromEntries(listIslands().map((island, at) => [nameOf(at), read(island)]));
    const change = this.#gate.addControl({
      read: () => collect(({ selected }) => selected),
      // The whole list is written each time, so an island whose name is missing in the values is
      // deselected.
      apply: (values) =>
        Services.uvUnwrappingService.updateProfilesFromList(
          listIslands().map((island, at) => ({ ...island, selected: values[nameOf(at)] === true })),
        ),
      // The labels depend on the islands listed at the moment, so they are collected when the
      // change is recorded and not fixed when the control is made.
      record: (values, before) => {
        const { tool } = this.#gate;
        const labels = collect(({ label }) => label);
        // Hides the outer `change` within this callback; here it is just the three arguments for
        // the recorder.
        const change = [values, before, labels] as const;
        Services.tutorialRecordService.recordUnwrappingProfileSelect(
          tool.id,
          tool.getName(),
          'objectCreate',
          ...change,
        );
      },
    });
    const row: Row = createRow(
      {
        kind: 'list',
        name: 'profilesList',
        read: () => ({
          isShown: isShown(),
          parameters: listIslands().map((_, at) => nameOf(at)),
          options: listIslands().map((island, at) => ({
            ...island,
            highlighted: readAwaitedValue(nameOf(at)) !== undefined,
          })),
        }),
        // The ticks are taken from the row's options and not from an event. Without options an
        // empty record is committed. Using `row` inside its own definition works because this runs
        // only after the row has been assigned.
        commit: () =>
          change(Object.fromEntries((row.options ?? []).map(({ selected }, at) => [nameOf(at), selected === true]))),
      },
      'uv/profilesList',
    );
    return row;
  }
}
