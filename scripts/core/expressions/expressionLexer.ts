/**
 * Cuts an expression's text into literals, names and operators for the parser. Lexer.lex drives
 * one pattern along the text, and readString resolves the escapes of quoted literals. The offset
 * "at" counts from zero and lies before any blanks the match skips: in "a b" the b has 1.
 */
export type Token =
  | { kind: 'name' | 'operator'; text: string; at: number }
  | { kind: 'literal'; text: string; value: string | number; at: number };

/**
 * The first alternative that fits wins, so longer operators stand before their beginnings; "==="
 * would otherwise break into "==" and an unreadable "=". Numbers come before operators so that
 * ".5" is not read as a dot.
 */
const TOKEN =
  /\s*(?:(?<number>(?:\d+\.?\d*|\.\d+)(?:[eE][+-]?\d+)?)|(?<name>[A-Za-z_$][\w$]*)|(?<string>"(?:[^"\\]|\\.)*"|'(?:[^'\\]|\\.)*')|(?<operator>===|!==|==|!=|<=|>=|&&|\|\||[-+*/%<>!?:;,.|()[\]{}]))/suy;
const ESCAPES: Record<string, string> = { n: '\n', r: '\r', t: '\t', f: '\f', v: '\v', b: '\b' };

function readString(quoted: string): string {
  return quoted
    .slice(1, -1)
    .replace(/\\(?:u([\da-fA-F]{4})|(.))/gsu, (_, code: string | undefined, character: string) =>
      code ? String.fromCharCode(Number.parseInt(code, 16)) : (ESCAPES[character] ?? character),
    );
}

/** Splits an expression into its words. */
export class Lexer {
  lex(source: string): Token[] {
    // Blanks at the end would match no token and raise the error below.
    const text = source.trimEnd();
    const tokens: Token[] = [];
    // The pattern is shared and keeps its position, which after a full run is the end of the
    // previous text.
    TOKEN.lastIndex = 0;
    while (TOKEN.lastIndex < text.length) {
      const at = TOKEN.lastIndex;
      const found = TOKEN.exec(text)?.groups;
      if (!found) throw new SyntaxError(`The expression "${source}" has a character at ${at + 1} that means nothing.`);
      const { number, name, string, operator } = found;
      if (number !== undefined) tokens.push({ kind: 'literal', text: number, value: Number(number), at });
      else if (string !== undefined) tokens.push({ kind: 'literal', text: string, value: readString(string), at });
      else if (name !== undefined) tokens.push({ kind: 'name', text: name, at });
      else if (operator !== undefined) tokens.push({ kind: 'operator', text: operator, at });
    }
    return tokens;
  }
}
