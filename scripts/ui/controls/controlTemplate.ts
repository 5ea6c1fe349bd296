import { Services } from '../../core/services';

/** Registers a control as soon as the bag with its template is in the page; markup bound before stays as it is. */
export function registerWithTemplate(path: string, register: (markup: string) => void): void {
  Services.siteLoader.whenSiteLoaded(() => Services.templatesManager.subscribeForTemplate(path, register));
}

/** Binders that read plain attributes of their element come after those that write them. */
export const AFTER_ATTRIBUTES = -10;

/** Keeps a control's state with its element, for other code to find it under the state's name. */
export function keepState<State>(element: Element, name: string, state: State): State {
  Services.uiHelper.setElementData(element, name, state);
  return state;
}

export function findState<State>(element: Element, name: string): State | undefined {
  return Services.uiHelper.getElementData<State>(element, name);
}

export function dropState(element: Element, name: string): void {
  Services.uiHelper.removeElementData(element, name);
}
