import { Services } from '../../core/services';
import type { ModalSettings } from './modalsProvider';

function make(tag: string, className: string, attributes: Record<string, string> = {}): HTMLElement {
  const element = document.createElement(tag);
  element.className = className;
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, value);
  return element;
}

function makeButton(className: string, text: string, attributes: Record<string, string> = {}): HTMLElement {
  const button = make('button', className, { type: 'button', ...attributes });
  button.textContent = text;
  return button;
}

function fillHeader(header: HTMLElement, titleId: string, { title = '', showCloseButton }: ModalSettings): void {
  const heading = make('h4', 'modal-title', { id: titleId });
  heading.textContent = title;
  const closing = { 'data-dismiss': 'modal', 'aria-label': 'Close' };
  if (showCloseButton) header.append(makeButton('close', '×', closing));
  header.append(heading);
}

/** The standard frame around a dialog's content. */
function makeFrame(markup: string, titleId: string, settings: ModalSettings): HTMLElement[] {
  const { title, showHeader = Boolean(title), showFooter = true } = settings;
  const parts: HTMLElement[] = [];
  if (title && showHeader) {
    const header = make('div', 'modal-header');
    fillHeader(header, titleId, settings);
    parts.push(header);
  }
  const body = make('div', 'modal-body');
  body.innerHTML = markup;
  parts.push(body);
  if (showFooter) {
    const { tryResolveString } = Services.localizationService;
    const footer = make('div', 'modal-footer');
    footer.append(
      makeButton('btn btn-default', settings.cancelButtonText ?? tryResolveString('buttons/cancel'), {
        'data-dismiss': 'modal',
      }),
      makeButton('btn btn-primary btn-main', settings.okButtonText ?? tryResolveString('buttons/ok')),
    );
    parts.push(footer);
  }
  return parts;
}

/** The dialog's outermost element with the content in it. */
export function makeModalElement(id: string, markup: string, settings: ModalSettings): HTMLElement {
  const titleId = `${id}_title`;
  const outer = make('div', 'modal no-fade', { id, tabindex: '-1', role: 'dialog', 'aria-labelledby': titleId });
  const hasSize = 'size' in settings || 'sizeClass' in settings;
  const sizes = hasSize ? [settings.sizeClass, `dialog-${settings.size || 'auto'}`] : [];
  const dialog = make('div', ['modal-dialog', ...sizes].filter(Boolean).join(' '), { role: 'document' });
  const content = make('div', 'modal-content');
  if (settings.useDialogTemplate) content.append(...makeFrame(markup, titleId, settings));
  else content.innerHTML = markup;
  dialog.append(content);
  outer.append(dialog);
  return outer;
}
