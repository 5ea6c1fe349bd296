/*
 * Walks a piece of the page and builds a view: a list of parts that tie texts, attributes, loops,
 * conditions and component elements to expressions over a name scope. A part shows its value while
 * it is constructed. After that a change seen by its reader passes through scheduleSync and
 * arrives as sync(true), whereas update on a view calls sync(false) on its parts at once.
 * Conditions, loop rows and components hold nested views, which an update has to be passed down
 * to. Three weak maps keyed by node remember texts, loop templates and hidden elements, so the
 * same nodes can be bound again after unbind.
 */
import {
  type Expression,
  ExpressionReader,
  keypathOf,
  NameScope,
  parseExpression,
  tryParseExpression,
  writePath,
} from './expression';
import { isObject } from './observe';
import { type Binder, type Binding, type Component, findBinder, findComponent, type View } from './registry';
import { type Branch, Rows } from './rows';
import { forgetSync, type Part, scheduleSync } from './updates';

const PREFIX = 'rv-';
const LOOP = `${PREFIX}each-`;
const CONDITION = `${PREFIX}if`;
const INVERTED_CONDITION = `${PREFIX}unless`;
/**
 * Tag names of HTML elements are upper case, so these must be too. The content of such elements is
 * not walked, so braces in a script or a stylesheet are not taken for expressions; their own
 * attributes are still bound.
 */
const WITHOUT_TEXTS = new Set(['SCRIPT', 'STYLE', 'TEXTAREA']);
/** Attributes of a component's element that mean what they mean on any element. */
const OWN_ATTRIBUTES = /^(id|class|style|title|tabindex|hidden|role|(data-)?(ui-)?behavior|aria-.*)$/;

/** What unbinding leaves in the page can be bound again: the sources of what was replaced are kept here. */
const textSources = new WeakMap<Node, readonly (string | Expression)[]>();
/**
 * The key is the comment that stands in the page, the value the element it replaced. A later
 * binding meets only the comment and finds the template through it.
 */
const loopSources = new WeakMap<Node, Element>();
const hiddenBranches = new WeakMap<Node, Element>();

/** Binds an element and all below it. */
export function bindElement(element: Element, model: object): View {
  return new BoundBranch(element, new NameScope(model));
}

/** Binds what an element holds, but not the element itself. */
export function bindContent(container: Element, model: object): View {
  const view = new BoundParts(new NameScope(model));
  bindChildren(container, view);
  return view;
}

/**
 * Parts are updated and unbound in the order in which they were added, so children come before the
 * binders of the element around them.
 */
class BoundParts implements View {
  readonly scope: NameScope;
  readonly parts: Part[] = [];

  constructor(scope: NameScope) {
    this.scope = scope;
  }

  get model(): object {
    return this.scope.names;
  }

  update(model?: object): void {
    // The parts were given this same scope object, not the model, so a new model needs no
    // rebinding, only the fresh sync below.
    if (model) this.scope.names = model;
    for (const part of this.parts) part.sync(false);
  }

  unbind(): void {
    for (const part of this.parts) part.unbind();
    // With the list empty, a second unbind or a late update does nothing.
    this.parts.length = 0;
  }
}

class BoundBranch extends BoundParts implements Branch {
  root: ChildNode;

  constructor(root: Element, scope: NameScope) {
    super(scope);
    this.root = root;
    // A condition on the root itself may swap the element for its comment, now or at a later sync.
    // The callback keeps root pointing at the node that took the place.
    bindNode(root, this, (replaced) => {
      this.root = replaced;
    });
  }
}

type Replaced = (node: ChildNode) => void;

function bindChildren(parent: Node, view: BoundParts): void {
  // childNodes is live, and binding a loop or a condition replaces nodes and adds rows. Walking a
  // copy keeps fresh rows from being visited and bound a second time.
  for (const child of [...parent.childNodes]) bindNode(child, view);
}

function bindNode(node: ChildNode, view: BoundParts, replaced?: Replaced): void {
  if (node instanceof Text) {
    const sources = findTextSources(node);
    if (sources) view.parts.push(new TextPart(node, sources, view.scope));
  } else if (node instanceof Comment) {
    // A comment matters only if an earlier binding left it as the marker of a loop or the
    // placeholder of a hidden element; other comments are in neither map.
    const loop = loopSources.get(node);
    if (loop) view.parts.push(new LoopPart(node, loop, view.scope));
    const hidden = hiddenBranches.get(node);
    if (hidden) view.parts.push(new ConditionPart(hidden, node, view.scope, replaced));
  } else if (node instanceof Element) {
    bindAnyElement(node, view, replaced);
  }
}

