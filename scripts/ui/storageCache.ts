const BUDGET = 5 * 1024 * 1024;

interface Entry {
  value?: unknown;
  created: number;
  accessed: number;
  key: string;
}

/** A named part of the browser's local storage. */
export class StorageCache {
  readonly #keysItem: string;
  readonly #valuesPrefix: string;
  readonly #entries = new Map<string, Entry>();

  constructor(name: string) {
    const base = `angular-cache.caches.${name}`;
    this.#keysItem = `${base}.keys`;
    this.#valuesPrefix = `${base}.data.`;
  }

  get(key: string): unknown {
    const entry = this.#readKeys().includes(key) ? this.#readEntry(key) : undefined;
    if (!entry) return undefined;
    const now = Date.now();
    if (entry.accessed !== now) {
      entry.accessed = now;
      this.#writeEntry(entry);
    }
    return structuredClone(entry.value);
  }

  put(key: string, value: unknown): void {
    const keys = this.#readKeys();
    const now = Date.now();
    const entry = (keys.includes(key) && this.#readEntry(key)) || { key, created: now, accessed: now };
    this.#writeEntry({ ...entry, value: structuredClone(value), accessed: now });
    if (!keys.includes(key)) localStorage.setItem(this.#keysItem, JSON.stringify([...keys, key]));
  }

  remove(key: string): void {
    this.#entries.delete(key);
    localStorage.removeItem(this.#valuesPrefix + key);
  }

  keys(): string[] {
    return Object.keys(localStorage)
      .filter((name) => name.startsWith(this.#valuesPrefix))
      .map((name) => name.slice(this.#valuesPrefix.length));
  }

  /** KiB left of what browsers allow; may be negative. */
  getAvailableSpace(): number {
    return (BUDGET - new TextEncoder().encode(JSON.stringify(localStorage)).length) / 1024;
  }

  #readKeys(): string[] {
    return (localStorage.getItem(this.#keysItem) ?? '').split(/[",[\]]+/).filter(Boolean);
  }

  #readEntry(key: string): Entry | undefined {
    const known = this.#entries.get(key);
    if (known) return known;
    const text = localStorage.getItem(this.#valuesPrefix + key);
    if (text === null) return undefined;
    const entry = JSON.parse(text) as Entry;
    this.#entries.set(key, entry);
    return entry;
  }

  /** The memory follows only once the storage has taken the entry: a full one throws. */
  #writeEntry(entry: Entry): void {
    localStorage.setItem(this.#valuesPrefix + entry.key, JSON.stringify(entry));
    this.#entries.set(entry.key, entry);
  }
}
