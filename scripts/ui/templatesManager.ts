/** Markup bound to a model. Whoever bound it unbinds it before the markup is dropped or bound again. */
export interface BoundView {
  unbind(): void;
  /** Shows another model, or reads again what can't be watched of the present one. */
  update(model?: object, options?: unknown): void;
  rebind(model: object): void;
  refresh(): void;
}

export type TemplateBag = 'common-templates' | 'core-dialogs-templates';

/** HTML templates by path: "ui/controls/switch.html" of a bag, "~currentDeployment/modules/…" of the deployment. */
export interface TemplatesManager {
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
  }
}
