import { Services } from '../../core/services';
import { registerBinder } from '../binding/registry';
import type { BoundView } from '../templatesManager';
import { keepBeside } from '../widgets/floating';
import { dropState, findState, keepState } from './controlTemplate';

const STATE = 'hoverMenuAPI';
const HIDE_DELAY = 1500;
const FADE = 200;

interface MenuModel {
  /** Told before the menu hides. */
  $hiding?(): void;
}

type MenuSource = { model: MenuModel } & ({ templateId: string } | { template: string });

/** A menu that shows while the pointer is on its owner; other code finds it as the owner's "hoverMenuAPI". */
class HoverMenu {
  readonly owner: HTMLElement;
  visible = false;
  menuTemplate = '';
  menuData: MenuModel | undefined;
  attached = false;
  menuElement: HTMLElement | undefined;
  preHideTimeout: ReturnType<typeof setTimeout> | undefined;
  readonly #listeners = new AbortController();
  #view: BoundView | undefined;
  #stopPlacing: (() => void) | undefined;

  constructor(owner: HTMLElement) {
    this.owner = owner;
  }

  attach(): void {
    if (this.attached) return;
    this.attached = true;
    const { signal } = this.#listeners;
    for (const name of ['pointerenter', 'pointermove', 'click'] as const) {
      this.owner.addEventListener(name, () => this.show(), { signal });
    }
    this.owner.addEventListener('pointerleave', () => this.hideLater(), { signal });
  }

  show(): void {
    clearTimeout(this.preHideTimeout);
    if (this.visible || !this.menuElement) return;
    this.visible = true;
    this.menuElement.hidden = false;
    this.menuElement.animate({ opacity: [0, 1] }, FADE);
    this.repositionMenu();
  }

  hideLater(): void {
    clearTimeout(this.preHideTimeout);
    this.preHideTimeout = setTimeout(() => this.hide(), HIDE_DELAY);
  }

  hide(): void {
    clearTimeout(this.preHideTimeout);
    if (!this.visible || !this.menuElement) return;
    this.visible = false;
    this.menuData?.$hiding?.();
    const { menuElement } = this;
    menuElement.animate({ opacity: [1, 0] }, FADE).onfinish = () => {
      menuElement.hidden = !this.visible;
    };
  }

  async buildTemplateManagerMenuContent(templateId: string, model: MenuModel): Promise<void> {
    await this.buildRawMenuContent(await Services.templatesManager.get(templateId), model);
  }

  async buildRawMenuContent(template: string, model: MenuModel): Promise<void> {
    this.destroyMenuContent();
    this.menuTemplate = template;
    this.menuData = model;
    this.menuElement = document.createElement('div');
    this.menuElement.className = 'dropdown-menu hover-menu';
    this.menuElement.hidden = true;
    this.owner.append(this.menuElement);
    this.#view = await Services.templatesManager.renderWithInnerHTML(this.menuElement, template, model);
  }

  repositionMenu(): void {
    this.#stopPlacing?.();
    if (this.menuElement) this.#stopPlacing = keepBeside(this.owner, this.menuElement);
  }

  destroyMenuContent(): void {
    this.#stopPlacing?.();
    this.#view?.unbind();
    this.menuElement?.remove();
    this.menuElement = undefined;
    this.visible = false;
  }

  destroy(): void {
    clearTimeout(this.preHideTimeout);
    this.destroyMenuContent();
    this.#listeners.abort();
  }
}

function ensureMenu(owner: HTMLElement): HoverMenu {
  const menu = findState<HoverMenu>(owner, STATE) ?? keepState(owner, STATE, new HoverMenu(owner));
  menu.attach();
  return menu;
}

registerBinder<MenuSource | undefined>('hover-menu', {
  bind: (owner: HTMLElement) => void ensureMenu(owner),
  unbind(owner) {
    findState<HoverMenu>(owner, STATE)?.destroy();
    dropState(owner, STATE);
  },
  routine(owner, source) {
    const menu = ensureMenu(owner);
    if (!source) {
      menu.hide();
      menu.destroyMenuContent();
    } else if ('templateId' in source) return menu.buildTemplateManagerMenuContent(source.templateId, source.model);
    else return menu.buildRawMenuContent(source.template, source.model);
  },
});
