import { THREEkv } from '../../../kernel/base/namespace';

declare module '../../../kernel/base/namespace' {
  interface KernelMembers {
    AxisHelper: typeof AxisHelper;
  }
}

const SVG = 'http://www.w3.org/2000/svg';

function makeElement<Name extends 'svg' | 'g' | 'line' | 'text'>(
  name: Name,
  attributes: Readonly<Record<string, string>> = {},
): SVGElementTagNameMap[Name] {
  const element = document.createElementNS(SVG, name);
  for (const [attribute, value] of Object.entries(attributes)) element.setAttribute(attribute, value);
  return element;
}

const makeLine = () => makeElement('line', { id: 'iconXAxis', x1: '45', y1: '45', x2: '0', y2: '0' });

function makeText(content: string): SVGTextElement {
  const text = makeElement('text', { id: 'iconXAxisText', x: '50', y: '50' });
  text.textContent = content;
  return text;
}

/** The axis icon of one view; its owner turns it with the camera. */
export class AxisHelper {
  readonly dom = document.createElement('div');
  readonly lineX = makeLine();
  readonly textX = makeText('X');
  readonly lineY = makeLine();
  readonly textY = makeText('Y');
  readonly lineZ = makeLine();
  readonly textZ = makeText('Z');

  constructor(className: string, onClick: (event: MouseEvent) => void) {
    this.dom.className = className;
    this.dom.addEventListener('click', onClick);
    const group = makeElement('g');
    group.append(this.lineX, this.textX, this.lineY, this.textY, this.lineZ, this.textZ);
    const drawing = makeElement('svg', { width: '90', height: '90' });
    drawing.append(group);
    this.dom.append(drawing);
  }
}

THREEkv.AxisHelper = AxisHelper;
