import { Services } from '../../core/services';
import type { BoundView } from '../templatesManager';
import { slideDown, slideUp } from './fading';
import type { PanelAction } from './panelsManager';

const BOUND = 'ui-model-bound';

/** The bar above the workspace in which a tool may show its panel. */
export class TopToolUI {
  #element: HTMLElement | undefined;
  #view: BoundView | undefined;
  #visible = false;
  #wanted: object | undefined;
  /** A show that was asked for before there was a bar. */
  #waiting: (() => void) | undefined;

  isVisible(): boolean {
    return this.#visible;
  }

  attach(element: HTMLElement): void {
    this.#element = element;
    const show = this.#waiting;
    this.#waiting = undefined;
    show?.();
  }

  detach(): void {
    this.hide(true);
    this.#element = undefined;
  }

  async show(path: string, model: object, action: PanelAction, apply: (action: PanelAction) => void): Promise<void> {
    const element = this.#element;
    if (!element) {
      this.#waiting = () => void this.show(path, model, action, apply);
      return;
    }
    this.#wanted = model;
    this.#unbind(element);
    const markup = await Services.templatesManager.get(path);
    if (this.#wanted !== model) return;
    this.#view = await Services.templatesManager.renderWithInnerHTML(element, markup, model);
    Services.behaviorsManager.applyBehaviorsToMarkup(element, true);
    element.classList.add(BOUND);
    element.classList.remove('opacity-blank');
    this.#visible = true;
    void slideDown(element);
    Services.uiHelper.setGlobalCSSFlag('topToolUIVisible', true);
    apply(action);
  }

  hide(clear?: boolean): void {
    const element = this.#element;
    if (!element) return;
    this.#wanted = undefined;
    if (clear && this.#view) {
      this.#unbind(element);
      element.classList.add('opacity-blank');
    }
    for (const flag of ['topToolUIVisible', 'topToolUISecondaryBarVisible']) {
      Services.uiHelper.setGlobalCSSFlag(flag, false);
    }
    if (!this.#visible) return;
    void slideUp(element).then(() => {
      // The next tool has taken the bar meanwhile.
      if (this.#wanted) return;
      element.hidden = true;
      element.classList.remove('opacity-blank');
      this.#visible = false;
    });
  }

  #unbind(element: HTMLElement): void {
    if (!this.#view) return;
    Services.behaviorsManager.detachBehaviorsFromMarkup(element, true);
    this.#view.unbind();
    this.#view = undefined;
    element.classList.remove(BOUND);
  }
}
