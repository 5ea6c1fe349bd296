import { Services } from '../../core/services';

/** A panel's place in its sidebar: title bar with buttons, and the body that its template goes into. */
export interface PanelRow {
  row: HTMLElement;
  title: HTMLElement;
  titleLink: HTMLElement;
  titleText: HTMLElement;
  finalizeButton: HTMLButtonElement;
  closeButton: HTMLButtonElement;
  collapse: HTMLElement;
  body: HTMLElement;
}

function make<Name extends keyof HTMLElementTagNameMap>(
  tag: Name,
  className: string,
  ...children: Element[]
): HTMLElementTagNameMap[Name] {
  const element = document.createElement(tag);
  element.className = className;
  element.append(...children);
  return element;
}

function makeButton(className: string, icon: string, textKey: string): HTMLButtonElement {
  const button = make('button', `${className} allow-hotkeys`, make('i', icon));
  button.type = 'button';
  button.title = Services.localizationService.tryResolveString(textKey);
  return button;
}

export function makePanelRow(id: string): PanelRow {
  const titleText = make('span', 'title-text');
  const titleLink = make('a', 'title-link panel-tool-name pull-left', titleText, make('i', 'crv-icon-chevron-down'));
  titleLink.role = 'button';
  titleLink.tabIndex = 0;
  const finalizeButton = makeButton('finalize-link', 'crv-icon-finalize', 'buttons/done');
  const closeButton = makeButton('close-link', 'crv-icon-close-animation', 'buttons/close');
  const buttons = make('div', 'buttons-space pull-right', finalizeButton, closeButton);
  const title = make('div', 'panel-title', titleLink, buttons);
  const body = make('div', 'panel-body');
  const collapse = make('div', 'panel-collapse collapse', body);
  collapse.id = `collapse${id}`;
  const row = make('div', 'accordion-row panel panel-default', title, collapse);
  row.style.display = 'none';
  return { row, title, titleLink, titleText, finalizeButton, closeButton, collapse, body };
}

const ACTIVE = 'active-accordion';

export const isRowActive = (row: Element) => row.classList.contains(ACTIVE);
export const hasActiveRow = (container: Element) => [...container.children].some(isRowActive);

/** Opens one row of the sidebar and folds the others; without a row, all are folded. */
export function activateRow(container: Element, active?: Element): void {
  for (const row of container.querySelectorAll(':scope > .accordion-row')) {
    row.classList.toggle(ACTIVE, row === active);
    row.querySelector(':scope > .panel-collapse')?.classList.toggle('in', row === active);
  }
}
