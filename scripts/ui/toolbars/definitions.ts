import type { CodeReference, Condition, TextDefinition, TooltipCollection } from '../code/codeService';
import type { HoverTextReference } from '../hints/hintsManager';

type ToolbarItemType = 'button' | 'dropdown' | 'custom' | 'divider' | 'emptyDivider' | 'descriptionDivider';

/** What the drag source of a button puts into the scene. */
export interface DragDescription {
  type: string;
  uuid?: string;
  toolType?: string;
  [value: string]: unknown;
}

/** One item of a toolbar as data. */
export interface ToolbarItemDefinition {
  id?: string;
  type?: ToolbarItemType;
  text?: TextDefinition;
  /** Reasons shown when the item is disabled. */
  tooltips?: TooltipCollection;
  iconClass?: string;
  iconUrl?: string;
  /** The command that the item mirrors; true stands for the item's id. */
  command?: true | string;
  /** The command gets this definition as its parameters. */
  withParameters?: boolean;
  hotKey?: string;
  otherKeys?: readonly string[];
  hotKeyId?: true | string;
  isEnabled?: Condition;
  isTutorialHighlight?: Condition;
  isActive?: Condition;
  clickHandler?: CodeReference | null;
  handler?: CodeReference;
  doubleClickHandler?: CodeReference;
  /** Present, whatever its value: a second click within a second counts. */
  hasDoubleClick?: unknown;
  toolbarHovering?: HoverTextReference;
  dragAndDrop?: DragDescription;
  dragAndDropToken?: string;
  dragAndDropToolType?: string;
  templateId?: string;
  dataModel?: CodeReference;
  dropdownClass?: string;
  isDropdown?: boolean;
  children?: readonly ToolbarItemDefinition[];
}

/** One of a few related tools in a group. */
export interface ToolChoice {
  id: string;
  /** The command of its row. */
  command: string;
  /** The group's own button, if it acts at all, does the same. */
  isDefault: boolean;
  isLastUsed: boolean;
}

/** One group: a button or a label, with the list that opens below it. */
export interface ToolbarGroupDefinition extends ToolbarItemDefinition {
  id: string;
  /** Answers a `ToolChoice` for each row that competes with others to be the default. */
  choices?: CodeReference;
  /** What the group's tools call their toolbar, where that is not its id. */
  toolbarName?: string;
  description?: TextDefinition;
  cssClass?: string;
}

export type ToolbarDefinition =
  | readonly ToolbarGroupDefinition[]
  | {
      id?: string;
      groups?: readonly ToolbarGroupDefinition[];
      sections?: readonly ToolbarGroupDefinition[];
      tools?: readonly ToolbarGroupDefinition[];
    };

/** Writes what has changed: bound views hear of every write. */
export function writeChanged<Target extends object>(target: Target, values: Partial<Target>): void {
  for (const name of Object.keys(values) as (keyof Target)[]) {
    const value = values[name] as Target[typeof name];
    if (!Object.is(target[name], value)) target[name] = value;
  }
}
