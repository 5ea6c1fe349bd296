import type { TextFactory, TextTemplate } from '../../core/localizationService';
import type { NotificationsManager } from '../../core/notificationsManager';
import type { UsageMonitor } from '../../core/usage/usageMonitor';
import type { HotKeysService, KeyHandler } from '../../ui/keys/hotKeysService';
import { type BehaviorSources, createBehavior, type MenuApproach, type MenuItemBehavior } from './menuItemBehavior';
import type { MenuItemDefinition } from './menuItemDefinition';
import { updateItemMarkup } from './menuMarkup';

const WARNING_TIME = 2000;

/** What menu items need of the editor. */
export interface MenuSurroundings extends BehaviorSources {
  readonly hotKeys: HotKeysService;
  readonly notifications: NotificationsManager;
  readonly usage: UsageMonitor;
  /** Where the markup of the items is. */
  container(): Element | null;
}

interface MenuCounter {
  /** Computed at every read. */
  readonly value: number;
  tooltip: string;
}

/** One entry of a menu, or a button that behaves like one. */
export class MenuItem {
  readonly parent: MenuItem | null;
  readonly position: number;
  readonly leafId: string;
  readonly fullId: string;
  readonly level: number;
  readonly children: MenuItem[] = [];
  hasChildren = false;
  isEmpty = true;
  text = '';
  description = '';
  hoverTip = '';
  tooltipText = '';
  isEnabled = true;
  isActive = false;
  showTick = false;
  isTutorialHighlight = false;
  highlightedByTutorial = false;
  underMouse = false;
  readonly counter: MenuCounter | null;
  readonly hotKeyId: string;
  hotKeyName: string;
  readonly htmlAsLabel: string;
  readonly iconCss: string;
  readonly cssClass: string;
  readonly shortcutClass: string;
  readonly markupId: string;
  readonly hoverClass: string;
  readonly tutorialButtonId: string;
  readonly isSeparator: boolean;
  readonly isSearch: boolean;
  readonly isUnderConstruction: boolean;
  readonly isAdvanced: boolean;
  readonly showAdvanced: boolean;
  readonly displayHotKey: boolean;
  readonly #surroundings: MenuSurroundings;
  readonly #behavior: MenuItemBehavior;
  readonly #data: Record<string, unknown>;
  readonly #description: TextFactory;
  readonly #counterTooltip: TextFactory | undefined;
  readonly #showsTick: () => unknown;
  readonly #mouseEnter: () => unknown;
  readonly #mouseLeave: () => unknown;
  readonly #registeredKeys: string[] = [];
  #registration: KeyHandler | undefined;
  #wasRemoved = false;

  constructor(surroundings: MenuSurroundings, parent: MenuItem | null, definition: MenuItemDefinition) {
    const { code, localization, hotKeys, uiContext } = surroundings;
    const resolve = (reference: MenuItemDefinition['mouseEnter']) =>
      reference ? code.resolveFunction(reference) : () => undefined;
    this.#surroundings = surroundings;
    this.parent = parent;
    this.position = definition.position ?? parent?.children.length ?? 0;
    this.leafId = String(definition.leafId ?? definition.id ?? this.position);
    this.fullId = parent ? `${parent.fullId}/${this.leafId}` : '';
    this.level = parent ? parent.level + 1 : 0;
    this.#data = definition.data ?? {};
    this.#behavior = createBehavior(definition, this.leafId, this.#data, surroundings);

    this.htmlAsLabel = definition.htmlAsLabel ?? '';
    this.iconCss = definition.iconCss ?? '';
    this.cssClass = definition.cssClass ?? '';
    this.shortcutClass = definition.shortcutClass ?? '';
    this.markupId = definition.markupId ?? '';
    this.hoverClass = definition.hoverClass ?? '';
    this.tutorialButtonId = definition.tutorialButtonId ?? '';
    this.isSeparator = !!definition.separator;
    this.isSearch = !!definition.search;
    this.isUnderConstruction = !!definition.isUnderConstruction;
    this.isAdvanced = !!definition.isAdvanced;
    this.showAdvanced = !!definition.showAdvanced;
    this.displayHotKey = !!definition.displayHotKey;

    this.#description = localization.createTextFactory(definition.description as TextTemplate);
    this.#showsTick = resolve(definition.showTick);
    this.#mouseEnter = resolve(definition.mouseEnter);
    this.#mouseLeave = resolve(definition.mouseLeave);
    const { counter } = definition;
    const count = counter && code.resolveFunction(counter.expression, 'uiContext');
    this.#counterTooltip = counter?.tooltip
      ? localization.createTextFactory(counter.tooltip as TextTemplate)
      : undefined;
    this.counter = count
      ? {
          get value() {
            return Number(count(uiContext)) || 0;
          },
          tooltip: '',
        }
      : null;

    const { hotKeyId } = definition;
    const sharesCommandKey = hotKeyId === true;
    this.hotKeyId = (sharesCommandKey ? this.commandId : hotKeyId || undefined) ?? this.fullId;
    this.hotKeyName = sharesCommandKey ? hotKeys.getHotkeyTextById(this.hotKeyId) : (definition.hotKeyName ?? '');
    this.refreshProperties();
    this.#registerKeys(definition);
    for (const child of definition.items ?? definition.children ?? []) this.addChild(child);
  }

