import { readdir, readFile } from 'node:fs/promises';
import path from 'node:path';
import { KnownToolsTypes, type ToolTypeId } from '../../scripts/tools/toolEnumerations';
import { isTree, mergeInto, type Tree } from './trees';

/** One tool in the `tool.json` of its folder; tools that share a folder are a list of these. */
interface ToolFields {
  type: ToolTypeId;
  id: string;
  name: string;
  /** What the tool does, in a sentence; it is the "hover" hint as well, unless there is one. */
  description?: string;
  /** The drawing, as in `tools/icons/maps`. Absent when another file lists the icon. */
  icon?: string;
  /** The icon's class without its prefix; the id when absent. */
  iconName?: string;
  /** It goes by the command's id, which is what the declaration gives to `assignHotkey`. */
  hotKey?: string;
  /** By the tool's state: "hover", "active" and its own. */
  hints?: Record<string, string>;
  /** The text of history steps that are recorded as an action of this id; a usage of the tool shows its name. */
  history?: string;
  /** Further texts, under their whole keys. */
  texts?: Tree;
  /** Text keys by the condition under which they say why the tool can't be used; the first that holds is shown. */
  blockReasons?: Record<string, string>;
  /** Fields of the command that differ from the usual ones; null leaves one out, false the whole command. */
  command?: Tree | false;
}

export interface ToolRecord extends ToolFields {
  /** From the project's root. */
  file: string;
  area: string;
  commandId: string;
  iconName: string;
}

type Check = (value: unknown) => boolean;

const isText: Check = (value) => typeof value === 'string' && value !== '';
const areTexts: Check = (value) => isTree(value) && Object.values(value).every(isText);

const CHECKS: Record<keyof ToolFields, Check> = {
  type: (value) => typeof value === 'string' && Object.hasOwn(KnownToolsTypes, value),
  id: isText,
  name: isText,
  description: isText,
  icon: isText,
  iconName: isText,
  hotKey: isText,
  hints: areTexts,
  history: isText,
  texts: isTree,
  blockReasons: areTexts,
  command: (value) => value === false || isTree(value),
};
const CHECK_BY_NAME = new Map(Object.entries(CHECKS));
const REQUIRED = ['type', 'id', 'name'] as const;

function checkFields(entry: unknown): asserts entry is ToolFields {
  if (!isTree(entry)) throw new Error('a tool is an object with fields');
  for (const name of new Set([...REQUIRED, ...Object.keys(entry)])) {
    const check = CHECK_BY_NAME.get(name);
    if (!check) throw new Error(`"${name}" is none of the fields ${[...CHECK_BY_NAME.keys()].join(', ')}`);
    if (!check(entry[name])) throw new Error(`"${name}" can't be ${JSON.stringify(entry[name])}`);
  }
}

/** Shapes stand apart from the other tools, since their names are everyday words. */
const isShape = ({ type }: ToolFields) => type === 'primitives';
const textPathOf = (tool: ToolFields) => (isShape(tool) ? [tool.type, tool.id] : ['tools', tool.type, tool.id]);

async function readToolFile(root: string, file: string): Promise<ToolRecord[]> {
  try {
    const entries: unknown[] = [JSON.parse(await readFile(path.join(root, file), 'utf8'))].flat();
    return entries.map((entry) => {
      checkFields(entry);
      const ownId = isShape(entry) ? `${entry.type}/${entry.id}` : entry.id;
      const commandId = String((entry.command ? entry.command['id'] : undefined) ?? ownId);
      return { iconName: entry.id, ...entry, file, area: file.split('/')[1], commandId };
    });
  } catch (error) {
    throw new Error(`${file}: ${error instanceof Error ? error.message : error}`);
  }
}

export async function readTools(root: string): Promise<ToolRecord[]> {
  const files = (await readdir(path.join(root, 'scripts'), { recursive: true }))
    .map((file) => `scripts/${file.replaceAll('\\', '/')}`)
    .filter((file) => /^scripts\/[^/]+\/[^/]+\/tool\.json$/.test(file));
  return (await Promise.all(files.sort().map((file) => readToolFile(root, file)))).flat();
}

export const iconClassOf = ({ iconName }: ToolRecord): string => `crv-icon-${iconName}`;

/** Few tools can add to an animation; the others say so before they ask for a selection. */
const whileRecording = (registry: string, id: string): Tree => ({
  when: `for mainService, toolsAPI do mainService.getAnimationRecordingStatus() && !toolsAPI.${registry}.Tools.${id}._allowAnimationRecording`,
  text: { stringId: 'messages/animation/stopFirst' },
});

/** Few tools can't be taught. */
const whileTeaching = (registry: string, id: string): Tree => ({
  when: `for tutorialRecordService, toolsAPI do tutorialRecordService.getTutorialRecordingStatus() && !toolsAPI.${registry}.Tools.${id}._allowTutorialRecording`,
  text: { stringId: 'messages/tutorials/functionalityBlockedByTutorial' },
});

/** The learner would look for a selection that changes nothing. */
const whileLearning = (registry: string, id: string): Tree => ({
  when: `with toolsAPI do isTutorialMode() && !${registry}.Tools.${id}.isAllowedByTutorial()`,
  text: { stringId: 'messages/tutorials/toolBlockedByTutorial' },
});

/** What a tool asks for is selected then, so its own reasons would mislead. */
const whileTooComplex = (registry: string, id: string): Tree => ({
  when: `with toolsAPI do ${registry}.Tools.${id}.isSelectionTooComplex()`,
  text: { stringId: 'messages/tools/selectionTooComplex' },
});

export function commandsOf(tool: ToolRecord): Tree[] {
  const { type, id, commandId, blockReasons, command } = tool;
  if (command === false) return [];
  const registry = type.charAt(0).toUpperCase() + type.slice(1);
  const fields = {
    id: commandId,
    text: { stringId: `${textPathOf(tool).join('/')}/name` },
    handler: `with toolsAPI do ${registry}.toggle('${id}', $approach)`,
    toolHovering: `${type}/${id}`,
    attachIdToTool: `with toolsAPI do ${registry}.Tools.${id}.setCommandId`,
    isEnabled: `with toolsAPI do canActivateTool('${type}', '${id}')`,
    isActive: `with toolsAPI do ${registry}.Tools.${id}.isActive()`,
    blockReasons: [
      whileRecording(registry, id),
      whileTeaching(registry, id),
      whileLearning(registry, id),
      whileTooComplex(registry, id),
      ...Object.entries(blockReasons ?? {}).map(([when, stringId]) => ({ when, text: { stringId } })),
    ],
    ...command,
  };
  return [Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== null && value !== undefined))];
}

export const hotKeysOf = ({ hotKey, commandId }: ToolRecord) =>
  hotKey ? [{ id: commandId, hotKey, command: true }] : [];

export function hintsOf({ type, id, description, hints }: ToolRecord): Tree {
  if (!description && !hints) return {};
  const helpMessages = { ...(description && { hover: description }), ...hints };
  return { [`tools:${type}:${id}`]: { ...(description && { description }), helpMessages } };
}

export function textsOf(tool: ToolRecord): Tree {
  const { id, name, history, texts = {}, file } = tool;
  const own: Tree = { name, iconClass: iconClassOf(tool) };
  const tree = textPathOf(tool).reduceRight<Tree>((inner, key) => ({ [key]: inner }), own);
  if (history) tree['history'] = { [id]: history };
  mergeInto(tree, texts, file);
  return tree;
}
