/** Joins the answers so far with the next callback's. */
type JoinAnswers<Result> = (answer: Result | undefined, next: Result | undefined) => Result | undefined;

/** An ordered list of callbacks that is called like one. */
export class Delegate<Args extends unknown[] = unknown[], Result = unknown> {
  readonly #callbacks: ((...args: Args) => Result)[] = [];
  readonly #join: JoinAnswers<Result>;

  /** Unless told otherwise, the last callback with an answer has the say. */
  constructor(join: JoinAnswers<Result> = (answer, next) => next ?? answer) {
    this.#join = join;
  }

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

  call(receiver: unknown, ...args: Args): Result | undefined {
    return this.apply(receiver, args);
  }

  apply(receiver: unknown, args: Args): Result | undefined {
    let answer: Result | undefined;
    for (const callback of [...this.#callbacks]) answer = this.#join(answer, callback.apply(receiver, args));
    return answer;
  }

  isEmpty(): boolean {
    return this.#callbacks.length === 0;
  }
}
