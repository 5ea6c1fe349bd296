import { existsSync } from 'node:fs';
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { mergeInto, type Tree } from './trees';

interface MenuItem {
  id?: string;
  items?: MenuItem[];
  separator?: boolean;
  [field: string]: unknown;
}

interface MenuExtension {
  path: string;
  items: MenuItem[];
}

interface ToolbarGroup {
  id: string;
  cssClass?: string;
  children?: unknown[];
  [field: string]: unknown;
}

type Toolbars = Record<string, { groups: ToolbarGroup[] }>;

/** What a folder of the core plugin may hold; each file has the form of the joined one. */
interface Area {
  name: string;
  commands: unknown[];
  variables: unknown[];
  hotkeys: { id: string }[];
  menus: MenuExtension[];
  toolbars: Toolbars;
  texts: Tree;
  hints: Tree;
}

/** Marks the last group of an area, behind which the toolbar draws a line. */
const AREA_END = 'area-end';

async function readOr<Content>(file: string, otherwise: Content): Promise<Content> {
  return existsSync(file) ? JSON.parse(await readFile(file, 'utf8')) : otherwise;
}

async function readArea(folder: string, name: string): Promise<Area> {
  const read = <Content>(file: string, otherwise: Content) => readOr(path.join(folder, name, file), otherwise);
  return {
    name,
    commands: await read('commands.json', []),
    variables: await read('core-variables.json', []),
    hotkeys: await read('hotkeys.json', []),
    menus: await read('root-menus.json', []),
    toolbars: await read('toolbars.json', {}),
    texts: await read('newbie.json', {}),
    hints: await read('hints.json', {}),
  };
}

/** The areas in the order of their menus and toolbar groups. */
async function readAreas(folder: string): Promise<Area[]> {
  const order: string[] = JSON.parse(await readFile(path.join(folder, 'areas.json'), 'utf8'));
  const present = (await readdir(folder, { withFileTypes: true })).filter((entry) => entry.isDirectory());
  const unlisted = present.find(({ name }) => !order.includes(name));
  if (unlisted) throw new Error(`The area "${unlisted.name}" of the core plugin is missing in areas.json.`);
  return Promise.all(
    order.filter((name) => present.some((entry) => entry.name === name)).map((name) => readArea(folder, name)),
  );
}

/** Joins what the areas add to the same menu; a menu that nobody fills is left out. */
function joinMenus(areas: Area[]): MenuExtension[] {
  const byPath = new Map<string, MenuItem[]>();
  for (const { path: place, items } of areas.flatMap((area) => area.menus)) {
    byPath.set(place, [...(byPath.get(place) ?? []), ...items]);
  }
  const isFilled = (item: MenuItem, parent: string) =>
    item.separator || !Array.isArray(item.items) || item.items.length > 0 || byPath.has(`${parent}/${item.id}`);
  return [...byPath]
    .map(([place, items]) => ({ path: place, items: items.filter((item) => isFilled(item, place)) }))
    .sort((one, other) => one.path.split('/').length - other.path.split('/').length);
}

function joinToolbars(areas: Area[]): Toolbars {
  const joined: Toolbars = {};
  for (const area of areas) {
    for (const [id, { groups }] of Object.entries(area.toolbars)) {
      joined[id] ??= { groups: [] };
      const { groups: known } = joined[id];
      for (const group of groups) {
        const existing = known.find((one) => one.id === group.id);
        if (existing) existing.children = [...(existing.children ?? []), ...(group.children ?? [])];
        else known.push({ ...group });
      }
      const last = known.find((one) => one.id === groups.at(-1)?.id);
      if (last) last.cssClass = [last.cssClass, AREA_END].filter(Boolean).join(' ');
    }
  }
  return joined;
}

function joinHotkeys(areas: Area[]): { id: string }[] {
  const owners = new Map<string, string>();
  return areas.flatMap((area) => {
    for (const { id } of area.hotkeys) {
      const owner = owners.get(id);
      if (owner) throw new Error(`The hot key "${id}" of the area "${area.name}" exists in "${owner}" already.`);
      owners.set(id, area.name);
    }
    return area.hotkeys;
  });
}

function joinTrees(areas: Area[], pick: (area: Area) => Tree): Tree {
  const joined: Tree = {};
  for (const area of areas) mergeInto(joined, pick(area), `The area "${area.name}" of the core plugin`);
  return joined;
}

/** Joins the areas' folders into the files of the core plugin. */
export async function gatherCorePlugin(root: string): Promise<Record<string, unknown>> {
  const folder = path.join(root, 'plugins/core');
  const areas = await readAreas(folder);
  return {
    'plugin.json': JSON.parse(await readFile(path.join(folder, 'plugin.json'), 'utf8')),
    'commands.json': areas.flatMap((area) => area.commands),
    'core-variables.json': areas.flatMap((area) => area.variables),
    'hotkeys.json': joinHotkeys(areas),
    'root-menus.json': joinMenus(areas),
    'toolbars.json': joinToolbars(areas),
    'en-us/newbie.json': joinTrees(areas, (area) => area.texts),
    'en-us/hints.json': joinTrees(areas, (area) => area.hints),
  };
}

export async function writeCorePlugin(root: string, folder: string): Promise<void> {
  for (const [name, content] of Object.entries(await gatherCorePlugin(root))) {
    const file = path.join(folder, 'plugins/core', name);
    await mkdir(path.dirname(file), { recursive: true });
    await writeFile(file, JSON.stringify(content));
  }
}
