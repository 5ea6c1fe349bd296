/**
 * Provides the change notices that other state is built on: plain listeners, listeners by key, and
 * a value that reports its own replacement. Notices run synchronously, inside the call that causes
 * them. Listeners are held in sets, so adding the same function twice calls it once, and removal
 * needs that same function.
 */
export type Listener<Value> = (value: Value) => void;

/** Whatever tells of changes. */
export interface Source {
  addObserver(listener: () => void): void;
  removeObserver(listener: () => void): void;
}

export class Observable<Value = void> {
  readonly #listeners = new Set<Listener<Value>>();

  get isObserved(): boolean {
    return this.#listeners.size > 0;
  }

  addObserver(listener: Listener<Value>): void {
    this.#listeners.add(listener);
  }

  removeObserver(listener: Listener<Value>): void {
    this.#listeners.delete(listener);
  }

  notify(value: Value): void {
    // Goes through a copy, so listeners may add or remove others meanwhile: one added now waits
    // for the next notice, and one removed now is still called in this round.
    for (const listener of [...this.#listeners]) listener(value);
  }
}

export class KeyObservable<Value = void> {
  readonly #byKey = new Map<string, Observable<Value>>();
  readonly #global = new Set<(key: string, value: Value) => void>();

  addObserver(key: string, listener: Listener<Value>): void {
    const observable = this.#byKey.get(key) ?? new Observable();
    this.#byKey.set(key, observable);
    observable.addObserver(listener);
  }

  removeObserver(key: string, listener: Listener<Value>): void {
    const observable = this.#byKey.get(key);
    observable?.removeObserver(listener);
    // Drops a key with its last listener, so that the map does not grow with keys nobody watches.
    if (!observable?.isObserved) this.#byKey.delete(key);
  }

  addGlobalObserver(listener: (key: string, value: Value) => void): void {
    this.#global.add(listener);
  }

  removeGlobalObserver(listener: (key: string, value: Value) => void): void {
    this.#global.delete(listener);
  }

  notify(key: string, value: Value): void {
    this.#byKey.get(key)?.notify(value);
    for (const listener of [...this.#global]) listener(key, value);
  }

  /** The notices of one key. */
  of(key: string): Source {
    return {
      addObserver: (listener) => this.addObserver(key, listener),
      removeObserver: (listener) => this.removeObserver(key, listener),
    };
  }
}

/** Tells its listeners only when the value is another one. */
export class ObservableValue<Value> extends Observable {
  #value: Value;

  constructor(value: Value) {
    super();
    this.#value = value;
  }

  get(): Value {
    return this.#value;
  }

  set(value: Value): void {
    // Compares by identity: an object changed in place and set again goes unnoticed, so callers
    // must pass a new one.
    if (value === this.#value) return;
    this.#value = value;
    this.notify();
  }
}

/** The subscriptions of one owner, to be ended together. */
export class Subscriptions {
  readonly #endings: (() => void)[] = [];

  add<Value>(observable: Observable<Value>, listener: Listener<Value>): void {
    observable.addObserver(listener);
    this.#endings.push(() => observable.removeObserver(listener));
  }

  end(): void {
    // Empties the list before running it, so a second call does nothing and the owner can
    // subscribe anew.
    for (const ending of this.#endings.splice(0)) ending();
  }
}
