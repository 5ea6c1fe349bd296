import { appendFileSync, mkdirSync, rmSync } from 'node:fs';
import path from 'node:path';
import { inspect } from 'node:util';

type Level = 'info' | 'warn' | 'error';

function asJson(value: object | null): string {
  try {
    return JSON.stringify(value) ?? '';
  } catch {
    return inspect(value);
  }
}

function asText(value: unknown): string {
  if (typeof value === 'string') return value;
  if (value instanceof Error) return value.stack ?? String(value);
  return typeof value === 'object' ? asJson(value) : '';
}

/** Writes "log.txt". Lines wait in memory until it is known whether this process begins the file or adds to it. */
export class Logger {
  readonly #file: string;
  readonly #now: () => Date;
  #waiting: string[] | undefined = [];
  #copiesToConsole = false;

  constructor(folder: string, now: () => Date) {
    this.#file = path.join(folder, 'log.txt');
    this.#now = now;
  }

  enableLocalDevLogging(): void {
    this.#copiesToConsole = true;
  }

  /** For the one running program: its log begins empty. */
  beginFile(): void {
    try {
      mkdirSync(path.dirname(this.#file), { recursive: true, mode: 0o700 });
      rmSync(this.#file, { force: true });
    } catch {
      // A log that cannot be emptied is still a log.
    }
    this.joinFile();
  }

  /** For a second start, whose lines belong into the running program's log. */
  joinFile(): void {
    const waiting = this.#waiting?.join('') ?? '';
    this.#waiting = undefined;
    if (waiting) this.#append(waiting);
  }

  info(...values: unknown[]): void {
    this.#write('info', values);
  }

  warn(...values: unknown[]): void {
    this.#write('warn', values);
  }

  error(...values: unknown[]): void {
    this.#write('error', values);
  }

  #write(level: Level, values: unknown[]): void {
    const line = `${this.#now().toUTCString()} [${level}] ${values.map(asText).join(' ')}`;
    if (this.#copiesToConsole) console[level](line);
    if (this.#waiting) this.#waiting.push(`${line}\n`);
    else this.#append(`${line}\n`);
  }

  #append(text: string): void {
    try {
      appendFileSync(this.#file, text, { mode: 0o600 });
    } catch {
      // Nothing can be told without a log, and the program works without one.
    }
  }
}
