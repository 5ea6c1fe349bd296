import { Services } from '../core/services';
import { publishService } from './publishService';

export interface PagePoint {
  x: number;
  y: number;
}

/** An element's size and the points of its outline, in page coordinates. */
export interface ElementPoints {
  width: number;
  height: number;
  centerCenter: PagePoint;
  topCenter: PagePoint;
  bottomCenter: PagePoint;
  /** A quarter of the width from the left. */
  bottomCenter1: PagePoint;
  /** A quarter of the width from the right. */
  bottomCenter2: PagePoint;
  topCenterLeft: PagePoint;
  topCenterRight: PagePoint;
  topLeft: PagePoint;
  topRight: PagePoint;
  bottomLeft: PagePoint;
  bottomRight: PagePoint;
}

/** Small operations of the interface that many screens share. */
export interface UIHelper {
  /** The page's query; a name given several times holds a list. */
  readonly __queryString: Readonly<Record<string, string | string[]>>;
  /** A value kept for the element under a name, not on the element. */
  getElementData<Value>(element: Element, bag: string): Value | undefined;
  setElementData(element: Element, bag: string, value: unknown): void;
  removeElementData(element: Element, bag: string): void;
  getGlobalCSSFlags(): Record<string, true>;
  hasGlobalCSSFlag(name: string): boolean;
  setGlobalCSSFlag(name: string, on: boolean): void;
  toggleCSSGlobalFlag(name: string): void;
  readonly globalCssFlags: {
    getAll(): Record<string, true>;
    has(name: string): boolean;
    set(name: string, on: boolean): void;
    toggle(name: string): void;
  };
  /** The event's position relative to its target element. */
  getOffset(event?: MouseEvent | TouchEvent | { originalEvent: MouseEvent | TouchEvent } | null): PagePoint;
  getElementPoints(element: Element | string): ElementPoints;
  setPopupPositionAccordingToRequirement(popup: HTMLElement, point: PagePoint | { bottomLeft: PagePoint }): void;
  hightLightElement(elements: Element | ArrayLike<Element>): void;
  unhightLightElement(elements: Element | ArrayLike<Element>): void;
  addClassBySelector(selector: string, name: string): void;
  removeClassBySelector(selector: string, name: string): void;
  toggleClassBySelector(selector: string, name: string): void;
  convertArrayToGrid<Item>(items: readonly Item[], rowLength: number): Item[][];
  /** Pages count from 1. */
  getObjectForPage<Item>(items: readonly Item[], pageSize: number, page: number): Item[];
  getFilename(path: string): string;
  isValidInput(elements: Element | ArrayLike<Element>): boolean;
  collapsedUnCollapsedPanel(id: string, show: boolean): void;
  showHideForDrawingState(show: boolean): void;
  toggleCameraHelpersEvents(enabled: boolean | number): void;
}

declare module '../core/services' {
  interface ServiceMap {
    uiHelper: UIHelper;
    /** The same service under the name that the root namespace uses. */
    uiHelpers: UIHelper;
  }
}

const FLAG_PREFIX = 'css_flag_';
const HIGHLIGHTED = 'highlighted-elem';
/** How far a pop-up that would leave the window stays away from its edge. */
const POPUP_MARGIN = 50;

function parseQuery(search: string): Record<string, string | string[]> {
  const query: Record<string, string | string[]> = {};
  for (const piece of search.replace(/^\?/, '').split('&').filter(Boolean)) {
    const [name = '', text = ''] = piece.split('=');
    const value = decode(text);
    const known = Object.hasOwn(query, name) ? query[name] : undefined;
    const joined = known === undefined ? value : [known, value].flat();
    Object.defineProperty(query, name, { value: joined, enumerable: true, configurable: true });
  }
  return query;
}

