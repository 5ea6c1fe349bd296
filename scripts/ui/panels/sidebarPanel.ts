import { Services } from '../../core/services';
import { text } from '../../core/texts';
import { promisifyResult } from '../processes/promises';
import type { BoundView } from '../templatesManager';
import type { HelpVideo } from './helpVideo';
import { activateRow, isRowActive, makePanelRow, type PanelRow } from './panelRow';
import type { PanelModel, PanelTool, SidebarClient } from './panelsManager';

/** A panel that keeps its place in the list but never shows a row. */
const ROWLESS_PANEL = 'saveScenesManagerService';
const BOUND = 'ui-model-bound';
const HEIGHT_OF_BARS = 220;

type Model = PanelModel & object;

/** What a panel tells its sidebar. */
export interface PanelOwner {
  readonly tabs: HTMLElement;
  readonly helpVideo: HelpVideo;
  isCollapsed(): boolean;
  tabShown(panel: SidebarClient): void;
  tabHidden(panel: SidebarClient): void;
  switchedToTab(panel: SidebarClient, wasHidden: boolean): void;
}

/** "myMiniFactory" keeps its capitals; any other id becomes words. */
export function makePanelTitle(id: string, title?: string): string {
  if (title) return title === 'Tools' ? 'Shape Generator' : title;
  if (id === 'myMiniFactory') return 'MyMiniFactory';
  const words = id.replace(/[A-Z]/g, (letter) => ` ${letter}`);
  return words.charAt(0).toUpperCase() + words.slice(1);
}

export function tellPanelLost(name: string, cause: unknown): void {
  globalThis.reportAppError(`The panel of ${name} could not be loaded`, cause);
  Services.notificationsManager.error(text('messages/panels/notLoaded', { name }));
}

export class SidebarPanel implements SidebarClient {
  readonly id: string;
  tool: PanelTool | undefined;
  model: Model | undefined;
  readonly #owner: PanelOwner;
  readonly #parts: PanelRow;
  #titleTool: PanelTool | undefined;
  #view: BoundView | undefined;
  /** What the panel was last asked to show; none once it was closed, also before that had come. */
  #wanted: Model | undefined;
  #visible = false;
  #current = false;

