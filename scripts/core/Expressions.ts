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
}

declare module './services' {
  interface ServiceMap {
    Expressions: Expressions;
  }
}

declare module './root' {
  interface RootMembers {
    Expressions: Expressions;
  }
}