function bindAnyElement(element: Element, view: BoundParts, replaced?: Replaced): void {
  const names = element.getAttributeNames();
  // Loops are tested before conditions. An element with both becomes a loop, and as its rows keep
  // the condition attribute, the condition is decided for each row in that row's own scope.
  if (names.some((name) => name.startsWith(LOOP))) {
    const marker = document.createComment(LOOP);
    // The marker has to be in the page before LoopPart is constructed, since its constructor
    // already shows the rows.
    element.replaceWith(marker);
    loopSources.set(marker, element);
    view.parts.push(new LoopPart(marker, element, view.scope));
  } else if (names.includes(CONDITION) || names.includes(INVERTED_CONDITION)) {
    // The new comment is not in the page yet; it gets there only when the condition hides the
    // element.
    view.parts.push(new ConditionPart(element, document.createComment(CONDITION), view.scope, replaced));
  } else {
    bindPlainElement(element, view);
  }
}

/** The element's own binders come last: a select box shows its value only once its options are there. */
function bindPlainElement(element: Element, view: BoundParts): void {
  // The binders must be known before the children are touched, because a block binder keeps this
  // walk out of the element's content. A component does too: its template replaces whatever the
  // element held.
  const attributes = findBinders(element);
  const component = findComponent(element.localName);
  if (component) view.parts.push(new ComponentPart(element as HTMLElement, component, view.scope));
  else if (!WITHOUT_TEXTS.has(element.tagName) && !attributes.some(({ binder }) => binder.block)) {
    bindChildren(element, view);
  }
  for (const attribute of attributes) view.parts.push(new AttributePart(element as HTMLElement, attribute, view));
}

interface BoundAttribute {
  binder: Binder;
  rest: string;
  expression: Expression | undefined;
}

function findBinders(element: Element): BoundAttribute[] {
  const found: BoundAttribute[] = [];
  for (const name of element.getAttributeNames()) {
    // The condition attributes belong to ConditionPart. Loop attributes need no test, as an
    // element that has one never gets this far.
    if (!name.startsWith(PREFIX) || name === CONDITION || name === INVERTED_CONDITION) continue;
    const match = findBinder(name.slice(PREFIX.length));
    if (!match) continue;
    const text = element.getAttribute(name)?.trim();
    found.push({ ...match, expression: text ? parseExpression(text) : undefined });
  }
  // Higher priority comes first and a missing one counts as 0. The sort is stable, so priorities
  // none, 10, 0 give 10, none, 0.
  return found.sort((one, other) => (other.binder.priority ?? 0) - (one.binder.priority ?? 0));
}

function findTextSources(node: Text): readonly (string | Expression)[] | undefined {
  // Remembered sources win over the present text: once bound, "Hi {name}" may read "Hi Ann" and
  // has no braces left to find.
  const known = textSources.get(node);
  if (known || !node.data.includes('{')) return known;
  // The capture group puts expressions at odd indexes: "Hi {name}!" splits into "Hi ", "name" and
  // "!". A piece that does not parse gets its braces back and stays text.
  const sources = node.data.split(/\{([^{}]+)\}/).map((piece, index) => {
    if (index % 2 === 0) return piece;
    return tryParseExpression(piece.trim()) ?? `{${piece}}`;
  });
  if (sources.every((source) => typeof source === 'string')) return undefined;
  textSources.set(node, sources);
  return sources;
}

/**
 * Only null and undefined become empty; 0 and false are shown as "0" and "false".
 */
export function toText(value: unknown): string {
  return value === undefined || value === null ? '' : String(value);
}

/** A failing part is reported; the rest of its panel stays usable. */
function guarded(action: () => void): void {
  // The error ends here, so a constructor that calls this still finishes and its part joins the
  // view.
  try {
    action();
  } catch (error) {
    globalThis.reportAppError(error);
  }
}

class TextPart implements Part {
  readonly #node: Text;
  readonly #sources: (string | ExpressionReader)[];

