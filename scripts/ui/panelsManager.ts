import type { BoundView } from './templatesManager';

/** A tool as a panel's title and help video need it. */
export interface PanelTool {
  typeId: string;
  id: string;
  tryGetHotKeyName?(): string | undefined;
}

/** What a panel's model may carry beside its own members. */
export interface PanelModel {
  /** Asked when the user closes the panel; a rejection keeps it open. */
  closeCallback?(): unknown;
  /** Shows the finalize button; anything but a true answer keeps the panel open. */
  finalizeCallback?(): unknown;
  showTemplateCallback?(panel: SidebarClient): void;
  onMaximize?(panel: SidebarClient): void;
  windowResizeCallback?(panel: SidebarClient): void;
}

/** One panel of a sidebar: a title bar with its buttons, and a template bound to a model. */
export interface SidebarClient {
  tool: PanelTool | undefined;
  model: (PanelModel & object) | undefined;
  isVisible(): boolean;
  isCurrent(): boolean;
  hasContent(): boolean;
  getContentHolder(): HTMLElement;
  findInContent(selector: string): NodeListOf<HTMLElement>;
  getSidebarAvailableHeight(): number;
  getTabLink(): HTMLElement;
  getTabItem(): HTMLElement;
  getCloseTabLink(): HTMLElement;
  getTabFinalizeLink(): HTMLElement;
  getAccordionElement(): HTMLElement;
  show(): void;
  makeCurrent(skipHelp?: boolean): void;
  showTemplate(path: string, model: PanelModel & object, title?: string, tool?: PanelTool): Promise<BoundView>;
  showTemplateWithInnerHtml(
    markup: string,
    model: PanelModel & object,
    title?: string,
    tool?: PanelTool,
  ): Promise<BoundView>;
  showContent(markup: string, model: PanelModel & object, title?: string): void;
  updateModelForContent(model: PanelModel & object): boolean;
  clearContent(): void;
  hide(clear?: boolean): void;
  setTabText(text: string): void;
  setTabTool(tool: PanelTool | undefined): void;
  highlightLeftPanelTitle(finalize: boolean, close: boolean): void;
  activateTooltip(tool?: PanelTool): void;
  /** What a click on the close button does. */
  invokeCloseCallback(): Promise<void>;
}

export interface Sidebar {
  isVisible(): boolean;
  isHidden(): boolean;
  isClosing(): boolean;
  isExpanded(): boolean;
  isCollapsed(): boolean;
  show(expand?: boolean, force?: boolean): void;
  hide(): Promise<Sidebar>;
  setCollapsed(collapsed: boolean): void;
  setExpanded(expanded: boolean): void;
  collapseAndHide(): Promise<Sidebar>;
  tabShown(panel: SidebarClient): void;
  tabHidden(panel: SidebarClient): void;
  switchedToTab(panel: SidebarClient, wasHidden: boolean): void;
  registerClient(id: string, title?: string, options?: object, noUI?: boolean): SidebarClient;
}

/** What the bar above the workspace does to the left sidebar when it shows. */
export interface PanelAction {
  readonly id: string;
  readonly expand: boolean;
  readonly collapse: boolean;
  readonly hide: boolean;
}

/** The side panels, and the bar above the workspace in which a tool may show its panel instead. */
export interface PanelsManager {
  addSidebar(
    id: string,
    wrapper: HTMLElement,
    content: HTMLElement,
    isCollapsed: () => boolean,
    setIsCollapsed: (collapsed: boolean) => void,
  ): Sidebar;
  /** Calls back with the panel as soon as the left sidebar exists. */
  registerClientForLeftSidebar(
    id: string,
    title: string | undefined,
    callback: (panel: SidebarClient) => void,
    options?: object,
    noUI?: boolean,
  ): void;
  isToolSidebarVisible(): boolean;
  /** While this is true, no tool switches. */
  isToolSidebarClosing(): boolean;
  collapseToolSidebarIfVisible(clear?: boolean): void;
  showTopToolUI(path: string, model: object, action?: PanelAction, clear?: boolean): Promise<void>;
  hideTopToolUI(clear?: boolean): void;
  attachTopToolUI(element: HTMLElement): void;
  detachTopToolUI(): void;
  isTopToolUIVisible(): boolean;
  readonly PanelActions: { readonly hide: PanelAction; readonly collapse: PanelAction; readonly show: PanelAction };
}

declare module '../core/services' {
  interface ServiceMap {
    panelsManager: PanelsManager;
  }
}