  get commandId(): string | undefined {
    return this.#behavior.commandId;
  }

  get isActionItem(): boolean {
    return this.#behavior.isActionItem;
  }

  getChildren = (): MenuItem[] => this.children;
  isRoot = (): boolean => this.parent === null;
  wasRemoved = (): boolean => this.#wasRemoved;
  getValue = (name: string): unknown => this.#data[name];
  setValue = (name: string, value: unknown): void => {
    this.#data[name] = value;
  };
  getDisabledReasonMessage = (): { text: string } => ({ text: this.#behavior.getDisabledReason() });

  getChild(indexOrLeafId: number | string): MenuItem | undefined {
    if (typeof indexOrLeafId === 'number') return this.children[indexOrLeafId];
    return this.children.find(({ leafId }) => leafId === indexOrLeafId);
  }

  addChild(definition: MenuItemDefinition): MenuItem {
    const id = definition.leafId ?? definition.id;
    if (id !== undefined && id !== '' && this.getChild(String(id))) throw new Error(`Item id is busy already ${id}`);
    const child = new MenuItem(this.#surroundings, this, definition);
    this.children.push(child);
    this.children.sort((one, other) => one.position - other.position);
    this.hasChildren = true;
    this.isEmpty = false;
    return child;
  }

  refreshProperties(recursive = false, withMarkup = false): void {
    const { uiContext, hotKeys } = this.#surroundings;
    this.hasChildren = this.children.length > 0;
    this.isEmpty = !this.hasChildren;
    this.text = this.htmlAsLabel || this.#behavior.getText();
    this.hoverTip = this.displayHotKey ? this.text + hotKeys.getHotkeyTextById(this.hotKeyId) : this.text;
    this.description = this.#description(uiContext, this.#data);
    if (this.#registration && this.description) this.#registration.description = this.description;
    this.isEnabled = (this.parent?.isEnabled ?? true) && this.#behavior.isEnabled();
    this.isActive = this.#behavior.isActive();
    this.showTick = !!this.#showsTick();
    if (this.counter && this.#counterTooltip) this.counter.tooltip = this.#counterTooltip(this.counter);
    if (recursive) for (const child of this.children) child.refreshProperties(true, withMarkup);
    this.isTutorialHighlight =
      this.#behavior.isTutorialHighlight() || this.children.some((child) => child.isTutorialHighlight);
    if (withMarkup) this.updateMarkup();
  }

  updateMarkup(): void {
    updateItemMarkup(this, this.#surroundings.container());
  }

  onClick(event?: Event, approach: MenuApproach = 'menu'): unknown {
    event?.preventDefault();
    event?.stopPropagation();
    this.refreshProperties(false, true);
    if (this.#canBeAsked()) return this.#use(() => this.#behavior.click(), approach);
    const reason = this.#behavior.getDisabledReason();
    if (reason) this.#surroundings.notifications.warning(`${this.text}: ${reason}`);
    return undefined;
  }

  onMouseEnter(event?: Event): void {
    this.underMouse = true;
    (this.#mouseEnter as (event?: Event) => unknown)(event);
    this.refreshProperties();
    for (const child of this.children) child.refreshProperties();
  }

  onMouseLeave(event?: Event): void {
    (this.#mouseLeave as (event?: Event) => unknown)(event);
    this.underMouse = false;
  }

  /** Gives the item's keys free. */
  handleRemoval(): void {
    if (this.#wasRemoved) return;
    this.#wasRemoved = true;
    for (const key of this.#registeredKeys) this.#surroundings.hotKeys.removeMenuShortcut(key);
  }

  #canBeAsked(): boolean {
    return this.isEnabled || this.#behavior.mayBecomeUsable();
  }

  #use(run: () => unknown, approach: MenuApproach): unknown {
    const result = run();
    if (this.#behavior.reportsUsage) this.#surroundings.usage.menuUsed(this.fullId, this.text, approach);
    this.refreshProperties(false, true);
    return result;
  }

  #onHotKey = (): void => {
    const { notifications, localization } = this.#surroundings;
    this.refreshProperties(false, true);
    if (this.#canBeAsked()) {
      this.#use(() => this.#behavior.pressHotKey(), 'hotkey');
      return;
    }
    const key = 'messages/unablePerformActionInCurrentContext';
    const reason = this.#behavior.getDisabledReason();
    const message = reason || localization.tryResolveTemplateString(key, { actionName: this.text });
    notifications.warning(message, WARNING_TIME);
  };

  #registerKeys({ hotKeyCode, hotKey, otherHotKeys = [] }: MenuItemDefinition): void {
    const { hotKeys } = this.#surroundings;
    const primary = hotKeyCode ?? hotKey;
    const description = this.description || this.text;
    const register = (key: string, isExtraKey: boolean) => {
      const registration = hotKeys.registerMenuShortcut(key, this.#onHotKey, description, this.hotKeyId, isExtraKey);
      if (!this.#registration) this.hotKeyName = registration.hotKeyName;
      this.#registration ??= registration;
      this.#registeredKeys.push(key);
    };
    if (primary) register(primary, false);
    for (const key of [otherHotKeys].flat()) register(key, true);
  }
}