/** What is no valid encoding counts as written. */
function decode(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

/** Values kept for elements; the element itself carries only a number. */
class ElementDataBag {
  readonly #attribute: string;
  readonly #values = new Map<string, unknown>();
  #nextId = 1;

  constructor(name: string) {
    this.#attribute = `data-${name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)}`;
  }

  get(element: Element): unknown {
    const id = element.getAttribute(this.#attribute);
    return id === null ? undefined : this.#values.get(id);
  }

  set(element: Element, value: unknown): void {
    let id = element.getAttribute(this.#attribute);
    if (!id) {
      id = String(this.#nextId++);
      element.setAttribute(this.#attribute, id);
    }
    this.#values.set(id, value);
  }

  remove(element: Element): void {
    const id = element.getAttribute(this.#attribute);
    if (id !== null) this.#values.delete(id);
    element.removeAttribute(this.#attribute);
  }
}

const dataBags = new Map<string, ElementDataBag>();

function findBag(name: string): ElementDataBag {
  let bag = dataBags.get(name);
  if (!bag) {
    bag = new ElementDataBag(name);
    dataBags.set(name, bag);
  }
  return bag;
}

function toElements(target: Element | ArrayLike<Element>): Element[] {
  return target instanceof Element ? [target] : Array.from(target);
}

type PointerLike = MouseEvent | TouchEvent | { originalEvent: MouseEvent | TouchEvent };

function getOffset(event?: PointerLike | null): PagePoint {
  if (!event) return { x: 0, y: 0 };
  const platformEvent = 'originalEvent' in event ? event.originalEvent : event;
  const point = 'changedTouches' in platformEvent ? platformEvent.changedTouches[0] : platformEvent;
  if (!point) return { x: 0, y: 0 };
  let left = 0;
  let top = 0;
  let element: Element | null = point.target instanceof Element ? point.target : null;
  while (element instanceof HTMLElement) {
    left += element.offsetLeft - element.scrollLeft;
    top += element.offsetTop - element.scrollTop;
    element = element.offsetParent;
  }
  return { x: point.clientX - left, y: point.clientY - top };
}

function getElementPoints(target: Element | string): ElementPoints {
  const element = typeof target === 'string' ? document.querySelector(target) : target;
  if (!element) throw new Error(`No element to take the points of: ${target}`);
  const box = element.getBoundingClientRect();
  const { width, height } = box;
  const left = box.left + window.scrollX;
  const top = box.top + window.scrollY;
  const [right, bottom] = [left + width, top + height];
  const at = (x: number, y: number) => ({ x, y });
  return {
    width,
    height,
    centerCenter: at(left + width / 2, top + height / 2),
    topCenter: at(left + width / 2, top),
    bottomCenter: at(left + width / 2, bottom),
    bottomCenter1: at(left + width / 4, bottom),
    bottomCenter2: at(left + width / 2 + width / 4, bottom),
    topCenterLeft: at(left, top + height / 2),
    topCenterRight: at(right, top + height / 2),
    topLeft: at(left, top),
    topRight: at(right, top),
    bottomLeft: at(left, bottom),
    bottomRight: at(right, bottom),
  };
}

function placePopup(popup: HTMLElement, place: PagePoint | { bottomLeft: PagePoint }): void {
  const { x, y } = 'bottomLeft' in place ? place.bottomLeft : place;
  const keepInside = (start: number, size: number, limit: number) =>
    start + size > limit ? limit - (size + POPUP_MARGIN) : start;
  popup.style.left = `${keepInside(x, popup.offsetWidth, window.innerWidth)}px`;
  popup.style.top = `${keepInside(y, popup.offsetHeight, window.innerHeight)}px`;
}

function isValidInput(target: Element | ArrayLike<Element>): boolean {
  const [element] = toElements(target);
  if (!element) return false;
  return element instanceof HTMLInputElement ? element.checkValidity() : true;
}

function collapsedUnCollapsedPanel(id: string, show: boolean): void {
  const panel = document.getElementById(id);
  if (panel?.classList.contains('panel-collapsed') === show) panel.click();
}

function getGlobalCSSFlags(): Record<string, true> {
  const names = document.body.className.split(/[\s.]+/).filter((name) => name.startsWith(FLAG_PREFIX));
  return Object.fromEntries(names.map((name) => [name.slice(FLAG_PREFIX.length), true]));
}

function changeClass(change: 'add' | 'remove' | 'toggle') {
  return (selector: string, name: string) => {
    for (const element of document.querySelectorAll(selector)) element.classList[change](name);
  };
}

function createUIHelper(): UIHelper {
  const hasGlobalCSSFlag = (name: string) => document.body.classList.contains(FLAG_PREFIX + name);
  const setGlobalCSSFlag = (name: string, on: boolean) =>
    void document.body.classList.toggle(FLAG_PREFIX + name, Boolean(on));
  const toggleCSSGlobalFlag = (name: string) => void document.body.classList.toggle(FLAG_PREFIX + name);
  return {
    __queryString: parseQuery(location.search),
    getElementData: <Value>(element: Element, bag: string) => findBag(bag).get(element) as Value | undefined,
    setElementData: (element, bag, value) => findBag(bag).set(element, value),
    removeElementData: (element, bag) => findBag(bag).remove(element),
    getGlobalCSSFlags,
    hasGlobalCSSFlag,
    setGlobalCSSFlag,
    toggleCSSGlobalFlag,
    globalCssFlags: {
      getAll: getGlobalCSSFlags,
      has: hasGlobalCSSFlag,
      set: setGlobalCSSFlag,
      toggle: toggleCSSGlobalFlag,
    },
    getOffset,
    getElementPoints,
    setPopupPositionAccordingToRequirement: placePopup,
    hightLightElement(elements) {
      for (const element of toElements(elements)) element.classList.add(HIGHLIGHTED);
    },
    unhightLightElement(elements) {
      for (const element of toElements(elements)) element.classList.remove(HIGHLIGHTED);
    },
    addClassBySelector: changeClass('add'),
    removeClassBySelector: changeClass('remove'),
    toggleClassBySelector: changeClass('toggle'),
    convertArrayToGrid: (items, rowLength) =>
      Array.from({ length: Math.ceil(items.length / rowLength) }, (_, row) =>
        items.slice(row * rowLength, (row + 1) * rowLength),
      ),
    getObjectForPage: (items, pageSize, page) => items.slice((page - 1) * pageSize, page * pageSize),
    getFilename: (path) => path.slice(path.lastIndexOf('/') + 1),
    isValidInput,
    collapsedUnCollapsedPanel,
    showHideForDrawingState(show) {
      for (const id of ['mostUsedPanel', 'scenePanel']) collapsedUnCollapsedPanel(id, show);
    },
    toggleCameraHelpersEvents(enabled) {
      const pointerEvents = Number(enabled) === 1 ? 'auto' : 'none';
      for (const element of document.querySelectorAll<HTMLElement>('.cameraCubeMainDom, #xyzicon, #slider-viewports')) {
        element.style.pointerEvents = pointerEvents;
      }
    },
  };
}

Services.addFactory('uiHelper', createUIHelper);
publishService('uiHelpers', Services.uiHelper);
