import { Corvane } from '../root';
import { Services } from '../services';
import { Lexer } from './expressionLexer';
import { Parser } from './expressionParser';

/** A compiled expression. Names are looked up in the locals first, then in the scope. */
export interface Evaluator {
  (scope?: unknown, locals?: unknown): unknown;
  /** The text it was compiled from. */
  definition: string;
}

export type TextGenerator = (scope?: unknown) => string;
export type ExpressionFilter = (value: unknown, ...args: unknown[]) => unknown;

export interface Expressions {
  compile: ((source: string) => Evaluator) & { cache?: Map<string, Evaluator> };
  /** Turns a text with parts in double braces into a function of the values they read. */
  interpolate(text: string | null | undefined | false): TextGenerator;
  /** What "value | name:argument" looks up. */
  filters: Record<string, ExpressionFilter>;
  Lexer: typeof Lexer;
  Parser: typeof Parser;
}

declare module '../services' {
  interface ServiceMap {
    Expressions: Expressions;
  }
}

declare module '../root' {
  interface RootMembers {
    Expressions: Expressions;
  }
}

const filters: Record<string, ExpressionFilter> = {};
const parser = new Parser(new Lexer(), (name) => (Object.hasOwn(filters, name) ? filters[name] : undefined));

const compile: Expressions['compile'] = (source) => {
  if (typeof source !== 'string') throw new TypeError(`src must be a string, instead saw '${typeof source}'`);
  compile.cache ??= new Map();
  const known = compile.cache.get(source);
  if (known) return known;
  const evaluator = parser.parse(source);
  compile.cache.set(source, evaluator);
  return evaluator;
};

/** Whether a text has parts to fill in: "}}" at its very start closes nothing. */
export function isTemplate(text: string): boolean {
  return text.includes('{{') && text.indexOf('}}') >= 2;
}

function interpolate(text: string | null | undefined | false): TextGenerator {
  if (!text) return () => '';
  if (!isTemplate(text)) return () => text;
  const pieces = text.split(/\{\{|\}\}/);
  return (scope) => pieces.map((piece, index) => (index % 2 === 0 ? piece : String(compile(piece)(scope)))).join('');
}

const expressions: Expressions = { compile, interpolate, filters, Lexer, Parser };

Corvane.Expressions = expressions;
Services.addConstant('Expressions', expressions);
