import { isObject, watchList, watchMember } from './observe';
import { type Formatter, findFormatter } from './registry';

type Operand = { readonly literal: unknown } | { readonly path: readonly string[] };

interface FormatterCall {
  readonly name: string;
  readonly operands: readonly Operand[];
}

/** `path | formatter argument | formatter`, ready to be read. */
export interface Expression {
  readonly text: string;
  readonly source: Operand;
  readonly formatters: readonly FormatterCall[];
}

/** Where names are looked up: a row's own names first, then those around it, then the model. */
export class NameScope {
  names: object;
  readonly parent: NameScope | undefined;

  constructor(names: object, parent?: NameScope) {
    this.names = names;
    this.parent = parent;
  }

  ownerOf(name: string): object {
    if (!this.parent || Object.hasOwn(this.names, name)) return this.names;
    return this.parent.ownerOf(name);
  }

  /** All the names in one record, as handlers get them. */
  get record(): object {
    if (!this.parent) return this.names;
    return Object.create(this.parent.record, Object.getOwnPropertyDescriptors(this.names)) as object;
  }
}

const REFUSED_NAMES = new Set(['constructor', 'prototype', '__proto__']);
const PATH = /^[\w$][\w$-]*(\.[\w$][\w$-]*)*$/;
const TOKEN = /\s*('[^']*'|"[^"]*"|[^\s'"|]+|\|)\s*/y;
const LITERAL_WORDS = new Map<string, unknown>([
  ['true', true],
  ['false', false],
  ['null', null],
  ['undefined', undefined],
]);

const parsed = new Map<string, Expression | undefined>();

/** Answers nothing for a text that is no expression, such as braces in prose. */
export function tryParseExpression(text: string): Expression | undefined {
  if (!parsed.has(text)) parsed.set(text, parse(text));
  return parsed.get(text);
}

export function parseExpression(text: string): Expression {
  const expression = tryParseExpression(text);
  if (!expression) throw new Error(`"${text}" can't be bound: a path is expected, with formatters behind bars.`);
  return expression;
}

function tokenize(text: string): string[] | undefined {
  const tokens: string[] = [];
  TOKEN.lastIndex = 0;
  while (TOKEN.lastIndex < text.length) {
    const token = TOKEN.exec(text)?.[1];
    if (!token) return undefined;
    tokens.push(token);
  }
  return tokens;
}

function parse(text: string): Expression | undefined {
  const calls: string[][] = [[]];
  for (const token of tokenize(text) ?? []) {
    if (token === '|') calls.push([]);
    else calls.at(-1)?.push(token);
  }
  const [head, ...rest] = calls;
  const source = head?.length === 1 ? parseOperand(head[0] ?? '') : undefined;
  if (!source || rest.some((call) => call.length === 0)) return undefined;
  const formatters: FormatterCall[] = [];
  for (const [name = '', ...args] of rest) {
    const operands = args.map(parseOperand);
    if (operands.includes(undefined)) return undefined;
    formatters.push({ name, operands: operands as Operand[] });
  }
  return { text, source, formatters };
}

function parseOperand(token: string): Operand | undefined {
  if (/^['"]/.test(token)) return { literal: token.slice(1, -1) };
  if (LITERAL_WORDS.has(token)) return { literal: LITERAL_WORDS.get(token) };
  if (token !== '' && Number.isFinite(Number(token))) return { literal: Number(token) };
  return PATH.test(token) ? { path: splitPath(token) } : undefined;
}

function splitPath(path: string): string[] {
  const keys = path.split('.');
  if (keys.some((key) => REFUSED_NAMES.has(key))) throw new Error(`"${path}" can't be bound: it leaves the model.`);
  return keys;
}

/** The path that a two-way control writes to. */
export function keypathOf({ source }: Expression): string {
  return 'path' in source ? source.path.join('.') : '';
}

export function writePath(model: object, keypath: string, value: unknown): void {
  const keys = splitPath(keypath);
  const last = keys.pop();
  if (!last) return;
  let owner: unknown = model;
  for (const key of keys) owner = isObject(owner) ? Reflect.get(owner, key) : undefined;
  if (!isObject(owner)) throw new Error(`Nothing to write "${keypath}" to: the model has no such member.`);
  Reflect.set(owner, last, value);
}

function readMember(owner: unknown, key: string): unknown {
  return owner === undefined || owner === null ? undefined : (Object(owner) as Record<string, unknown>)[key];
}

function readPath(path: readonly string[], scope: NameScope): unknown {
  let value: unknown = scope.ownerOf(path[0] ?? '');
  for (const key of path) value = readMember(value, key);
  return value;
}

/** Follows a path: whichever object on it is exchanged, the watching moves along. */
class WatchedPath {
  readonly #path: readonly string[];
  readonly #scope: NameScope;
  readonly #changed: () => void;
  readonly #links: { owner: unknown; stop?: () => void }[] = [];

  constructor(path: readonly string[], scope: NameScope, changed: () => void) {
    this.#path = path;
    this.#scope = scope;
    this.#changed = changed;
  }

  read(): unknown {
    let value: unknown = this.#scope.ownerOf(this.#path[0] ?? '');
    for (const [index, key] of this.#path.entries()) {
      this.#watch(index, value, key);
      value = readMember(value, key);
    }
    this.#watch(this.#path.length, Array.isArray(value) ? value : undefined);
    return value;
  }

  stop(): void {
    for (const link of this.#links) link.stop?.();
    this.#links.length = 0;
  }

  #watch(index: number, owner: unknown, key?: string): void {
    const link = this.#links[index];
    if (link && link.owner === owner) return;
    link?.stop?.();
    this.#links[index] = { owner, stop: this.#start(owner, key) };
  }

  #start(owner: unknown, key: string | undefined): (() => void) | undefined {
    if (key === undefined) return Array.isArray(owner) ? watchList(owner, this.#changed) : undefined;
    return isObject(owner) ? watchMember(owner, key, this.#changed) : undefined;
  }
}

type Source = { read(): unknown; stop(): void };

function constant(literal: unknown): Source {
  return { read: () => literal, stop: () => {} };
}

/** An expression at work in a scope; with a callback, told whenever something it reads is written. */
export class ExpressionReader {
  readonly #source: Source;
  readonly #formatters: { format: Formatter; operands: Source[] }[];

  constructor({ source, formatters, text }: Expression, scope: NameScope, changed?: () => void) {
    const open = (operand: Operand): Source => {
      if ('literal' in operand) return constant(operand.literal);
      if (changed) return new WatchedPath(operand.path, scope, changed);
      return { read: () => readPath(operand.path, scope), stop: () => {} };
    };
    this.#source = open(source);
    this.#formatters = formatters.map(({ name, operands }) => {
      const format = findFormatter(name);
      if (!format) throw new Error(`Unknown formatter "${name}" in "${text}".`);
      return { format, operands: operands.map(open) };
    });
  }

  read(): unknown {
    let value = this.#source.read();
    for (const { format, operands } of this.#formatters) {
      value = Reflect.apply(format, undefined, [value, ...operands.map((operand) => operand.read())]);
    }
    return value;
  }

  stop(): void {
    this.#source.stop();
    for (const { operands } of this.#formatters) for (const operand of operands) operand.stop();
  }
}
