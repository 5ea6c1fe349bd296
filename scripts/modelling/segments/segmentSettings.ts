import { HeldSettings, type SettingField, type SettingLimits } from '../../tools/heldSettings';

/** The settings of a tool together with those of its outlines, which are others at every use. */
export class SegmentSettings<Values extends Record<string, unknown>> {
  /** The session that shows the panel listens here. */
  onChange: () => unknown = () => {};
  #ofSegments = new HeldSettings<Record<string, unknown>>({});

  constructor(readonly general: HeldSettings<Values>) {
    general.onChange = () => this.onChange();
  }

  get fields(): Record<string, SettingField> {
    return { ...this.general.fields, ...this.#ofSegments.fields };
  }

  read = (): Values & Record<string, unknown> => ({ ...this.general.read(), ...this.#ofSegments.read() });

  write(values: Record<string, unknown>): void {
    const isGeneral = (name: string) => name in this.general.fields;
    const entries = Object.entries(values);
    this.general.write(Object.fromEntries(entries.filter(([name]) => isGeneral(name))) as Partial<Values>);
    this.#ofSegments.write(Object.fromEntries(entries.filter(([name]) => name in this.#ofSegments.fields)));
  }

  /** One setting for each outline: "segment_0_" and its name, and so on. */
  startSegments(count: number, name: string, value: unknown, limits?: SettingLimits): void {
    const names = Array.from({ length: count }, (_, index) => `segment_${index}_${name}`);
    const each = <Item>(item: Item) => Object.fromEntries(names.map((one) => [one, item]));
    this.#ofSegments = new HeldSettings(each(value), limits ? each(limits) : {});
    this.#ofSegments.onChange = () => this.onChange();
  }

  ofSegment = (index: number, name: string): SettingField => this.#ofSegments.fields[`segment_${index}_${name}`];
}
