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
