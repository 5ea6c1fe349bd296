import { Corvane } from '../../core/root';
import { Services } from '../../core/services';
import '../behaviors/behaviorsManager';
import { SidebarPanel } from './sidebarPanel';
import { ToolSidebar } from './toolSidebar';
import { TopToolUI } from './topToolUI';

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
  /**
   * Shows nothing when the panel was closed, or asked for something else, before the template had come. The user is told
   * of one that can't be loaded.
   */
  showTemplate<Model extends object>(
    path: string,
    model: Model & PanelModel,
    title?: string,
    tool?: PanelTool,
  ): Promise<void>;
  showTemplateWithInnerHtml<Model extends object>(
    markup: string,
    model: Model & PanelModel,
    title?: string,
    tool?: PanelTool,
  ): Promise<void>;
  showContent<Model extends object>(markup: string, model: Model & PanelModel, title?: string): void;
  updateModelForContent<Model extends object>(model: Model & PanelModel): boolean;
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
  readonly SidebarClient: typeof SidebarPanel;
  readonly PanelActions: { readonly hide: PanelAction; readonly collapse: PanelAction; readonly show: PanelAction };
}

declare module '../../core/services' {
  interface ServiceMap {
    panelsManager: PanelsManager;
  }
}

const LEFT_SIDEBAR = 'left-sidebar';

const PanelActions = {
  hide: { id: 'close', expand: false, collapse: true, hide: true },
  collapse: { id: 'collapse', expand: false, collapse: true, hide: false },
  show: { id: 'show', expand: false, collapse: false, hide: false },
} as const;

/** Fetched early, so that the first help video opens without a wait; nothing depends on it. */
function preloadSitePicture(): void {
  const address = Services.corvanePluginService.getPluginDefaultSettings('helpVideos')?.['sitePicture'];
  if (address) new Image().src = String(address);
}

function describeSidebars(sidebars: ReadonlyMap<string, Sidebar>): string {
  try {
    return [...sidebars]
      .filter(([, sidebar]) => sidebar.isVisible())
      .map(([id, sidebar]) => `${id}(${sidebar.isExpanded() ? 'expanded' : 'collapsed'}),`)
      .join('');
  } catch {
    return 'None';
  }
}

function createPanelsManager(): PanelsManager {
  const sidebars = new Map<string, ToolSidebar>();
  const topToolUI = new TopToolUI();
  let waitingClients: ((sidebar: Sidebar) => void)[] = [];

  const leftSidebar = () => sidebars.get(LEFT_SIDEBAR);

  function applyAction({ collapse, hide }: PanelAction, clear?: boolean): void {
    const sidebar = leftSidebar();
    if (!sidebar) return;
    if (hide) {
      void sidebar.collapseAndHide();
      if (clear) sidebar.clearShownPanels();
    } else if (collapse) sidebar.setCollapsed(true);
  }

  preloadSitePicture();
  Corvane.Feedback.addBugReportContextCallback('Visible Sidebars', () => describeSidebars(sidebars));

  return {
    addSidebar(id, wrapper, content, isCollapsed, setIsCollapsed) {
      if (sidebars.has(id)) throw new Error(`sidebar id must be unique: ${id}`);
      const sidebar = new ToolSidebar({ wrapper, content, isCollapsed, setIsCollapsed });
      sidebars.set(id, sidebar);
      if (id === LEFT_SIDEBAR) {
        const registrations = waitingClients;
        waitingClients = [];
        for (const register of registrations) register(sidebar);
      }
      return sidebar;
    },
    registerClientForLeftSidebar(id, title, callback, options, noUI) {
      const register = (sidebar: Sidebar) => callback(sidebar.registerClient(id, title, options, noUI));
      const sidebar = leftSidebar();
      if (sidebar) register(sidebar);
      else waitingClients.push(register);
    },
    isToolSidebarVisible: () => leftSidebar()?.isVisible() ?? false,
    isToolSidebarClosing: () => leftSidebar()?.isClosing() ?? false,
    collapseToolSidebarIfVisible(clear) {
      const sidebar = leftSidebar();
      if (!sidebar?.isVisible() || sidebar.isCollapsed()) return;
      sidebar.setCollapsed(true);
      if (clear) sidebar.clearShownPanels();
    },
    showTopToolUI: (path, model, action = PanelActions.show, clear) =>
      topToolUI.show(path, model, action, (asked) => applyAction(asked, clear)),
    hideTopToolUI: (clear) => topToolUI.hide(clear),
    attachTopToolUI: (element) => topToolUI.attach(element),
    detachTopToolUI: () => topToolUI.detach(),
    isTopToolUIVisible: () => topToolUI.isVisible(),
    SidebarClient: SidebarPanel,
    PanelActions,
  };
}

Services.addFactory('panelsManager', createPanelsManager);

Corvane.BehaviorsManager.registerBehavior('topToolUI', {
  dependencies: ['panelsManager'],
  attach: (element, panels) => panels.attachTopToolUI(element),
  detach: (_, panels) => panels.detachTopToolUI(),
});
