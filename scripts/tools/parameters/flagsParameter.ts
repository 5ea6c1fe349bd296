import type { Flags, FlagsParameter } from './parameter';
import { ToolParameter } from './toolParameter';

type Operation = { $operation?: 'merge' | 'replaceAll' };

/** A set of named switches. */
export class ToolFlagsParameter extends ToolParameter implements FlagsParameter {
  constructor(flags: Flags, gridSize: number) {
    super('flags', asFlags(flags), gridSize);
    this.options = Object.keys(flags);
    this.hasOptions = true;
    this.validateWith((value) => {
      const known = Object.fromEntries(this.options.map((name) => [name, false]));
      return typeof value === 'object' && value !== null ? { ...known, ...asFlags(value) } : known;
    });
  }

  override getValue(): Flags {
    return { ...(this._value as Flags) };
  }

  /** With a name, sets one flag; a map replaces the whole set unless it says that it is to be merged. */
  override setValue(value: unknown, flag?: unknown): void {
    if (typeof value === 'string' && flag !== undefined) {
      this.updateFlag(value, flag);
      return;
    }
    if (typeof value !== 'object' || value === null) {
      super.setValue(value);
      return;
    }
    const { $operation, ...flags } = value as Operation & Flags;
    super.setValue($operation === 'merge' ? { ...this.getValue(), ...flags } : flags);
  }

  updateFlag(name: string, value: unknown): void {
    this._value = { ...this.getValue(), [name]: !!value };
  }

  isFlagSet = (name: string): boolean => this.getValue()[name] === true;
  isFlagNotSet = (name: string): boolean => !this.isFlagSet(name);

  setFlagsByList(names: readonly string[]): void {
    const cleared = Object.keys(this.defaultValue as Flags).map((name) => [name, false]);
    this.setValue(Object.fromEntries([...cleared, ...names.map((name) => [name, true])]));
  }
}

function asFlags(values: object): Flags {
  return Object.fromEntries(Object.entries(values).map(([name, value]) => [name, !!value]));
}
