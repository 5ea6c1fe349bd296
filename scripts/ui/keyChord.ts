import { joinKeyName, type Modifier, toModifier } from './keyNames';

/** How long a further key may still make another hot key of the ones pressed so far. */
const CHORD_TIME = 700;

/** The keys pressed one after the other, until the user pauses. */
export class KeyChord {
  readonly #modifiers = new Set<Modifier>();
  readonly #timers = new Set<ReturnType<typeof setTimeout>>();
  #keys: string[] = [];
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
    const key = parts.find((part) => !toModifier(part));
    if (key && !isRepeat && !this.#isJoinedBy(key, startsHotKey)) this.settle();
    // A key's name tells which modifiers are down; one let go before the first key has no part in the chord.
    if (this.#keys.length === 0) this.#modifiers.clear();
    for (const part of parts) {
      const modifier = toModifier(part);
      if (modifier) this.#modifiers.add(modifier);
    }
    const isSameKey = key !== undefined && key === this.#keys.at(-1);
    if (key && !isSameKey) this.#keys.push(key);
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

  forgetUnreleased(): void {
    if (!this.#deferred) this.cancel();
  }

  cancel(): void {
    for (const timer of this.#timers) clearTimeout(timer);
    this.#timers.clear();
    this.#modifiers.clear();
    this.#keys = [];
    this.#isOpen = false;
    this.#deferred = undefined;
  }

  #isJoinedBy(key: string, startsHotKey: (name: string) => boolean): boolean {
    return key !== this.#keys.at(-1) && startsHotKey(joinKeyName(this.#modifiers, [...this.#keys, key]));
  }

  #startTimer(): void {
    const timer = setTimeout(() => {
      this.#timers.delete(timer);
      if (this.#timers.size === 0) this.settle();
    }, CHORD_TIME);
    this.#timers.add(timer);
  }
}
