import { Services } from '../core/services';
import { text } from '../core/texts';
import type { Tool } from '../tools/tool';

/** Something that the search can find and run. */
export interface SearchEntry {
  id: string;
  name: string;
  aliases: readonly string[];
  /** Says where the entry belongs, below its name. */
  group: string;
  tool?: Tool;
  /** Of tools: favourites and other names go by it. */
  featureId?: string;
  canUseNow(): boolean;
  /** What is missing while it can't be used. */
  explain?(): string;
  run(event: Event): void;
}

const TOOL_TYPES = [
  'Toolkit',
  'Sculpting',
  'Transformation',
  'Drawing',
  'BasicDrawing',
  'Helpers',
  'Primitives',
  'Selection',
  'Utilities',
  'Rendering',
] as const;
const HIDDEN_TOOLS = ['Pick Objects', 'Move Points'];

const explain = (commandId: string) =>
  Services.commandsManager.getCommandUIAdapter(commandId).getBlockReason(false).text;
const use = (commandId: string) => void Services.commandsManager.tryUseCommand(commandId, 'search');

export const featureIdOf = ({ typeId, id }: Pick<Tool, 'typeId' | 'id'>): string => `tools:${typeId}:${id}`;

/** Both sketch tools have a circle: their button in the toolbar tells them apart. */
function nameSketchGroup({ typeId }: Tool): string {
  if (typeId === 'drawing') return text('toolbars/groups/sketch');
  return typeId === 'basicDrawing' ? text('toolbars/groups/freehand') : '';
}

function describeTool(tool: Tool, name: string, aliases: ReadonlyMap<string, readonly string[]>): SearchEntry {
  const featureId = featureIdOf(tool);
  return {
    id: tool.id,
    name,
    aliases: [...new Set([...tool.getAliases(), ...(aliases.get(featureId) ?? [])])],
    group: tool.getToolbarName() || nameSketchGroup(tool),
    tool,
    featureId,
    canUseNow: () => tool.canUseNow(),
    explain: () => explain(tool.getCommandId()),
    run: () => use(tool.getCommandId()),
  };
}

function listTools(aliases: ReadonlyMap<string, readonly string[]>): SearchEntry[] {
  const { toolsAPI, commandsManager } = Services;
  const tools = new Set(TOOL_TYPES.flatMap((type) => Object.values(toolsAPI[type]?.Tools ?? {})));
  return [...tools]
    .filter((tool) => !HIDDEN_TOOLS.includes(tool.getName()) && commandsManager.isKnownCommand(tool.getCommandId()))
    .flatMap((tool) => {
      const entry = describeTool(tool, tool.getName(), aliases);
      return tool.is('sculpting', 'brush') ? [entry, describeTool(tool, 'Sculpting', aliases)] : [entry];
    });
}

/** None when the editor has no such command. */
function describeCommand(id: string, group = ''): SearchEntry[] {
  const { commandsManager } = Services;
  if (!commandsManager.isKnownCommand(id)) return [];
  const command = commandsManager.getCommandUIAdapter(id);
  const { getName, canUseNow } = command;
  return [{ id, name: getName(), aliases: [], group, canUseNow, explain: () => explain(id), run: () => use(id) }];
}

/** None when the menus have no such entry. */
function describeMenu(path: string): SearchEntry[] {
  const { uiManager } = Services;
  const item = uiManager.getItemByPath(path);
  if (!item) return [];
  return [
    {
      id: path,
      name: item.text,
      aliases: [],
      group: '',
      canUseNow: () => uiManager.getItemByPath(path)?.isEnabled !== false,
      run: (event) => void uiManager.handleMenuClick(path, event, 'search'),
    },
  ];
}

function openColorPicker(): void {
  const { threejsService, notificationsManager } = Services;
  if (threejsService.isObjectSelected()) document.querySelector<HTMLElement>('button.selection-color')?.click();
  else notificationsManager.warning(text('messages/noSelectedObject'));
}

function describeAction(id: string, name: string, run: () => void): SearchEntry {
  return { id, name, aliases: [], group: '', canUseNow: () => true, run };
}

/** Everything that can be found, in the order in which it is shown. */
export function listSearchEntries(aliases: ReadonlyMap<string, readonly string[]>): SearchEntry[] {
  return [
    ...listTools(aliases),
    ...describeCommand('import'),
    ...describeCommand('download'),
    ...describeMenu('/file/objectHistory'),
    ...describeCommand('slicer'),
    ...describeMenu('/view/referenceImage'),
    ...describeCommand('cameraSettings'),
    ...describeCommand('toggleProjection'),
    ...describeCommand('copy'),
    ...describeCommand('delete'),
    ...describeCommand('undo'),
    ...describeCommand('redo'),
    ...describeCommand('copyOffsetPanel', 'Tools'),
    ...describeCommand('macroBuilder', 'Tools'),
    describeAction('color', 'Color', openColorPicker),
    ...describeCommand('toggleMarqueeSelection'),
    ...describeCommand('inverseSelection'),
    ...describeMenu('/view/hide'),
    ...describeMenu('/view/hideAll'),
    ...describeCommand('selectAll'),
    ...describeMenu('/view/showAll'),
    ...describeCommand('deselectAll'),
    ...describeCommand('group'),
    ...describeCommand('ungroup'),
    ...describeCommand('lockSelected'),
    describeAction('combined', text('scene/combinedTooltipText'), () =>
      Services.eventManagerService.giveViewParameter('combined'),
    ),
  ];
}
