/*
 * Turns the name and value pairs of a request into texts and reads them as numbers or flags on
 * demand, so a missing or malformed setting throws only when it is used. If a name is listed
 * twice, the later value wins.
 */
import type { Setting, SettingTexts } from './schema';

export const readSettingList = (settings: readonly Setting[] = []): SettingTexts =>
  Object.fromEntries(settings.map(({ name, value }) => [name, new TextDecoder().decode(value)]));

/** The settings of one print. They arrive as texts and are checked as they are read. */
export class PrintSettings {
  constructor(readonly texts: SettingTexts) {}

  text(id: string): string {
    // Inherited names such as "toString" must not pass for settings.
    if (!Object.hasOwn(this.texts, id)) {
      throw new Error(`The setting ${id} is missing. Reload the slicer and slice again.`);
    }
    return this.texts[id];
  }

  number(id: string): number {
    // Text behind a leading number is ignored: "0.2 mm" reads as 0.2.
    const value = Number.parseFloat(this.text(id));
    if (!Number.isFinite(value)) {
      throw new Error(`The setting ${id} is "${this.text(id)}", which is no number. Correct it and slice again.`);
    }
    return value;
  }

  flag(id: string): boolean {
    // Only the beginning counts, in either case: "True" and "10" are on, "0" and "0.5" are off.
    return /^(true|on|yes|[1-9])/i.test(this.text(id));
  }

  get flavor(): string {
    return this.text('machine_gcode_flavor');
  }

  /** In square millimetres. */
  get filamentArea(): number {
    return Math.PI * (this.number('material_diameter') / 2) ** 2;
  }

  get lineEnd(): string {
    return this.flavor === 'BFB' ? '\r\n' : '\n';
  }
}
