type ValuesTree = Readonly<Record<string, unknown>>;

export const isTree = (value: unknown): value is ValuesTree => typeof value === 'object' && value !== null;

/** The texts of one locale and interface level, by path-like keys. */
export class LocalizationDictionary {
  readonly _values = new Map<string, unknown>();
  readonly _localeId: string;
  readonly _id: string;

  constructor(localeId: string, id: string) {
    this._localeId = localeId;
    this._id = id;
  }

  merge(values: ValuesTree): void {
    for (const [key, value] of Object.entries(values)) this._values.set(key, value);
  }

  mapValue(key: string, value: unknown): void {
    this._values.set(key, value);
  }

  integrateValuesTree(tree: unknown, prefix = ''): void {
    if (!isTree(tree)) {
      if (!prefix) throw new Error('invalid values tree - root value must be an object');
      this._values.set(prefix, tree);
      return;
    }
    for (const [name, value] of Object.entries(tree)) {
      this.integrateValuesTree(value, prefix ? `${prefix}/${name}` : name);
    }
  }

  resolveString(key: string): string {
    const value = this._values.get(key);
    return value === undefined || value === null ? '' : String(value);
  }

  resolveObject(key: string): unknown {
    return this._values.get(key) ?? {};
  }

  resolveOrNull(key: string): unknown {
    return this._values.get(key) ?? null;
  }

  getValue(key: string): unknown {
    return this._values.get(key);
  }

  hasValue(key: string): boolean {
    return this._values.has(key);
  }
}