  constructor(node: Text, sources: readonly (string | Expression)[], scope: NameScope) {
    this.#node = node;
    const changed = () => scheduleSync(this);
    this.#sources = sources.map((source) =>
      typeof source === 'string' ? source : new ExpressionReader(source, scope, changed),
    );
    this.sync();
  }

  sync(): void {
    guarded(() => {
      let text = '';
      // The whole text is joined before the node is touched. If a read throws, the node keeps its
      // former text.
      for (const source of this.#sources) text += typeof source === 'string' ? source : toText(source.read());
      if (this.#node.data !== text) this.#node.data = text;
    });
  }

  unbind(): void {
    // A part may already be queued when it is unbound; without this it would write to the page
    // once more.
    forgetSync(this);
    for (const source of this.#sources) if (typeof source !== 'string') source.stop();
  }
}

/**
 * No model value is identical to this symbol, so the comparison in sync fails after typing and the
 * value is shown again.
 */
const TYPED = Symbol('typed');

class AttributePart implements Part, Binding {
  readonly element: HTMLElement;
  readonly rest: string;
  readonly view: View;
  readonly keypath: string;
  readonly #binder: Binder;
  readonly #scope: NameScope;
  readonly #reader: ExpressionReader | undefined;
  #shown: unknown;

  constructor(element: HTMLElement, { binder, rest, expression }: BoundAttribute, view: BoundParts) {
    this.element = element;
    this.rest = rest;
    this.view = view;
    this.keypath = expression ? keypathOf(expression) : '';
    this.#binder = binder;
    this.#scope = view.scope;
    // A binder without a routine has nothing to redraw, so changes are not followed; it can still
    // call read when it needs the value.
    const changed = binder.routine ? () => scheduleSync(this) : undefined;
    this.#reader = expression && new ExpressionReader(expression, view.scope, changed);
    // bind runs before the first routine call, and each is guarded by itself, so an error in bind
    // does not keep the value from being shown.
    guarded(() => binder.bind?.(element, this));
    if (binder.routine) guarded(() => this.#show(this.read()));
  }

  get model(): object {
    // For the keypath "order.total" this asks for the owner of "order". Without an expression the
    // name asked for is empty.
    return this.#scope.ownerOf(this.keypath.split('.')[0] ?? '');
  }

  get scope(): object {
    return this.#scope.record;
  }

  read(): unknown {
    return this.#reader?.read();
  }

  publish(model: object, keypath: string, value: unknown): void {
    // The element shows what was typed: whatever the model makes of it has to be shown again.
    this.#shown = TYPED;
    if (keypath) writePath(model, keypath, value);
  }

  sync(written: boolean): void {
    if (!this.#binder.routine) return;
    guarded(() => {
      const value = this.read();
      // An object can change inside and remain the same object, so it is shown again when the
      // model told of a change. Equal scalars are skipped either way, NaN included.
      if (Object.is(value, this.#shown) && !(written && isObject(value))) return;
      this.#show(value);
    });
  }

  unbind(): void {
    forgetSync(this);
    this.#reader?.stop();
    guarded(() => this.#binder.unbind?.(this.element, this));
  }

  #show(value: unknown): void {
    // Set before the routine runs, so that a publish made from within the routine leaves its typed
    // mark standing.
    this.#shown = value;
    this.#binder.routine?.(this.element, value, this);
  }
}

class LoopPart implements Part {
  readonly #rows: Rows;
  readonly #reader: ExpressionReader;

  constructor(marker: Comment, template: Element, scope: NameScope) {
    const attribute = template.getAttributeNames().find((name) => name.startsWith(LOOP)) ?? LOOP;
    // Rows are made from a copy without the loop attribute, or each row would become a loop again.
    // The template itself keeps the attribute, which a later binding reads.
    const row = template.cloneNode(true) as Element;
    row.removeAttribute(attribute);
    const bindRow = (element: Element, names: NameScope) => new BoundBranch(element, names);
    // The rest of the attribute name becomes the row's name: "rv-each-line-item" gives "lineItem".
    this.#rows = new Rows(marker, row, toCamelCase(attribute.slice(LOOP.length)), scope, bindRow);
    const expression = parseExpression(template.getAttribute(attribute) ?? '');
    this.#reader = new ExpressionReader(expression, scope, () => scheduleSync(this));
    this.sync(true);
  }

  sync(written: boolean): void {
    guarded(() => {
      const items = this.#reader.read();
      // The items are copied into an array first. Null, strings and plain objects are not iterable
      // here and give no rows.
      this.#rows.show(isIterable(items) ? [...items] : []);
    });
    // After a change in the model, the rows' own readers tell of what changed inside them. An
    // update from above has to be handed down.
    if (!written) this.#rows.update();
  }

  unbind(): void {
    forgetSync(this);
    this.#reader.stop();
    this.#rows.clear();
  }
}

function isIterable(value: unknown): value is Iterable<unknown> {
  return typeof value === 'object' && value !== null && Symbol.iterator in value;
}

export function toCamelCase(name: string): string {
  return name.replace(/-(\w)/g, (_, letter: string) => letter.toUpperCase());
}

/**
 * The element and a comment take turns at one place in the page. The element is bound only while
 * it is shown, so nothing inside a hidden one is followed.
 */
class ConditionPart implements Part {
  readonly #element: Element;
  readonly #placeholder: Comment;
  readonly #scope: NameScope;
  readonly #reader: ExpressionReader;
  readonly #inverted: boolean;
  readonly #replaced: Replaced | undefined;
  #branch: BoundParts | undefined;

  constructor(element: Element, placeholder: Comment, scope: NameScope, replaced: Replaced | undefined) {
    this.#element = element;
    this.#placeholder = placeholder;
    this.#scope = scope;
    this.#replaced = replaced;
    hiddenBranches.set(placeholder, element);
    this.#inverted = element.hasAttribute(INVERTED_CONDITION);
    const text = element.getAttribute(this.#inverted ? INVERTED_CONDITION : CONDITION) ?? '';
    this.#reader = new ExpressionReader(parseExpression(text), scope, () => scheduleSync(this));
    this.sync(true);
  }

  sync(written: boolean): void {
    guarded(() => {
      // For rv-unless the value false gives false !== true, so the element is shown; for rv-if it
      // gives false !== false, so it is hidden.
      const shown = Boolean(this.#reader.read()) !== this.#inverted;
      if (!shown) this.#hide();
      else if (!this.#branch) this.#show();
      else if (!written) this.#branch.update();
    });
  }

  unbind(): void {
    forgetSync(this);
    this.#reader.stop();
    this.#unbindBranch();
  }

  #show(): void {
    this.#exchange(this.#placeholder, this.#element);
    // The branch is stored before it is filled, so parts bound before an error can still be
    // unbound. bindPlainElement is called directly because bindAnyElement would find the condition
    // again and never end.
    this.#branch = new BoundParts(this.#scope);
    bindPlainElement(this.#element, this.#branch);
  }

  #hide(): void {
    this.#unbindBranch();
    this.#exchange(this.#element, this.#placeholder);
  }

  #exchange(present: ChildNode, next: ChildNode): void {
    // A hidden element has no parent, so a condition that stays false changes nothing in the page.
    if (!present.parentNode) return;
    present.replaceWith(next);
    this.#replaced?.(next);
  }

  #unbindBranch(): void {
    this.#branch?.unbind();
    this.#branch = undefined;
  }
}

class ComponentPart implements Part {
  readonly #element: HTMLElement;
  readonly #component: Component;
  readonly #attributes: Record<string, unknown> = {};
  readonly #readers = new Map<string, ExpressionReader>();
  readonly #view: View;

  constructor(element: HTMLElement, component: Component, scope: NameScope) {
    this.#element = element;
    this.#component = component;
    // HTML attribute names arrive in lower case, so a static name "maxRows" is found from both
    // "maxrows" and "max-rows". Its value is passed on as plain text, without being parsed.
    const fixed = new Map(component.static?.map((name) => [name.toLowerCase(), name]));
    for (const { name, value } of element.attributes) {
      const fixedName = fixed.get(name) ?? fixed.get(name.replaceAll('-', ''));
      if (fixedName) this.#attributes[fixedName] = value;
      else if (!name.startsWith(PREFIX) && !OWN_ATTRIBUTES.test(name)) this.#follow(toCamelCase(name), value, scope);
    }
    // The order counts: initialize must get an object that already holds the first values, and an
    // element that already holds the template, before that content is bound to the model it
    // answers.
    this.#readAttributes();
    const { template } = component;
    element.innerHTML = typeof template === 'function' ? template() : template;
    this.#view = bindContent(element, component.initialize(element, this.#attributes));
  }

  sync(written: boolean): void {
    guarded(() => this.#readAttributes());
    if (!written) this.#view.update();
  }

  unbind(): void {
    forgetSync(this);
    for (const reader of this.#readers.values()) reader.stop();
    this.#view.unbind();
    guarded(() => this.#component.unbind?.(this.#element, this.#view.model));
  }

  /** What is no path is meant as text. */
  #follow(name: string, text: string, scope: NameScope): void {
    const expression = tryParseExpression(text);
    if (expression) this.#readers.set(name, new ExpressionReader(expression, scope, () => scheduleSync(this)));
    else this.#attributes[name] = text;
  }

  #readAttributes(): void {
    // Values are written into the same object that initialize was given.
    for (const [name, reader] of this.#readers) this.#attributes[name] = reader.read();
  }
}
