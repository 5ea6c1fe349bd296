import { Services } from '../../core/services';
import type { SimpleEvent } from '../../core/simpleEvent';
import type { Condition, Predicate } from '../../ui/code/codeService';
import { MenuItem, type MenuSurroundings } from './menuItem';
import { createConditionCompiler, type MenuApproach } from './menuItemBehavior';
import type { MenuItemDefinition } from './menuItemDefinition';

/** A button list's entry: an item, a group of them, or something without a state of its own. */
interface MenuListEntry {
  refreshProperties?(): void;
  children?: readonly MenuListEntry[];
  isEnabled?: boolean;
}

/** The menu tree; others draw it and call back for clicks and hovering. */
interface UIManager {
  getMenuRoot(): MenuItem;
  getItemByPath(path: string): MenuItem | null;
  getChildrenByPath(path: string): MenuItem[] | null;
  createMenuItemAt(path: string, definition: MenuItemDefinition): MenuItem;
  /** Makes items outside the tree, for buttons that behave like menu items. */
  readonly MenuItem: new (
    parent: MenuItem | null,
    definition: MenuItemDefinition,
  ) => MenuItem;
  handleMenuClick(itemOrPath: MenuItem | string, event?: Event, approach?: MenuApproach): unknown;
  handleMouseEnter(path: string, event?: Event): void;
  handleMouseLeave(path: string, event?: Event): void;
  /** The items along the path follow the editor until the path is cleared. */
  setActiveMenuPath(path: string): void;
  clearActiveMenuPath(): void;
  updateSavedContentCounters(): void;
  menuConditionsResolver(condition: Condition): Predicate;
  attachTopMenuContainer(element: Element): void;
  refreshMenuProperties(entries: readonly MenuListEntry[]): void;
}

declare module '../../core/services' {
  interface ServiceMap {
    uiManager: UIManager;
  }
}

const segmentsOf = (path: string): string[] => path.split('/').filter(Boolean);

function refreshEntry(entry: MenuListEntry): void {
  if (entry.refreshProperties) {
    entry.refreshProperties();
    return;
  }
  for (const child of entry.children ?? []) refreshEntry(child);
  entry.isEnabled = entry.children?.some(({ isEnabled }) => isEnabled) ?? true;
}

/** Where the workspace draws the menu unless it tells otherwise. */
function findContainer(isMobile: boolean): Element | null {
  const content = document.querySelector(
    `${isMobile ? '.mobile-menu-div ' : ''}.predefined-content.predefined-content-right`,
  );
  return content?.parentElement ?? null;
}

/** Keeps the items along the open menu path fresh, and no others. */
class OpenPath {
  #path: string[] = [];
  readonly #root: MenuItem;

  constructor(root: MenuItem) {
    this.#root = root;
  }

  set(path: string): void {
    const events = Services.eventManagerService;
    const { Central, GUI, ApplicationTools } = events;
    const subscriber = events.getSubscriber('services/uiManager').useInstantPipeline();
    this.#path = segmentsOf(path);
    this.#refresh();
    const follow = <Args extends unknown[]>(signal: SimpleEvent<Args>) => {
      signal.unsubscribe(subscriber, this.#refresh);
      if (this.#path.length > 0) signal.subscribe(subscriber, this.#refresh);
    };
    follow(Central.DictionariesLoaded);
    follow(Central.DictionarySelected);
    follow(Central.SelectedObjectsLengthChanged);
    follow(GUI.ContextChanged);
    follow(ApplicationTools.StateChanged);
  }

  #refresh = (): void => {
    let item: MenuItem | undefined = this.#root;
    for (const segment of this.#path) {
      item = item.getChild(segment);
      if (!item) return;
      if (item.level === 1) item.refreshProperties(false, true);
      for (const child of item.children) child.refreshProperties(false, true);
    }
  };
}

function createMenu(surroundings: MenuSurroundings, attachContainer: (element: Element) => void): UIManager {
  const root = new MenuItem(surroundings, null, { leafId: '', position: 0 });
  const openPath = new OpenPath(root);
  const getItemByPath = (path: string): MenuItem | null => {
    let item: MenuItem | undefined = root;
    for (const segment of path.replace(/^\//, '').split('/')) item = item?.getChild(segment);
    return item ?? null;
  };
  const withItem = (path: string, use: (item: MenuItem) => void) => {
    const item = getItemByPath(path);
    if (item) use(item);
    else globalThis.reportAppError(`Menu not found: ${path}`);
  };
  const manager: UIManager = {
    getMenuRoot: () => root,
    getItemByPath,
    getChildrenByPath: (path) => getItemByPath(path)?.children ?? null,
    createMenuItemAt(path, definition) {
      const segments = segmentsOf(path);
      const ownId = definition.leafId ?? definition.id ?? segments.pop() ?? String(root.children.length);
      let parent: MenuItem | undefined = root;
      for (const segment of segments) parent = parent?.getChild(segment);
      if (!parent) throw new Error(`Menu not found: ${path}`);
      return parent.addChild({ ...definition, leafId: ownId });
    },
    MenuItem: class extends MenuItem {
      constructor(parent: MenuItem | null, definition: MenuItemDefinition) {
        super(surroundings, parent, definition);
      }
    },
    handleMenuClick(itemOrPath, event, approach) {
      const item = typeof itemOrPath === 'string' ? getItemByPath(itemOrPath) : itemOrPath;
      if (item) return item.onClick(event, approach);
      globalThis.reportAppError(`Menu not found: ${itemOrPath}`);
      return undefined;
    },
    handleMouseEnter(path, event) {
      withItem(path, (item) => {
        item.onMouseEnter(event);
        item.refreshProperties(true, true);
      });
    },
    handleMouseLeave(path, event) {
      withItem(path, (item) => {
        item.onMouseLeave(event);
        item.refreshProperties(true, true);
      });
    },
    setActiveMenuPath: (path) => openPath.set(path),
    clearActiveMenuPath: () => openPath.set(''),
    updateSavedContentCounters() {
      Services.saveObjectsManagerService.refreshSavedObjectsCounter();
      Services.saveScenesManagerService.refreshSavedScenesCounter();
    },
    menuConditionsResolver: surroundings.compileCondition,
    attachTopMenuContainer: attachContainer,
    refreshMenuProperties(entries) {
      for (const entry of entries) refreshEntry(entry);
    },
  };
  manager.updateSavedContentCounters();
  return manager;
}

Services.addFactory('uiManager', [
  'codeService',
  'commandsManager',
  'hotKeysService',
  'localizationService',
  'notificationsManager',
  'browserDetector',
  'usageMonitor',
  'uiContext',
  (code, commands, hotKeys, localization, notifications, browser, usage, uiContext) => {
    let attached: Element | undefined;
    return createMenu(
      {
        code,
        commands,
        hotKeys,
        localization,
        notifications,
        usage,
        uiContext,
        compileCondition: createConditionCompiler(code),
        container: () => attached ?? findContainer(browser.isMobile),
      },
      (element) => {
        attached = element;
      },
    );
  },
]);
