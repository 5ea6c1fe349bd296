/** What a setting holds. */
export type SettingValue = number | boolean | string;

type Result = SettingValue | null;
type Operation = (...operands: Result[]) => Result;

export type Expression =
  | { kind: 'literal'; value: SettingValue }
  | { kind: 'name'; id: string }
  | { kind: 'and' | 'or'; left: Expression; right: Expression }
  | { kind: 'if'; condition: Expression; whenTrue: Expression; whenFalse: Expression }
  | { kind: 'apply'; operation: Operation; operands: Expression[] };

/** The published definitions write "no bound" as a very large number. */
const NO_BOUND = 999_999;

const numeric =
  (compute: (...numbers: number[]) => number): Operation =>
  (...operands) =>
    compute(...operands.map(Number));

const FUNCTIONS = new Map<string, Operation>([
  ['max', numeric(Math.max)],
  ['min', numeric(Math.min)],
  ['round', numeric((value, decimals = 0) => Math.round(value * 10 ** decimals) / 10 ** decimals)],
  ['pow', numeric(Math.pow)],
  ['int', numeric(Math.trunc)],
  ['mod', numeric((value, divisor) => value - Math.floor(value / divisor) * divisor)],
  ['bound', (value) => (Math.abs(Number(value)) < NO_BOUND ? Number(value) : null)],
  ['math.sqrt', numeric(Math.sqrt)],
  ['math.ceil', numeric(Math.ceil)],
  ['math.floor', numeric(Math.floor)],
  ['math.log', numeric(Math.log)],
  ['math.tan', numeric(Math.tan)],
  ['math.radians', numeric((degrees) => (degrees * Math.PI) / 180)],
]);

const COMPARISONS = new Map<string, Operation>([
  ['==', (a, b) => a === b],
  ['!=', (a, b) => a !== b],
  ['<', (a, b) => Number(a) < Number(b)],
  ['<=', (a, b) => Number(a) <= Number(b)],
  ['>', (a, b) => Number(a) > Number(b)],
  ['>=', (a, b) => Number(a) >= Number(b)],
]);
const SUMS = new Map<string, Operation>([
  // Some printers put their start code together from several texts.
  ['+', (a, b) => (typeof a === 'string' && typeof b === 'string' ? a + b : Number(a) + Number(b))],
  ['-', (a, b) => Number(a) - Number(b)],
]);
const PRODUCTS = new Map<string, Operation>([
  ['*', (a, b) => Number(a) * Number(b)],
  ['/', (a, b) => Number(a) / Number(b)],
]);
const power: Operation = (a, b) => Number(a) ** Number(b);
const negate: Operation = (a) => -Number(a);
const not: Operation = (a) => !a;

const TOKEN = /(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?|[A-Za-z_][\w.]*|'(?:\\.|[^'\\])*'|"(?:\\.|[^"\\])*"|\*\*|[=!<>]=|\S/g;
const KEYWORDS = ['if', 'else', 'and', 'or', 'not'];
const ESCAPES: Record<string, string | undefined> = { n: '\n', r: '\r', t: '\t' };

const apply = (operation: Operation, ...operands: Expression[]): Expression => ({ kind: 'apply', operation, operands });

class Parser {
  readonly #tokens: string[];
  #at = 0;

  constructor(readonly source: string) {
    this.#tokens = source.match(TOKEN) ?? [];
  }

  whole(): Expression {
    const expression = this.#conditional();
    if (this.#at < this.#tokens.length) throw this.#unexpected(this.#tokens[this.#at]);
    return expression;
  }

  #unexpected(token: string | undefined): Error {
    return new SyntaxError(`Unexpected ${token ? `"${token}"` : 'end'} in the expression "${this.source}"`);
  }

  #take(token: string): boolean {
    if (this.#tokens[this.#at] !== token) return false;
    this.#at++;
    return true;
  }

  #expect(token: string): void {
    if (!this.#take(token)) throw this.#unexpected(this.#tokens[this.#at]);
  }

  #conditional(): Expression {
    const whenTrue = this.#or();
    if (!this.#take('if')) return whenTrue;
    const condition = this.#or();
    this.#expect('else');
    return { kind: 'if', condition, whenTrue, whenFalse: this.#conditional() };
  }

  #or(): Expression {
    const left = this.#and();
    return this.#take('or') ? { kind: 'or', left, right: this.#or() } : left;
  }

  #and(): Expression {
    const left = this.#not();
    return this.#take('and') ? { kind: 'and', left, right: this.#and() } : left;
  }

  #not(): Expression {
    if (this.#take('not')) return apply(not, this.#not());
    return this.#chain(COMPARISONS, () => this.#chain(SUMS, () => this.#chain(PRODUCTS, () => this.#signed())));
  }

  #chain(operations: Map<string, Operation>, operand: () => Expression): Expression {
    let left = operand();
    for (;;) {
      const operation = operations.get(this.#tokens[this.#at]);
      if (!operation) return left;
      this.#at++;
      left = apply(operation, left, operand());
    }
  }

  #signed(): Expression {
    if (this.#take('-')) return apply(negate, this.#signed());
    const base = this.#atom();
    return this.#take('**') ? apply(power, base, this.#signed()) : base;
  }

  #atom(): Expression {
    const token = this.#tokens.at(this.#at++) ?? '';
    if (token === '(') {
      const inner = this.#conditional();
      this.#expect(')');
      return inner;
    }
    if (/^\.?\d/.test(token)) return { kind: 'literal', value: Number(token) };
    if (/^['"]./s.test(token)) {
      const value = token.slice(1, -1).replace(/\\(.)/g, (_, letter: string) => ESCAPES[letter] ?? letter);
      return { kind: 'literal', value };
    }
    if (token === 'True' || token === 'False') return { kind: 'literal', value: token === 'True' };
    if (!/^[A-Za-z_]/.test(token) || KEYWORDS.includes(token)) throw this.#unexpected(token);
    return this.#take('(') ? this.#call(token) : { kind: 'name', id: token };
  }

  #call(name: string): Expression {
    const operation = FUNCTIONS.get(name);
    if (!operation) throw new SyntaxError(`Unknown function "${name}" in the expression "${this.source}"`);
    const operands = [this.#conditional()];
    while (this.#take(',')) operands.push(this.#conditional());
    this.#expect(')');
    return apply(operation, ...operands);
  }
}

/** Reads an expression of the setting definitions into a tree; none is ever run as program code. */
export const parseExpression = (source: string): Expression => new Parser(source).whole();

export function evaluate(expression: Expression, values: Readonly<Record<string, SettingValue>>): Result {
  switch (expression.kind) {
    case 'literal':
      return expression.value;
    case 'name':
      return values[expression.id];
    case 'and':
      return evaluate(expression.left, values) && evaluate(expression.right, values);
    case 'or':
      return evaluate(expression.left, values) || evaluate(expression.right, values);
    case 'if':
      return evaluate(evaluate(expression.condition, values) ? expression.whenTrue : expression.whenFalse, values);
    case 'apply':
      return expression.operation(...expression.operands.map((operand) => evaluate(operand, values)));
  }
}

/** The settings that an expression reads, each once. */
export function namesIn(expression: Expression): string[] {
  const namesInAll = (...parts: Expression[]) => [...new Set(parts.flatMap(namesIn))];
  switch (expression.kind) {
    case 'literal':
      return [];
    case 'name':
      return [expression.id];
    case 'and':
    case 'or':
      return namesInAll(expression.left, expression.right);
    case 'if':
      return namesInAll(expression.condition, expression.whenTrue, expression.whenFalse);
    case 'apply':
      return namesInAll(...expression.operands);
  }
}
