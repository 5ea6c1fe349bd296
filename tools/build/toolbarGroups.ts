export interface MenuItem {
  id?: string;
  items?: MenuItem[];
  separator?: boolean;
  [field: string]: unknown;
}

export interface MenuExtension {
  path: string;
  items: MenuItem[];
}

export interface ToolbarItem {
  id?: string;
  command?: string | true;
  iconClass?: string;
  [field: string]: unknown;
}

export interface ToolbarGroup extends ToolbarItem {
  id: string;
  children?: ToolbarItem[];
  /** Its submenu of the Tools menu; several groups may share one. */
  menu?: string;
  /** The ids of its rows, where several areas bring them; others follow. */
  order?: string[];
}

export type Toolbars = Record<string, { groups: ToolbarGroup[] }>;

function sortRows(rows: ToolbarItem[], order: string[] = []): ToolbarItem[] {
  const placeOf = ({ id = '' }: ToolbarItem) => (order.includes(id) ? order.indexOf(id) : order.length);
  return rows.toSorted((one, other) => placeOf(one) - placeOf(other));
}

/** Puts what the areas bring into the toolbar's groups; a group that nobody fills is left out. */
export function fillToolbar(layout: ToolbarGroup[], entries: ToolbarGroup[]): ToolbarGroup[] {
  const stray = entries.find(({ id }) => !layout.some((group) => group.id === id));
  if (stray) throw new Error(`The toolbar group "${stray.id}" is missing in toolbar-groups.json.`);
  return layout
    .map((group): ToolbarGroup => {
      const own = entries.filter(({ id }) => id === group.id);
      const rows = own.flatMap(({ children }) => children ?? []);
      return Object.assign({}, ...own, group, rows.length > 0 && { children: sortRows(rows, group.order) });
    })
    .filter(({ command, children }) => command || children);
}

function toMenuItems(group: ToolbarGroup): MenuItem[] {
  return (group.children ?? [group])
    .filter(({ command }) => command)
    .map(({ id, command, text, iconClass = group.iconClass }) => ({
      id,
      command,
      text,
      hotKeyId: true,
      iconCss: iconClass,
    }));
}

/**
 * Adds the Tools menu's mirror of the toolbar to the areas' menus: a submenu for each group, and a plain entry for a
 * lone button. What an area enters under "/tools/<menu>" follows the mirrored rows, or replaces those of its command.
 */
export function mirrorToolbar(groups: ToolbarGroup[], menus: MenuExtension[]): MenuExtension[] {
  const commandOf = ({ id, command }: MenuItem) => (command === true ? id : command);
  const entered = menus.filter(({ path }) => path.startsWith('/tools')).flatMap(({ items }) => items.map(commandOf));
  const names = new Set(groups.flatMap(({ menu }) => menu ?? []));
  const items = [...names].flatMap((name): MenuItem[] => {
    const members = groups.filter(({ menu }) => menu === name);
    const rows = members.flatMap(toMenuItems).filter((row) => !entered.includes(commandOf(row)));
    const isLone = members.length === 1 && !members[0].children && !menus.some(({ path }) => path === `/tools/${name}`);
    if (isLone) return rows;
    return [{ id: name, text: { stringId: `toolbars/groups/${name}` }, iconCss: members[0].iconClass, items: rows }];
  });
  return [{ path: '/tools', items }, ...menus];
}
