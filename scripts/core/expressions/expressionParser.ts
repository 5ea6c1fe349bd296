/*
 * Turns tokens into nested closures by recursive descent, so an expression is parsed once and can
 * run many times with other scopes and locals. Parser.parse gives the tokens to a Reader, whose
 * methods call each other from the loosest binding to the tightest: filters, choice, "||", "&&",
 * the LEVELS, unary signs, then member reads and calls. The cursor moves only during parsing.
 * Syntax errors and unknown filters are thrown then, while readMember and allowValue act when the
 * closure runs.
 */
import { isCallable } from '../namespace';
import type { Evaluator, ExpressionFilter } from './Expressions';
import type { Lexer, Token } from './expressionLexer';
import { allowValue, hasMember, readMember } from './expressionReach';

interface Names {
  scope: unknown;
  locals: unknown;
}

type Evaluate = (names: Names) => unknown;
/** A value with the object it was read from, which a call needs. */
type Reach = (names: Names) => { value: unknown; owner?: unknown; ownerMissing?: boolean };
type Operation = (left: never, right: never) => unknown;

/** Binary operators, loosest first; each level binds tighter than the one before. */
const LEVELS: Record<string, Operation>[] = [
  {
    // biome-ignore lint/suspicious/noDoubleEquals: the expression's author chose it.
    '==': (left, right) => left == right,
    // biome-ignore lint/suspicious/noDoubleEquals: the expression's author chose it.
    '!=': (left, right) => left != right,
    '===': (left, right) => left === right,
    '!==': (left, right) => left !== right,
  },
  {
    '<': (left, right) => left < right,
    '>': (left, right) => left > right,
    '<=': (left, right) => left <= right,
    '>=': (left, right) => left >= right,
  },
  { '+': (left: number, right: number) => left + right, '-': (left, right) => left - right },
  { '*': (left, right) => left * right, '/': (left, right) => left / right, '%': (left, right) => left % right },
];

const CONSTANTS: Record<string, unknown> = { true: true, false: false, null: null, undefined: undefined };

/**
 * Keeps the owner beside the value so that a following call can pass it as "this", and notes
 * whether the owner was null or undefined.
 */
function readFrom(reach: Reach, name: Evaluate): Reach {
  return (names) => {
    const owner = reach(names).value;
    return { owner, value: readMember(owner, name(names)), ownerMissing: owner === undefined || owner === null };
  };
}

/** Turns an expression into a function, without handing its text to the page's own interpreter. */
export class Parser {
  readonly #lexer: Lexer;
  readonly #findFilter: (name: string) => ExpressionFilter | undefined;

  constructor(lexer: Lexer, findFilter: (name: string) => ExpressionFilter | undefined) {
    this.#lexer = lexer;
    this.#findFilter = findFilter;
  }

  parse(source: string): Evaluator {
    // Each parse gets its own Reader and so its own cursor, which lets one Parser serve many
    // expressions.
    const evaluate = new Reader(source, this.#lexer.lex(source), this.#findFilter).readAll();
    return Object.assign((scope?: unknown, locals?: unknown) => evaluate({ scope, locals }), { definition: source });
  }
}

/** One pass over the words of one expression. */
class Reader {
  #position = 0;

  constructor(
    readonly source: string,
    readonly tokens: Token[],
    readonly findFilter: (name: string) => ExpressionFilter | undefined,
  ) {}

  readAll(): Evaluate {
    const statements: Evaluate[] = [];
    while (this.#position < this.tokens.length) {
      // Empty statements are skipped. "1; 2; .5e1" runs three statements and gives the last value,
      // 5; an empty text runs none and gives undefined.
      if (this.#take(';')) continue;
      statements.push(this.#filtered());
      // Whatever follows a statement must be ";" or the end, so "a b" fails at b.
      if (this.#position < this.tokens.length && !this.#isNext(';')) this.#fail();
    }
    return (names) => {
      let result: unknown;
      for (const statement of statements) result = statement(names);
      return result;
    };
  }

  #filtered(): Evaluate {
    let value = this.#choice();
    while (this.#take('|')) value = this.#filter(value);
    return value;
  }

  #filter(value: Evaluate): Evaluate {
    const name = this.#takeName();
    // Bound at parsing: replacing the filter later does not alter expressions already compiled.
    const filter = this.findFilter(name);
    if (!filter) throw new SyntaxError(`The expression "${this.source}" names the filter "${name}", which is unknown.`);
    const args: Evaluate[] = [];
    // Arguments are read as choices, which stop at "|", so in "a | f:b | g" the result of f goes
    // on to g.
    while (this.#take(':')) args.push(this.#choice());
    return (names) => allowValue(filter(value(names), ...args.map((arg) => arg(names))));
  }

  #choice(): Evaluate {
    const condition = this.#either();
    if (!this.#take('?')) return condition;
    const whenTrue = this.#choice();
    this.#expect(':');
    // Reading a whole choice here makes chains nest to the right: with count 3, 'count > 5 ?
    // "many" : count > 2 ? "some" : "few"' fails the first test, passes the second and gives
    // "some".
    const whenFalse = this.#choice();
    return (names) => (condition(names) ? whenTrue(names) : whenFalse(names));
  }

  #either(): Evaluate {
    const left = this.#both();
    if (!this.#take('||')) return left;
    const right = this.#either();
    // The right side runs only if the left is falsy, and the operand itself is returned, not a
    // boolean: "none || name" gives 'Ann'.
    return (names) => left(names) || right(names);
  }

  #both(): Evaluate {
    const left = this.#binary(0);
    if (!this.#take('&&')) return left;
    const right = this.#both();
    return (names) => left(names) && right(names);
  }

  #binary(level: number): Evaluate {
    const operations = LEVELS[level];
    if (!operations) return this.#unary();
    let left = this.#binary(level + 1);
    for (let next = this.#next(); next?.kind === 'operator'; next = this.#next()) {
      const operation = Object.hasOwn(operations, next.text) ? operations[next.text] : undefined;
      // An operator of another level is left in place for the caller's loop.
      if (!operation) break;
      this.#position++;
      // A constant copy is needed because left is reassigned below; a closure over left would end
      // up calling itself.
      const first = left;
      const second = this.#binary(level + 1);
      // Folds to the left. For "count + 2 * 3 - 1" with count 3, the tighter level yields 6, then
      // 3 + 6 is 9 and 9 - 1 is 8.
      left = (names) => operation(first(names) as never, second(names) as never);
    }
    return left;
  }

  #unary(): Evaluate {
    if (this.#take('!')) {
      const value = this.#unary();
      return (names) => !value(names);
    }
    if (this.#take('-')) {
      const value = this.#unary();
      return (names) => -(value(names) as number);
    }
    if (this.#take('+')) {
      const value = this.#unary();
      return (names) => Number(value(names));
    }
    return this.#reached();
  }

  /** A value and whatever is read from it or called on it. */
  #reached(): Evaluate {
    let reach = this.#start();
    for (;;) {
      if (this.#take('.')) {
        const name = this.#takeName();
        reach = readFrom(reach, () => name);
      } else if (this.#take('[')) {
        const name = this.#choice();
        this.#expect(']');
        reach = readFrom(reach, name);
      } else if (this.#take('(')) {
        reach = this.#call(reach, this.#list(')'));
      } else {
        const end = reach;
        return (names) => end(names).value;
      }
    }
  }

