/*
 * Reads the text form of FBX into the same kind of nodes as the binary form, and prints such nodes
 * as text. The text is first cut into tokens, without its notes; a reader then goes through them
 * once, calling itself for each block in braces. Lists inside a Geometry become numbers, while
 * other values stay as the tokens they were, quotes included, and are printed back unchanged.
 */
import type { FbxNode, FbxValue } from '../writers/fbxNodes';

/** A note, a list of numbers as a whole, a text, a mark, a name, or a number or word. */
const TOKEN = /;[^\n]*|\*\d+\s*\{\s*a:[^}]*\}|"[^"]*"|[{},]|[\w|-]+:(?=[\s*"{]|$)|[^\s,{}"]+/gm;

/**
 * A value such as 12:30:15 is no name, as its last character is not a colon.
 */
const isName = (token: string | undefined) => token !== undefined && /^[\w|-]+:$/.test(token);

function readList(token: string): Float64Array {
  // From "*3 { a: 1,2,3 }" this keeps " 1,2,3 "; Number ignores the spaces and line breaks around
  // each part.
  const numbers = token.slice(token.indexOf(':') + 1, -1).split(',');
  return Float64Array.from(numbers, Number);
}

class TextReader {
  #at = 0;
  readonly #tokens: string[];

  constructor(text: string) {
    this.#tokens = (text.match(TOKEN) ?? []).filter((token) => token[0] !== ';');
  }

  readNodes(isShape: boolean): FbxNode[] {
    const nodes: FbxNode[] = [];
    // Stops at the first token that is no name. Whether that is right is for the caller to check:
    // a closing brace in a block, the end of the tokens at the top.
    while (isName(this.#tokens[this.#at])) nodes.push(this.#readNode(isShape));
    return nodes;
  }

  isAtEnd(): boolean {
    return this.#at === this.#tokens.length;
  }

  /** Only what describes shapes is taken apart. */
  #readNode(isShape: boolean): FbxNode {
    const name = this.#tokens[this.#at++].slice(0, -1);
    const values: FbxValue[] = [];
    for (let token = this.#tokens[this.#at]; token && !isName(token) && !'{}'.includes(token); ) {
      if (token !== ',') values.push(isShape && token[0] === '*' ? readList(token) : token);
      token = this.#tokens[++this.#at];
    }
    if (this.#tokens[this.#at] !== '{') return { name, values, children: [] };
    this.#at++;
    const children = this.readNodes(isShape || name === 'Geometry');
    if (this.#tokens[this.#at++] !== '}') throw new Error(`The part "${name}" of the FBX file has no end.`);
    return { name, values, children, hasEmptyBlock: children.length === 0 };
  }
}

export function readTextFbx(text: string): FbxNode[] {
  const reader = new TextReader(text);
  const nodes = reader.readNodes(false);
  if (!reader.isAtEnd()) throw new Error('The text of the FBX file could not be taken apart.');
  return nodes;
}

const printValue = (value: FbxValue) =>
  ArrayBuffer.isView(value) ? `*${(value as Float64Array).length} {\na: ${value}\n}` : String(value);

export const printTextFbx = (nodes: readonly FbxNode[]): string =>
  nodes
    .map(({ name, values, children, hasEmptyBlock }) => {
      // An empty block keeps its braces, so that it does not turn into a node without one.
      const block = children.length > 0 || hasEmptyBlock ? ` {\n${printTextFbx(children)}}` : '';
      return `${name}: ${values.map(printValue).join(', ')}${block}\n`;
    })
    .join('');
