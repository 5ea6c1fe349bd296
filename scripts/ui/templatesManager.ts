import { Services } from '../core/services';
import { TEMPLATE_LOST } from '../core/texts';
import './binding/builtIns';
import { registerFormatter, type View } from './binding/registry';
import { bindContent, bindElement } from './binding/view';
import { publishService } from './publishService';

/** Markup bound to a model. Whoever bound it unbinds it before the markup is dropped or bound again. */
export interface BoundView {
  unbind(): void;
  /** Shows another model, or reads again what can't be watched of the present one. */
  update(model?: object, options?: unknown): void;
  rebind(model: object): void;
  refresh(): void;
}

type TemplateBag = 'common-templates' | 'core-dialogs-templates';

/** HTML templates by path: "ui/controls/switch.html" of a bag, "~currentDeployment/modules/…" of the deployment. */
interface TemplatesManager {
  /** Rejects with "Template not found: " and the path; an optional one is empty instead. */
  get(path: string, optional?: boolean): Promise<string>;
  render(container: Element, path: string, model: object): Promise<BoundView>;
  renderWithInnerHTML(container: Element, markup: string, model: object): Promise<BoundView>;
  bindPreRenderedTemplate(container: Element, model: object): BoundView;
  bindMarkup(element: Element, model: object): BoundView;
  /** Calls back once, as soon as the template is there. */
  subscribeForTemplate(path: string, callback: (markup: string) => void): void;
  subscribeForMultipleTemplates(paths: Record<string, string>): Promise<void>;
  captureNewTemplatesFromTheBag(bag: TemplateBag): void;
}

declare module '../core/services' {
  interface ServiceMap {
    templatesManager: TemplatesManager;
    /** The same service under the name that templates use. */
    Templates: TemplatesManager;
  }
}

/** With a part, the text of that name below the key. */
registerFormatter('localized', (key: string, part?: string) =>
  Services.localizationService.tryResolveString(part ? `${key}/${part}` : key),
);
registerFormatter('app-reference', (name: string) => Services.referencesManager.resolveReference(name));

/** Views on screen, which all are written anew when the language changes. */
const liveViews = new Set<LiveView>();

class LiveView implements BoundView {
  readonly #bind: (model: object) => View;
  #view: View | undefined;

  constructor(model: object, bind: (model: object) => View) {
    this.#bind = bind;
    this.rebind(model);
  }

  unbind(): void {
    liveViews.delete(this);
    this.#view?.unbind();
    this.#view = undefined;
  }

  update(model?: object): void {
    this.#view?.update(model);
  }

  rebind(model: object): void {
    this.unbind();
    this.#view = this.#bind(model);
    liveViews.add(this);
  }

  refresh(): void {
    if (this.#view) this.rebind(this.#view.model);
  }
}

function refreshTexts(): void {
  for (const view of liveViews) view.update();
}

/** The files that bring many templates at once; whoever waits for one of those waits in vain when they are lost. */
const isBag = (path: string) => /\/(common|core-dialogs)-templates\.html$/.test(path);

const keyOf = (path: string) => path.replace('~deployment/', '').replace('~currentDeployment/', '');

function findInPage(key: string): string | undefined {
  const name = CSS.escape(key);
  const found = document.querySelectorAll(`.template[src="${name}"], .template[data-src="${name}"]`);
  return found.length === 1 ? found[0]?.innerHTML : undefined;
}

function createTemplatesManager(): TemplatesManager {
  const cache = new Map<string, string>();
  const waiting = new Map<string, ((markup: string) => void)[]>();
  let announceLostBag: (error: unknown) => void = () => {};
  const lostBag = new Promise<never>((_, reject) => {
    announceLostBag = reject;
  });
  lostBag.catch(() => {});

  function store(key: string, markup: string): string {
    cache.set(key, markup);
    const callbacks = waiting.get(key) ?? [];
    waiting.delete(key);
    for (const callback of callbacks) callback(markup);
    return markup;
  }

  async function fetchTemplate(path: string, optional: boolean): Promise<string> {
    try {
      return String(await Services.HttpService.get(Services.siteLoader.resolveDeploymentUrl(path)));
    } catch (error) {
      if (optional) return '';
      globalThis.reportAppError(error);
      const message = `${TEMPLATE_LOST}${path}`;
      if (isBag(path)) announceLostBag(message);
      throw message;
    }
  }

  async function get(path: string, optional = false): Promise<string> {
    const key = keyOf(path);
    return cache.get(key) ?? store(key, findInPage(key) ?? (await fetchTemplate(path, optional)));
  }

  function bindInside(container: Element, model: object): BoundView {
    return new LiveView(model, (current) => bindContent(container, current));
  }

  async function renderWithInnerHTML(container: Element, markup: string, model: object): Promise<BoundView> {
    container.innerHTML = markup;
    return bindInside(container, model);
  }

  function subscribeForTemplate(path: string, callback: (markup: string) => void): void {
    const key = keyOf(path);
    const markup = cache.get(key) ?? findInPage(key);
    if (markup !== undefined) callback(markup);
    else waiting.set(key, [...(waiting.get(key) ?? []), callback]);
  }

  Services.localizationService.RefreshUIDelegate.add(refreshTexts);
  return {
    get,
    render: async (container, path, model) => renderWithInnerHTML(container, await get(path), model),
    renderWithInnerHTML,
    bindPreRenderedTemplate: bindInside,
    bindMarkup: (element, model) => new LiveView(model, (current) => bindElement(element, current)),
    subscribeForTemplate,
    async subscribeForMultipleTemplates(paths) {
      const arrivals = Object.values(paths).map(
        (path) => new Promise<string>((arrived) => subscribeForTemplate(path, arrived)),
      );
      await Promise.race([Promise.all(arrivals), lostBag]);
    },
    captureNewTemplatesFromTheBag(bag) {
      for (const element of document.querySelectorAll(`[data-src$="/${bag}.html"] .template`)) {
        const key = element.getAttribute('data-src') ?? element.getAttribute('src');
        if (key && !cache.has(key)) store(key, element.innerHTML);
      }
    },
  };
}

Services.addFactory('templatesManager', createTemplatesManager);
publishService('Templates', Services.templatesManager);
