/** The names that markup can use: a row's own ones first, then those of the model. */
export type Scope = object;

/** One attribute at work on one element. */
export interface Binding<Value = unknown> {
  readonly element: HTMLElement;
  /** What a wildcard binder's "*" stood for: "click" for `rv-on-click`. */
  readonly rest: string;
  /** The object and the path in it that the attribute names. */
  readonly model: object;
  readonly keypath: string;
  readonly scope: Scope;
  readonly view: View;
  /** The bound value as it is now. */
  read(): Value;
  /** Writes a committed value into the model: `publish(binding.model, binding.keypath, value)`. */
  publish(model: object, keypath: string, value: Value): void;
}

/** What `rv-` + name does to an element. State per element goes to `uiHelper.setElementData`. */
export interface Binder<Value = unknown> {
  bind?(element: HTMLElement, binding: Binding<Value>): void;
  unbind?(element: HTMLElement, binding: Binding<Value>): void;
  /** Called with the first value right after `bind`, and with every new one before the next frame. */
  routine?(element: HTMLElement, value: Value, binding: Binding<Value>): void;
  getValue?(element: HTMLElement, binding: Binding<Value>): unknown;
  /** The view leaves the element's children alone: they are the binder's. */
  block?: boolean;
  /** Binders with a higher one act first; loops and conditions have theirs. */
  priority?: number;
}

type Routine<Value = unknown> = NonNullable<Binder<Value>['routine']>;

/** Changes a value on its way to the screen: `{size | toUnits 'mm'}`. */
export type Formatter = (value: never, ...args: never[]) => unknown;

/** An element that carries its own markup and model. */
export interface Component {
  template: string | (() => string);
  /**
   * Makes the model that the template is bound to. `attributes` holds a member per attribute of the element, under
   * the attribute's name in camel case: a path's value, followed as long as the view lives, or the plain text of an
   * attribute listed in `static`.
   */
  initialize(element: HTMLElement, attributes: Record<string, unknown>): object;
  static?: readonly string[];
  unbind?(element: HTMLElement, model: object): void;
}

/** Markup at work on a model. */
export interface View {
  readonly model: object;
  unbind(): void;
  /** Moves to another model, or reads again what can't be watched of the present one, before it returns. */
  update(model?: object): void;
}

const binders = new Map<string, Binder>();
const wildcards: { prefix: string; binder: Binder }[] = [];
const formatters = new Map<string, Formatter>();
const components = new Map<string, Component>();

/** A name that ends in "*" takes every attribute that begins like it. The last registration of a name counts. */
export function registerBinder<Value = unknown>(name: string, definition: Binder<Value> | Routine<Value>): void {
  const binder = (typeof definition === 'function' ? { routine: definition } : definition) as Binder;
  if (!name.endsWith('*')) {
    binders.set(name, binder);
    return;
  }
  const prefix = name.slice(0, -1);
  const known = wildcards.findIndex((wildcard) => wildcard.prefix === prefix);
  if (known >= 0) wildcards.splice(known, 1);
  wildcards.push({ prefix, binder });
  wildcards.sort((one, other) => other.prefix.length - one.prefix.length);
}

export function registerFormatter(name: string, formatter: Formatter): void {
  formatters.set(name, formatter);
}

export function registerComponent(elementName: string, component: Component): void {
  components.set(elementName.toLowerCase(), component);
}

export function findBinder(name: string): { binder: Binder; rest: string } | undefined {
  const binder = binders.get(name);
  if (binder) return { binder, rest: '' };
  const wildcard = wildcards.find(({ prefix }) => name.startsWith(prefix) && name.length > prefix.length);
  return wildcard && { binder: wildcard.binder, rest: name.slice(wildcard.prefix.length) };
}

export function findFormatter(name: string): Formatter | undefined {
  return formatters.get(name);
}

export function findComponent(elementName: string): Component | undefined {
  return components.get(elementName.toLowerCase());
}
