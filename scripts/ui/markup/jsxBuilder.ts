import { type ComponentType, createElement, Fragment, type ReactNode } from 'react';
import { Corvane } from '../../core/root';
import { Services } from '../../core/services';
import { MarkupNode, Placeholder } from './markupNode';
import { MarkupParser } from './markupParser';

type Properties = Readonly<Record<string, unknown>> | null;
type ElementMaker = (properties?: Properties, ...children: ReactNode[]) => ReactNode;
type ElementType = string | ComponentType<object>;

const TAGS = ['h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'p', 'div', 'ul', 'ol', 'li', 'button', 'a', 'img'] as const;

/** Makes component elements from tagged text: jsx`<p class=${name}>Hello</p>`. */
export interface JSXBuilder extends Readonly<Record<(typeof TAGS)[number], ElementMaker>> {
  /** One element, several in a fragment, or nothing for an empty text. */
  jsx(parts: readonly string[], ...values: unknown[]): ReactNode;
  createElement(type: ElementType, properties?: Properties, ...children: ReactNode[]): ReactNode;
  element: JSXBuilder['createElement'];
  component: JSXBuilder['createElement'];
  fragment: ElementMaker;
}

declare module '../../core/services' {
  interface ServiceMap {
    jsxBuilder: JSXBuilder;
  }
}

declare module '../../core/root' {
  interface RootMembers {
    JSXBuilder: JSXBuilder;
  }
}

const OUTPUT = Symbol('JSX OUTPUT TOKEN');

/** One entry per place in the code: a tagged text hands over the same list each time. */
const parsed = new WeakMap<readonly string[], MarkupNode>();

function markAsOutput(built: unknown): ReactNode {
  if (typeof built === 'object' && built !== null && !Object.isFrozen(built)) Reflect.set(built, OUTPUT, true);
  return built as ReactNode;
}

function readType(node: MarkupNode, values: readonly unknown[], path: string): ElementType {
  if (node.tagName !== undefined) return node.tagName;
  const { tagValue, tagClosureValue } = node;
  if (!tagValue || !tagClosureValue) {
    throw new Error(`Broken ${node.describeSelf(values)} tag closure information inside ${path}`);
  }
  const type = values[tagValue.position];
  if (type !== values[tagClosureValue.position]) {
    throw new Error(`Closing tag name or function does not match closing tag inside ${path}`);
  }
  if (typeof type !== 'string' && typeof type !== 'function') {
    throw new Error(`Dynamic tag should be a string or function to be able to create proper component inside ${path}`);
  }
  return type as ElementType;
}

function build(item: unknown, values: readonly unknown[], path: readonly string[]): ReactNode {
  if (item instanceof Placeholder) return values[item.position] as ReactNode;
  if (!(item instanceof MarkupNode)) return item as ReactNode;
  const inner = [...path, item.describeSelf(values)];
  const type = item.isFragment ? Fragment : readType(item, values, path.join('/'));
  const children = item.children.map((child) => build(child, values, inner));
  return markAsOutput(createElement(type, item.isFragment ? null : item.buildProps(values), ...children));
}

function jsx(parts: readonly string[], ...values: unknown[]): ReactNode {
  let root = parsed.get(parts);
  if (!root) {
    root = new MarkupParser().parse(parts);
    parsed.set(parts, root);
  }
  if (root.children.length === 0) return undefined;
  return build(root.children.length === 1 ? root.children[0] : root, values, [root.describeSelf(values)]);
}

const makeElement: JSXBuilder['createElement'] = (type, properties, ...children) =>
  createElement(type, properties, ...children);

const makeFragment: ElementMaker = (properties, ...children) =>
  createElement(Fragment, properties && 'key' in properties ? properties : null, ...children);

const shortcuts = Object.fromEntries(
  TAGS.map((tag) => [
    tag,
    (properties?: Properties, ...children: ReactNode[]) => makeElement(tag, properties, ...children),
  ]),
) as Record<(typeof TAGS)[number], ElementMaker>;

const jsxBuilder: JSXBuilder = {
  jsx,
  createElement: makeElement,
  element: makeElement,
  component: makeElement,
  fragment: makeFragment,
  ...shortcuts,
};

Corvane.JSXBuilder ??= jsxBuilder;
Services.addConstant('jsxBuilder', Corvane.JSXBuilder);