  constructor(id: string, owner: PanelOwner, title?: string, noUI?: boolean) {
    this.id = id;
    this.#owner = owner;
    this.#parts = makePanelRow(id);
    this.setTabText(makePanelTitle(id, title));
    if (noUI || id === ROWLESS_PANEL) return;
    owner.tabs.append(this.#parts.row);
    this.#listen();
  }

  isVisible(): boolean {
    return this.#visible;
  }

  isCurrent(): boolean {
    return this.#current;
  }

  hasContent(): boolean {
    return this.#view !== undefined;
  }

  getContentHolder(): HTMLElement {
    return this.#parts.body;
  }

  findInContent(selector: string): NodeListOf<HTMLElement> {
    return this.#parts.body.querySelectorAll(selector);
  }

  getSidebarAvailableHeight(): number {
    return window.innerHeight - HEIGHT_OF_BARS;
  }

  getTabLink(): HTMLElement {
    return this.#parts.titleLink;
  }

  getTabItem(): HTMLElement {
    return this.#parts.title;
  }

  getCloseTabLink(): HTMLElement {
    return this.#parts.closeButton;
  }

  getTabFinalizeLink(): HTMLElement {
    return this.#parts.finalizeButton;
  }

  getAccordionElement(): HTMLElement {
    return this.#parts.row;
  }

  show(): void {
    if (this.#showRow()) this.#owner.tabShown(this);
  }

  makeCurrent(skipHelp?: boolean): void {
    if (this.id === ROWLESS_PANEL) return;
    const wasHidden = !this.#visible;
    this.#showRow();
    // The user may have folded it or the sidebar, or opened another row, since it became the current one.
    if (!this.#current || !isRowActive(this.#parts.row) || this.#owner.isCollapsed()) {
      this.#owner.switchedToTab(this, wasHidden);
      Services.usageMonitor.panelActivated(this.id);
      this.#current = true;
    }
    if (!skipHelp) this.activateTooltip(this.tool);
  }

  /** The sidebar has made another panel current. */
  loseFocus(): void {
    this.#current = false;
  }

  async showTemplate(path: string, model: Model, title?: string, tool?: PanelTool): Promise<void> {
    try {
      await this.#showBound(Services.templatesManager.get(path), model, title, tool);
    } catch (error) {
      tellPanelLost(title ?? this.#parts.titleText.textContent, error);
      // Nothing answers any more in what it showed before.
      if (this.#wanted === model && !this.#view) this.hide(true);
    }
  }

  showTemplateWithInnerHtml(markup: string, model: Model, title?: string, tool?: PanelTool): Promise<void> {
    return this.#showBound(markup, model, title, tool);
  }

  showContent(markup: string, model: Model, title?: string): void {
    this.clearContent();
    this.#parts.body.innerHTML = markup;
    this.model = model;
    this.#keepView(Services.templatesManager.bindPreRenderedTemplate(this.#parts.body, model));
    if (title) this.setTabText(title);
    this.makeCurrent();
  }

  updateModelForContent(model: Model): boolean {
    if (!this.#view) return false;
    this.model = model;
    this.#view.rebind(model);
    return true;
  }

  clearContent(): void {
    if (!this.#view) return;
    this.#view.unbind();
    this.#view = undefined;
    Services.behaviorsManager.detachBehaviorsFromMarkup(this.#parts.body, true);
    this.#parts.body.classList.remove(BOUND);
  }

  hide(clear?: boolean): void {
    if (clear) this.#wanted = undefined;
    if (!this.#visible) return;
    this.#current = false;
    this.#visible = false;
    // A pressed button keeps the focus while the panel fades, and would swallow the next hot key.
    if (this.#parts.row.contains(document.activeElement)) Services.hotKeysService.activateViewportScope();
    // The next tool may use the same panel, and begins at its top.
    if (clear) this.#parts.body.scrollTop = 0;
    this.#parts.row.style.display = 'none';
    if (isRowActive(this.#parts.row)) activateRow(this.#owner.tabs);
    if (clear) this.clearContent();
    this.#owner.tabHidden(this);
    Services.usageMonitor.panelHidden(this.id);
  }

  setTabText(text: string): void {
    const hotKey = this.#titleTool?.tryGetHotKeyName?.();
    this.#parts.titleText.textContent = text;
    if (!hotKey) return;
    const key = document.createElement('kbd');
    key.textContent = hotKey;
    this.#parts.titleText.append(' ', key);
  }

  setTabTool(tool: PanelTool | undefined): void {
    this.#titleTool = tool;
  }

  highlightLeftPanelTitle(finalize: boolean, close: boolean): void {
    const { title, titleLink, finalizeButton, closeButton } = this.#parts;
    for (const bar of [title, titleLink]) bar.classList.toggle('highlight-bar', finalize || close);
    finalizeButton.classList.toggle('parameter-highlighted-by-tutorial', finalize);
    closeButton.classList.toggle('parameter-highlighted-by-tutorial', close);
  }

  activateTooltip(tool?: PanelTool): void {
    this.#owner.helpVideo.show(tool);
  }

  async invokeCloseCallback(): Promise<void> {
    try {
      await promisifyResult(this.model?.closeCallback?.());
      this.hide(true);
    } catch {
      // Whoever owns the panel wants it to stay.
    }
  }

  async #finalize(): Promise<void> {
    try {
      if (this.model?.finalizeCallback && !(await this.model.finalizeCallback())) return;
      this.hide(true);
    } catch {
      // Nothing was finalized: the panel stays for another attempt.
    }
  }

  #listen(): void {
    const { titleLink, closeButton, finalizeButton } = this.#parts;
    titleLink.addEventListener('click', () => this.#toggle());
    titleLink.addEventListener('keydown', ({ key }) => key === 'Enter' && this.#toggle());
    closeButton.addEventListener('click', () => void this.invokeCloseCallback());
    finalizeButton.addEventListener('click', () => void this.#finalize());
    window.addEventListener('resize', () => this.model?.windowResizeCallback?.(this));
  }

  /** A click on the title folds the open panel, or opens this one. */
  #toggle(): void {
    const { row } = this.#parts;
    if (isRowActive(row)) {
      activateRow(this.#owner.tabs);
      this.activateTooltip();
      return;
    }
    activateRow(this.#owner.tabs, row);
    if (this.id === 'objectHistoryService') Services.objectHistoryService.captureInitialUndoRedoState();
    this.activateTooltip(this.tool);
    this.model?.onMaximize?.(this);
  }

  #showRow(): boolean {
    if (this.#visible || this.id === ROWLESS_PANEL) return false;
    this.#parts.row.style.display = '';
    activateRow(this.#owner.tabs, this.#parts.row);
    this.#visible = true;
    Services.usageMonitor.panelOpened(this.id);
    return true;
  }

  async #showBound(template: string | Promise<string>, model: Model, title?: string, tool?: PanelTool): Promise<void> {
    if (tool) this.tool = tool;
    this.clearContent();
    this.model = model;
    this.#wanted = model;
    this.#parts.finalizeButton.classList.toggle('hidden', !model.finalizeCallback);
    const markup = await template;
    if (this.#wanted !== model) return;
    this.#keepView(await Services.templatesManager.renderWithInnerHTML(this.#parts.body, markup, model));
    if (!tool && title) this.setTabText(title);
    this.makeCurrent(true);
    this.activateTooltip(tool);
    model.showTemplateCallback?.(this);
  }

  #keepView(view: BoundView): void {
    this.#view = view;
    this.#parts.body.classList.add(BOUND);
    Services.behaviorsManager.applyBehaviorsToMarkup(this.#parts.body, true);
  }
}
