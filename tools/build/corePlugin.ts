import { existsSync } from 'node:fs';
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import path from 'node:path';
import {
  fillToolbar,
  type MenuExtension,
  type MenuItem,
  mirrorToolbar,
  type ToolbarGroup,
  type ToolbarItem,
  type Toolbars,
} from './toolbarGroups';
import { commandsOf, hintsOf, hotKeysOf, iconClassOf, readTools, type ToolRecord } from './toolFiles';
import { mergeInto, type Tree } from './trees';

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

/** The areas in the order of their menu entries. */
async function readAreas(folder: string): Promise<Area[]> {
  const order: string[] = JSON.parse(await readFile(path.join(folder, 'areas.json'), 'utf8'));
  const present = (await readdir(folder, { withFileTypes: true })).filter((entry) => entry.isDirectory());
  const unlisted = present.find(({ name }) => !order.includes(name));
  if (unlisted) throw new Error(`The area "${unlisted.name}" of the core plugin is missing in areas.json.`);
  return Promise.all(
    order.filter((name) => present.some((entry) => entry.name === name)).map((name) => readArea(folder, name)),
  );
}

/** A tool brings what an area's files would say of it, but for its place in the toolbar. */
function areaOf(tool: ToolRecord): Area {
  const nothing = { variables: [], menus: [], toolbars: {}, texts: {} };
  return { ...nothing, name: tool.file, commands: commandsOf(tool), hotkeys: hotKeysOf(tool), hints: hintsOf(tool) };
}

/** Tools come ahead of the other commands of their area. */
function placeTools(areas: Area[], tools: ToolRecord[]): Area[] {
  const toolsOf = ({ name }: Area) => tools.filter(({ area }) => area === name);
  const others = tools.filter(({ area }) => !areas.some(({ name }) => name === area));
  return [...areas.flatMap((area) => [...toolsOf(area).map(areaOf), area]), ...others.map(areaOf)];
}

/** A row that names a tool's command shows that tool's icon and key. */
function completeRow(row: ToolbarItem, tools: ToolRecord[]): ToolbarItem {
  const tool = tools.find(({ commandId }) => commandId === (row.command === true ? row.id : row.command));
  if (!tool) return row;
  const { commandId, hotKey } = tool;
  return { iconClass: iconClassOf(tool), ...(hotKey && { hotKeyId: commandId }), ...row, command: commandId };
}

function listToolbarEntries(areas: Area[], tools: ToolRecord[]): ToolbarGroup[] {
  return areas
    .flatMap((area) => area.toolbars.topToolbar?.groups ?? [])
    .map(({ id, children, ...group }) =>
      children
        ? { ...group, id, children: children.map((row) => completeRow(row, tools)) }
        : { ...completeRow({ id, ...group }, tools), id },
    );
}

/** Joins what the areas add to the same menu; a menu that nobody fills is left out. */
function joinMenus(extensions: MenuExtension[]): MenuExtension[] {
  const byPath = new Map<string, MenuItem[]>();
  for (const { path: place, items } of extensions) {
    byPath.set(place, [...(byPath.get(place) ?? []), ...items]);
  }
  const isFilled = (item: MenuItem, parent: string) =>
    item.separator || !Array.isArray(item.items) || item.items.length > 0 || byPath.has(`${parent}/${item.id}`);
  return [...byPath]
    .map(([place, items]) => ({ path: place, items: items.filter((item) => isFilled(item, place)) }))
    .sort((one, other) => one.path.split('/').length - other.path.split('/').length);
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

/** Joins the areas' folders and the tools' into the files of the core plugin. */
export async function gatherCorePlugin(root: string): Promise<Record<string, unknown>> {
  const folder = path.join(root, 'plugins/core');
  const tools = await readTools(root);
  const areas = placeTools(await readAreas(folder), tools);
  const groups = fillToolbar(
    JSON.parse(await readFile(path.join(folder, 'toolbar-groups.json'), 'utf8')),
    listToolbarEntries(areas, tools),
  );
  return {
    'plugin.json': JSON.parse(await readFile(path.join(folder, 'plugin.json'), 'utf8')),
    'commands.json': areas.flatMap((area) => area.commands),
    'core-variables.json': areas.flatMap((area) => area.variables),
    'hotkeys.json': joinHotkeys(areas),
    'root-menus.json': joinMenus(
      mirrorToolbar(
        groups,
        areas.flatMap((area) => area.menus),
      ),
    ),
    'toolbars.json': { topToolbar: { groups: groups.map(({ menu, order, ...group }) => group) } },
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
