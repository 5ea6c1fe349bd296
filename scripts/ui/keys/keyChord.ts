import { joinKeyName, type Modifier, toModifier } from './keyNames';

/** How long a further key may still make another hot key of the ones pressed so far. */
const CHORD_TIME = 700;

const keyOf = (keyName: string) => keyName.split('+').find((part) => !toModifier(part));

/** The keys pressed one after the other, until the user pauses. */
export class KeyChord {
  readonly #modifiers = new Set<Modifier>();
  readonly #timers = new Set<ReturnType<typeof setTimeout>>();
  #keys: string[] = [];
  /** Keys of the chord that are still down, and those of them whose chord has acted already. */
  readonly #down = new Set<string>();
  readonly #spent = new Set<string>();
  #isOpen = false;
  #deferred: (() => void) | undefined;

  get name(): string {
    return joinKeyName(this.#modifiers, this.#keys);
  }

  get isOpen(): boolean {
    return this.#isOpen;
  }

  /** While this is true, what the chord stands for is not settled. */
  get isWaiting(): boolean {
    return this.#timers.size > 0;
  }

  /** Two quick strokes that no hot key joins count each by itself. */
  add(keyName: string, isRepeat: boolean, startsHotKey: (name: string) => boolean): void {
    const parts = keyName.split('+');
    const key = keyOf(keyName);
    if (key && isRepeat && this.#spent.has(key)) return;
    const joins = !!key && !isRepeat && startsHotKey(joinKeyName(this.#modifiers, [...this.#keys, key]));
    if (key && !isRepeat && !joins) this.settle();
    // A key's name tells which modifiers are down; one let go before the first key has no part in the chord.
    if (this.#keys.length === 0) this.#modifiers.clear();
    for (const part of parts) {
      const modifier = toModifier(part);
      if (modifier) this.#modifiers.add(modifier);
    }
    const isSameKey = key !== undefined && key === this.#keys.at(-1) && !joins;
    if (key && !isSameKey) this.#keys.push(key);
    if (key) {
      this.#down.add(key);
      this.#spent.delete(key);
    }
    if (!this.#isOpen || !isSameKey) this.#startTimer();
    this.#isOpen = true;
  }

  /** Runs the call once no further key can join; only the latest call counts. */
  defer(call: () => void): void {
    this.#deferred = call;
  }

  /** What was pressed acts now: whatever comes next starts anew. */
  settle(): void {
    const call = this.#deferred;
    if (!call) return;
    this.#deferred = undefined;
    call();
    this.cancel();
  }

  /** The chord acts at the first release; its keys that are still down do nothing more. */
  spend(): void {
    for (const key of this.#down) this.#spent.add(key);
    this.cancel();
  }

  isDown = (keyName: string): boolean => this.#down.has(keyOf(keyName) ?? '');

  /** True when the key's chord has acted already. */
  release(keyName: string): boolean {
    const key = keyOf(keyName) ?? '';
    this.#down.delete(key);
    return this.#spent.delete(key);
  }

  forgetUnreleased(): void {
    if (!this.#deferred) this.cancel();
  }

  cancel(): void {
    for (const timer of this.#timers) clearTimeout(timer);
    this.#timers.clear();
    this.#modifiers.clear();
    this.#keys = [];
    this.#down.clear();
    this.#isOpen = false;
    this.#deferred = undefined;
  }

  #startTimer(): void {
    const timer = setTimeout(() => {
      this.#timers.delete(timer);
      if (this.#timers.size === 0) this.settle();
    }, CHORD_TIME);
    this.#timers.add(timer);
  }
}
