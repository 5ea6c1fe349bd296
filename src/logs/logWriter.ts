import { inspect } from 'node:util';

type Level = 'error' | 'debug' | 'warning';

const STREAMS = {
  debug: { colour: 34, print: (line: string) => (console.debug ?? console.info)(line) },
  error: { colour: 31, print: (line: string) => console.error(line) },
  warning: { colour: 33, print: (line: string) => console.warn(line) },
};

/** What developers see on the console; it never reaches the log file. */
export class LogWriter {
  readonly #scope: string;
  readonly #isEnabled: boolean;
  readonly #now: () => Date;

  constructor(options: { isEnabled: boolean; now: () => Date }, ...scope: string[]) {
    this.#scope = scope.join('/');
    this.#isEnabled = options.isEnabled;
    this.#now = options.now;
  }

  error(...values: unknown[]): void {
    this.write('error', ...values);
  }

  debug(...values: unknown[]): void {
    this.write('debug', ...values);
  }

  warning(...values: unknown[]): void {
    this.write('warning', ...values);
  }

  write(level: Level, ...values: unknown[]): void {
    if (!this.#isEnabled) return;
    const tag = level.toUpperCase().slice(0, 4).padEnd(4);
    let line = `${this.#now().toISOString()} [${tag}] ${this.#scope} `;
    const tail: Record<string, unknown> = {};
    for (const value of values) {
      if (value === null || value === undefined) continue;
      if (value instanceof Date) line += ` ${value.toISOString()}`;
      else if (value instanceof Error) {
        line += ` ${value.name} ${value.message}`;
        tail['stack'] = value.stack;
      } else if (typeof value === 'object') Object.assign(tail, value);
      else line += ` ${String(value)}`;
    }
    if (Object.keys(tail).length > 0) line += ` ${JSON.stringify(tail, null, 4)}`;
    const { colour, print } = STREAMS[level];
    print(`\u001b[${colour}m${line}\u001b[0m`);
  }

  traceValue<Value>(label: string, value: Value): Value {
    this.write('debug', `${label}: ${inspect(value, { depth: 5, showHidden: false, colors: false })}`);
    return value;
  }
}
