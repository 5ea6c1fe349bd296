import { isCallable } from '../../core/namespace';

export type PlaceholderPurpose = 'AttributeValue' | 'AttributesBag' | 'ComponentValue' | 'ContentValue' | 'TagClosure';

/** Where one of a call's values goes. */
export class Placeholder {
  readonly position: number;
  readonly purpose: PlaceholderPurpose;

  constructor(position: number, purpose: PlaceholderPurpose) {
    this.position = position;
    this.purpose = purpose;
  }
}

type Properties = Record<string, unknown>;

function toStyleName(name: string): string {
  const [first = '', ...rest] = name.trim().split('-');
  return first.toLowerCase() + rest.map((part) => part.charAt(0).toUpperCase() + part.slice(1)).join('');
}

function parseStyle(text: string): unknown {
  if (text.startsWith('{') && text.endsWith('}')) return JSON.parse(text);
  const declarations = text.split(';').map((declaration) => declaration.split(':'));
  if (declarations.some((pieces) => pieces.length !== 2)) {
    throw new Error(`The text "${text}" can't be used as CSS for the style property`);
  }
  return Object.fromEntries(declarations.map(([name = '', value = '']) => [toStyleName(name), value.trim()]));
}

function setProperty(properties: Properties, name: string, value: unknown): void {
  if (name === 'class') properties['className'] = value;
  else if (name === 'style' && typeof value === 'string') properties['style'] = parseStyle(value);
  else properties[name] = value;
}

/** A parsed element with places for the values of each call. */
export class MarkupNode {
  tagName: string | undefined;
  tagValue: Placeholder | undefined;
  tagClosureValue: Placeholder | undefined;
  readonly children: (string | MarkupNode | Placeholder)[] = [];
  readonly #literals: Properties = {};
  readonly #placeholders = new Map<string, Placeholder>();
  readonly #bags: Placeholder[] = [];

  get isNamedTag(): boolean {
    return this.tagName !== undefined;
  }

  get isDynamicTag(): boolean {
    return this.tagValue !== undefined;
  }

  get isFragment(): boolean {
    return !this.isNamedTag && !this.isDynamicTag;
  }

  describeSelf(values: readonly unknown[]): string {
    if (this.isFragment) return '<Fragment />';
    const tag = this.tagValue ? values[this.tagValue.position] : this.tagName;
    const name = isCallable(tag) ? tag.name || 'anonymous function' : typeof tag === 'string' ? tag : '[UNKNOWN]';
    return `<${name} />`;
  }

  addAttributeValue(name: string, value: string): void {
    setProperty(this.#literals, name, value);
  }

  addAttributePlaceholder(name: string, placeholder: Placeholder): void {
    this.#placeholders.set(name, placeholder);
  }

  addAttributeBagPlaceholder(placeholder: Placeholder): void {
    this.#bags.push(placeholder);
  }

  addContentPlaceholder(placeholder: Placeholder): void {
    this.children.push(placeholder);
  }

  setTagClosurePlaceholder(placeholder: Placeholder): void {
    this.tagClosureValue = placeholder;
  }

  /** An element closed in its opening tag is closed by the value that opened it. */
  handleSelfClosure(): void {
    this.tagClosureValue = this.tagValue;
  }

  /** Later settings replace earlier ones. */
  buildProps(values: readonly unknown[]): Properties {
    const properties = { ...this.#literals };
    for (const [name, { position }] of this.#placeholders) {
      if (values[position] !== undefined) setProperty(properties, name, values[position]);
    }
    for (const { position } of this.#bags) {
      const bag = values[position];
      if (typeof bag !== 'object' || bag === null) continue;
      for (const [name, value] of Object.entries(bag)) if (value !== undefined) setProperty(properties, name, value);
    }
    return properties;
  }
}
