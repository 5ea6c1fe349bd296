import { yieldWhenDue } from '../../base/slices';

const DRAWN = new Set(['path', 'line', 'rect', 'circle', 'ellipse', 'polygon', 'polyline']);
/** Their content shows only where something refers to it. */
const HIDDEN = new Set(['defs', 'clipPath', 'mask', 'pattern', 'marker', 'symbol']);
const LINK = 'http://www.w3.org/1999/xlink';

/** More would fill the memory, and a few hundred bytes can ask for billions. */
export const MOST_OUTLINES = 100_000;
const MOST_VISITS = 10 * MOST_OUTLINES;

/** The drawing asks for more than a sketch can hold. */
export class DrawingTooLarge extends Error {
  constructor(readonly reason: 'tooManyOutlines' | 'tooManyCrossings') {
    super(reason);
  }
}

interface DrawnElement {
  element: Element;
  /** What opens the groups around it. */
  groups: string;
  depth: number;
}

const escapeText = (text: string) => text.replace(/&/g, '&amp;').replace(/</g, '&lt;').replace(/"/g, '&quot;');

/** Names with a prefix belong to the program that made the drawing. */
const writeAttributes = ({ attributes }: Element, isWanted = (_name: string) => true) =>
  Array.from(attributes)
    .filter(({ name }) => !name.includes(':') && isWanted(name))
    .map(({ name, value }) => ` ${name}="${escapeText(value)}"`)
    .join('');

const isOfGroups = (name: string) => ['transform', 'style', 'class', 'display'].includes(name);

function openGroup(element: Element): string {
  const place = (name: string) => Number.parseFloat(element.getAttribute(name) ?? '') || 0;
  const isMoved = element.nodeName === 'use' && (place('x') !== 0 || place('y') !== 0);
  return `<g${writeAttributes(element, isOfGroups)}>${isMoved ? `<g transform="translate(${place('x')} ${place('y')})">` : '<g>'}`;
}

/** Every drawn element in order, those that are used again each time. */
async function listDrawn(root: Element): Promise<DrawnElement[]> {
  const drawn: DrawnElement[] = [];
  const around = new Set<Element>();
  let visits = 0;

  async function visit(element: Element, groups: string, depth: number): Promise<void> {
    if (++visits > MOST_VISITS || drawn.length > MOST_OUTLINES) throw new DrawingTooLarge('tooManyOutlines');
    if (visits % 1000 === 0) await yieldWhenDue();
    if (DRAWN.has(element.nodeName)) {
      drawn.push({ element, groups, depth });
      return;
    }
    // One that uses itself would never end.
    if (around.has(element)) return;
    around.add(element);
    const within = groups + openGroup(element);
    const link = element.getAttributeNS(LINK, 'href') || element.getAttribute('href') || '';
    const used = element.nodeName === 'use' && root.ownerDocument.getElementById(link.slice(1));
    if (used) await visit(used, within, depth + 2);
    for (const child of element.children) {
      if (!HIDDEN.has(child.nodeName)) await visit(child, within, depth + 2);
    }
    around.delete(element);
  }

  await visit(root, '', 0);
  return drawn;
}

/** Neighbours share the groups around them. */
function write(drawn: readonly DrawnElement[]): string {
  let text = '';
  for (const [at, { element, groups, depth }] of drawn.entries()) {
    if (drawn[at - 1]?.groups !== groups) text += groups;
    text += `<${element.nodeName}${writeAttributes(element)}/>`;
    if (drawn[at + 1]?.groups !== groups) text += '</g>'.repeat(depth);
  }
  return text;
}

/**
 * The drawing in pieces that each take little time to read. It is never put into a page: whatever scripts it holds stay
 * dead. `tellDamage` is called when it can be read only up to some place.
 */
export async function* cutDrawing(svgText: string, size: number, tellDamage?: () => void): AsyncGenerator<string> {
  const { documentElement } = new DOMParser().parseFromString(svgText, 'image/svg+xml');
  if (documentElement.querySelector('parsererror')) tellDamage?.();
  const drawn = await listDrawn(documentElement);
  const sheets = Array.from(documentElement.querySelectorAll('style'), ({ textContent }) => textContent ?? '');
  const styles = `<style>${escapeText(sheets.join('\n'))}</style>`;
  for (let from = 0; from < drawn.length; from += size) {
    yield `<svg xmlns="http://www.w3.org/2000/svg">${styles}${write(drawn.slice(from, from + size))}</svg>`;
  }
}