  #call(reach: Reach, args: Evaluate[]): Reach {
    return (names) => {
      const { owner, value, ownerMissing } = reach(names);
      // Calling a member of nothing gives undefined, as in "missing.deep.act()". A bare
      // "nothing()" has the scope as owner, so it goes on and throws.
      if (ownerMissing) return { value: undefined };
      if (!isCallable(value)) throw new TypeError(`"${this.source}" calls something that is not a function.`);
      const values = args.map((arg) => arg(names));
      // The result carries no owner, so calling it in turn runs without a "this".
      return { value: allowValue(Reflect.apply(value, owner, values)) };
    };
  }

  #start(): Reach {
    const token = this.#next();
    // Constants are excluded here, so a scope member called "true" cannot shadow the literal.
    if (token?.kind === 'name' && !Object.hasOwn(CONSTANTS, token.text)) {
      this.#position++;
      return ({ scope, locals }) => {
        // Decided at each run, not at parsing, so one compiled expression may find a name in the
        // locals once and in the scope the next time.
        const owner = hasMember(locals, token.text) ? locals : scope;
        return { owner, value: readMember(owner, token.text) };
      };
    }
    const value = this.#primary();
    return (names) => ({ value: value(names) });
  }

  #primary(): Evaluate {
    const token = this.#next();
    if (!token) return this.#fail();
    this.#position++;
    if (token.kind === 'literal') return () => token.value;
    if (token.kind === 'name') return () => CONSTANTS[token.text];
    if (token.text === '(') {
      const inner = this.#filtered();
      this.#expect(')');
      return inner;
    }
    if (token.text === '[') {
      const entries = this.#list(']');
      return (names) => entries.map((entry) => entry(names));
    }
    if (token.text === '{') return this.#record();
    // Steps back over the token consumed above, so that the error names it and not its successor.
    this.#position--;
    return this.#fail();
  }

  #record(): Evaluate {
    const members: [string, Evaluate][] = [];
    while (!this.#take('}')) {
      // A comma must be followed by another member, so "{a: 1,}" is refused; #list treats its
      // entries alike.
      if (members.length > 0) this.#expect(',');
      const key = this.#next();
      if (!key || key.kind === 'operator') return this.#fail();
      this.#position++;
      this.#expect(':');
      members.push([key.kind === 'literal' ? String(key.value) : key.text, this.#choice()]);
    }
    // If a key occurs twice, the later value wins.
    return (names) => Object.fromEntries(members.map(([key, value]) => [key, value(names)]));
  }

  #list(end: string): Evaluate[] {
    const entries: Evaluate[] = [];
    while (!this.#take(end)) {
      if (entries.length > 0) this.#expect(',');
      // Entries may carry filters without parentheses, unlike the values in #record, which are
      // read as choices.
      entries.push(this.#filtered());
    }
    return entries;
  }

  #next(): Token | undefined {
    return this.tokens[this.#position];
  }

  #isNext(operator: string): boolean {
    const next = this.#next();
    return next?.kind === 'operator' && next.text === operator;
  }

  #take(operator: string): boolean {
    if (!this.#isNext(operator)) return false;
    this.#position++;
    return true;
  }

  #expect(operator: string): void {
    if (!this.#take(operator)) this.#fail(operator);
  }

  #takeName(): string {
    const next = this.#next();
    if (next?.kind !== 'name') return this.#fail();
    this.#position++;
    return next.text;
  }

  /**
   * Positions are reported from one: in "a b" the offset 1 of b becomes "at 2". The return type
   * never lets callers return this call whatever they have to deliver.
   */
  #fail(expected?: string): never {
    const next = this.#next();
    const found = next ? `"${next.text}" at ${next.at + 1}` : 'its end';
    const wanted = expected ? `: "${expected}" is missing there` : '';
    throw new SyntaxError(`The expression "${this.source}" cannot be read at ${found}${wanted}.`);
  }
}
