/** An ordered list of callbacks that is called like one. */
export class Delegate<Args extends unknown[] = unknown[], Result = unknown> {
  readonly #callbacks: ((...args: Args) => Result)[] = [];

  add(callback: (...args: Args) => Result): void {
    this.#callbacks.push(callback);
  }

  remove(callback: (...args: Args) => Result): void {
    const index = this.#callbacks.indexOf(callback);
    if (index >= 0) this.#callbacks.splice(index, 1);
  }

  has(callback: (...args: Args) => Result): boolean {
    return this.#callbacks.includes(callback);
  }

  /** Answers what the last callback with an answer gave. */
  call(receiver: unknown, ...args: Args): Result | undefined {
    return this.apply(receiver, args);
  }

  apply(receiver: unknown, args: Args): Result | undefined {
    let answer: Result | undefined;
    for (const callback of [...this.#callbacks]) answer = callback.apply(receiver, args) ?? answer;
    return answer;
  }

  isEmpty(): boolean {
    return this.#callbacks.length === 0;
  }
}
