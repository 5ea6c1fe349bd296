import type { CodeReference, Condition, TextDefinition, TooltipCollection } from '../../ui/code/codeService';

/** A menu item as plugins and services describe it. */
export interface MenuItemDefinition {
  id?: string | number;
  /** Wins over `id`. */
  leafId?: string | number;
  position?: number;
  /** A command's id; true when it is the item's own. */
  command?: string | boolean;
  /** The command gets the whole definition as its parameters. */
  withParameters?: boolean;
  text?: TextDefinition;
  textTemplate?: TextDefinition;
  /** Markup shown in place of the text. */
  htmlAsLabel?: string;
  description?: TextDefinition;
  isEnabled?: Condition;
  isActive?: Condition;
  isTutorialHighlight?: Condition;
  clickHandler?: CodeReference;
  mouseEnter?: CodeReference;
  mouseLeave?: CodeReference;
  showTick?: CodeReference;
  /** Why the item is disabled. */
  tooltips?: TooltipCollection;
  counter?: { expression: CodeReference; tooltip?: TextDefinition };
  hotKeyCode?: string;
  hotKey?: string;
  otherHotKeys?: string | readonly string[];
  /** True when it is the command's, or the item's full id. */
  hotKeyId?: string | boolean;
  hotKeyName?: string;
  displayHotKey?: boolean;
  iconCss?: string;
  cssClass?: string;
  shortcutClass?: string;
  markupId?: string;
  hoverClass?: string;
  separator?: boolean;
  search?: boolean;
  isUnderConstruction?: boolean;
  isAdvanced?: boolean;
  showAdvanced?: boolean;
  tutorialButtonId?: string;
  /** Values that the item's conditions and texts read. */
  data?: Record<string, unknown>;
  items?: readonly MenuItemDefinition[];
  children?: readonly MenuItemDefinition[];
}
