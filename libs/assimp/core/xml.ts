import { makeUniqueNames } from './uniqueNames';

const ENTITIES: Record<string, string> = { lt: '<', gt: '>', amp: '&', quot: '"', apos: "'" };

/** The five standard entities and characters by number; nothing that a file defines itself. */
function decodeEntities(text: string): string {
  if (!text.includes('&')) return text;
  return text.replace(/&(#x[\da-f]+|#\d+|\w+);/gi, (whole, name: string) => {
    if (name[0] !== '#') return ENTITIES[name] ?? whole;
    const code = name[1].toLowerCase() === 'x' ? Number.parseInt(name.slice(2), 16) : Number(name.slice(1));
    return code <= 0x10ffff ? String.fromCodePoint(code) : whole;
  });
}

export const encodeEntities = (text: string): string =>
  text.replace(
    /[&<>"']/g,
    (character) => `&${Object.entries(ENTITIES).find(([, plain]) => plain === character)?.[0]};`,
  );

export interface XmlElement {
  /** Without a namespace. */
  name: string;
  attributes: Record<string, string>;
  children: XmlElement[];
  text: string;
}

const withoutNamespace = (name: string) => name.slice(name.indexOf(':') + 1);

export function readAttributes(tag: string): Record<string, string> {
  const attributes: Record<string, string> = Object.create(null);
  for (const [, name, double, single] of tag.matchAll(/([^\s=]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g)) {
    attributes[withoutNamespace(name)] = decodeEntities(double ?? single);
  }
  return attributes;
}

/** The end of the tag that begins at `from`; a ">" within quotes is part of a value. */
function findTagEnd(text: string, from: number): number {
  for (let at = from; at < text.length; at++) {
    const character = text[at];
    if (character === '>') return at;
    if (character !== '"' && character !== "'") continue;
    at = text.indexOf(character, at + 1);
    if (at < 0) break;
  }
  throw new Error('The XML in the file breaks off in the middle.');
}

function findEnd(text: string, mark: string, from: number): number {
  const end = text.indexOf(mark, from);
  if (end < 0) throw new Error('The XML in the file breaks off in the middle.');
  return end + mark.length;
}

/** Everything that is no element: declarations, notes, plain character data. */
function skipMarkup(text: string, start: number, addText: (text: string) => void): number | undefined {
  if (text.startsWith('<!--', start)) return findEnd(text, '-->', start);
  if (text.startsWith('<?', start)) return findEnd(text, '?>', start);
  if (text.startsWith('<![CDATA[', start)) {
    const end = findEnd(text, ']]>', start);
    addText(text.slice(start + 9, end - 3));
    return end;
  }
  if (!text.startsWith('<!', start)) return undefined;
  const [end, inner] = [findTagEnd(text, start), text.indexOf('[', start)];
  return inner >= 0 && inner < end ? findTagEnd(text, findEnd(text, ']', inner)) + 1 : end + 1;
}

/**
 * Reads a document into elements. `take` gets every element as it ends and may keep it from its parent by answering
 * true: the millions of points of a large file need not lie about as objects.
 */
export function parseXml(text: string, take: (element: XmlElement) => boolean = () => false): XmlElement {
  const root: XmlElement = { name: '', attributes: {}, children: [], text: '' };
  const open: XmlElement[] = [root];
  const addText = (added: string) => {
    const parent = open[open.length - 1];
    if (/\S/.test(added)) parent.text += added;
  };
  const close = () => {
    const [parent, element] = open.slice(-2);
    if (!element) throw new Error('The XML in the file closes an element that it never opened.');
    open.pop();
    if (!take(element)) parent.children.push(element);
  };
  let at = 0;
  for (;;) {
    const start = text.indexOf('<', at);
    if (start < 0) break;
    if (start > at) addText(decodeEntities(text.slice(at, start)));
    const behind = skipMarkup(text, start, addText);
    if (behind !== undefined) {
      at = behind;
      continue;
    }
    const end = findTagEnd(text, start);
    if (text[start + 1] === '/') close();
    else {
      const isEmpty = text[end - 1] === '/';
      const tag = text.slice(start + 1, isEmpty ? end - 1 : end);
      const [name = ''] = /^\S*/.exec(tag) ?? [];
      open.push({
        name: withoutNamespace(name),
        attributes: readAttributes(tag.slice(name.length)),
        children: [],
        text: '',
      });
      if (isEmpty) close();
    }
    at = end + 1;
  }
  if (open.length !== 1) throw new Error('The XML in the file breaks off in the middle.');
  return root;
}

export const findChildren = (element: XmlElement, name: string): XmlElement[] =>
  element.children.filter((child) => child.name === name);

/** Every element below, in the order of the document. */
export function* descend(element: XmlElement): Generator<XmlElement> {
  for (const child of element.children) {
    yield child;
    yield* descend(child);
  }
}

export const toIdentifier = (name: string): string =>
  name.replace(/[^\p{L}\p{N}_.-]/gu, '_').replace(/^(?=[\d.-]|$)/, '_');

/** Names of nodes are identifiers, each used once in a document. */
export function makeIdentifiers(): (name: string) => string {
  const makeUnique = makeUniqueNames();
  return (name) => makeUnique(toIdentifier(name));
}
