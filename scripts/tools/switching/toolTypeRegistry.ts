import { Tool } from '../tool';
import { ToolStates, type ToolTypeId } from '../toolEnumerations';
import type { ToolFramework } from './toolFramework';

/** How a tool is named in questions and in the history. */
export const NamePolicies = { Tool: 'tool', ToolType: 'toolType', ToolTypeGeneric: 'toolTypeGeneric' } as const;
export type NamePolicy = (typeof NamePolicies)[keyof typeof NamePolicies];

/** Live flags of one tool type, for conditions. */
export interface ToolTypeCondition {
  readonly active: boolean;
  readonly paused: boolean;
  readonly inactive: boolean;
}

/** One button of a toolbar or panel that starts a tool. */
export interface ToolButtonModel {
  toolTypeId: string;
  toolId: string;
  text: string;
  hotKeyName: string;
  tooltip: string;
  hoverTip: string;
  iconClass: string;
  isEnabled: boolean;
  isActive: boolean;
  blokedByTutorial: boolean;
  refresh(): void;
  click(event?: Event): Promise<void>;
}

export interface ToolButtonsOptions {
  /** Takes the tooltip from the tool's hints. */
  utiliseHintsPanel?: boolean;
  /** Fields that replace those of the button with the same id. */
  toolOptions?: readonly ({ id: string } & Record<string, unknown>)[];
}

/** What a registry hands on to the rest of the framework. */
export interface RegistryLinks {
  switchTo(tool: Tool, request: SwitchRequest): Promise<unknown>;
  buttons(tools: readonly Tool[], options?: ToolButtonsOptions): ToolButtonModel[];
  text(key: string): string;
}

export interface SwitchRequest {
  /** The user asked: such a switch waits for the one that is running. */
  byUser?: boolean;
  parameters?: Readonly<Record<string, unknown>>;
  /** The tool was in use when the user asked, who wants to leave it, unless it has ended by then. */
  leaves?: boolean;
  /** The switch is an undo or redo of an earlier one. */
  strokeReplay?: boolean;
  /** Where the user acted, for the usage report. */
  source?: string;
  /** Assigns the parameters one after the other, for tools whose parameters depend on each other. */
  oneByOne?: boolean;
}

/** The tools of one type. */
export class ToolTypeRegistry {
  readonly _id: ToolTypeId;
  readonly _cancelToolNamePolicy: NamePolicy;
  readonly _historyToolNamePolicy: NamePolicy;
  readonly _data: ToolTypeCondition;
  /** Every tool under its id, and under its handle: the id with a capital first letter. */
  readonly Tools: Record<string, Tool> = {};
  _lastUsedTool: Tool | undefined;
  readonly #framework: ToolFramework;
  readonly #links: RegistryLinks;
  readonly #tools = new Map<string, Tool>();

  constructor(
    framework: ToolFramework,
    links: RegistryLinks,
    id: ToolTypeId,
    cancelNamePolicy: NamePolicy = NamePolicies.Tool,
  ) {
    this.#framework = framework;
    this.#links = links;
    this._id = id;
    this._cancelToolNamePolicy = cancelNamePolicy;
    this._historyToolNamePolicy = cancelNamePolicy === NamePolicies.Tool ? NamePolicies.Tool : NamePolicies.ToolType;
    const isOneOfType = (state: Tool['state']) => this.#some(state);
    this._data = {
      get active() {
        return isOneOfType(ToolStates.Active);
      },
      get paused() {
        return isOneOfType(ToolStates.Paused);
      },
      get inactive() {
        return !isOneOfType(ToolStates.Active) && !isOneOfType(ToolStates.Paused);
      },
    };
  }

  addTool(toolId: string): Tool {
    if (this.#tools.has(toolId)) throw new Error(`The ${this._id} tool ${toolId} is declared already`);
    const tool = new Tool(this.#framework, this._id, toolId);
    this.#append(tool);
    return tool;
  }

  /** These tools come first in every list, in this order. */
  putFirst(toolIds: readonly string[]): void {
    const first = toolIds.flatMap((id) => this.#tools.get(id) ?? []);
    const tools = new Set([...first, ...this.getTools()]);
    this.#tools.clear();
    for (const name of Object.keys(this.Tools)) delete this.Tools[name];
    for (const tool of tools) this.#append(tool);
  }

  /**
   * Starts a tool. Buttons, menus, hot keys and commands pass true, which makes the switch wait for a running one; hooks
   * leave it out, or they would wait for themselves.
   */
  activate = (
    toolOrId: Tool | string,
    byUser?: boolean,
    parameters?: Readonly<Record<string, unknown>> | null,
    strokeReplay = false,
    source?: string,
  ): Promise<unknown> =>
    this.#links.switchTo(this.resolveTool(toolOrId), {
      byUser,
      parameters: parameters ?? undefined,
      strokeReplay,
      source,
    });

  /** The user's way in: starts a tool, pauses or resumes a pausable one, and leaves any other that is active. */
  toggle = (toolOrId: Tool | string, source?: string): Promise<unknown> => {
    const tool = this.resolveTool(toolOrId);
    return this.#links.switchTo(tool, { byUser: true, source, leaves: tool.isActive() && !tool.canPause() });
  };

  isKnownToolId = (toolId: string): boolean => this.#tools.has(toolId);

  resolveTool(toolOrId: Tool | string): Tool {
    if (toolOrId instanceof Tool) return toolOrId;
    const tool = this.#tools.get(toolOrId);
    if (!tool) throw new Error(`There is no ${this._id} tool ${toolOrId}`);
    return tool;
  }

  getTools = (): Tool[] => [...this.#tools.values()];
  resolveToolNameForCancellation = (tool: Tool): string => this.#nameBy(this._cancelToolNamePolicy, tool);
  resolveToolNameForHistory = (tool: Tool): string => this.#nameBy(this._historyToolNamePolicy, tool);

  updateLastActiveTool(tool: Tool): void {
    this._lastUsedTool = tool;
  }

  getLastUsedTool = (): Tool | undefined => this._lastUsedTool;
  isActive = (): boolean => this.#some(ToolStates.Active);
  isPaused = (): boolean => this.#some(ToolStates.Paused);
  isInactive = (): boolean => !this.isActive() && !this.isPaused();
  canUseAtLeastOneToolNow = (): boolean => this.getTools().some((tool) => tool.canUseNow());

  generateToolsButtonsListModel(toolIds: readonly string[], options?: ToolButtonsOptions): ToolButtonModel[] {
    return this.#links.buttons(
      toolIds.map((id) => this.resolveTool(id)),
      options,
    );
  }

  #append(tool: Tool): void {
    const { id } = tool;
    this.#tools.set(id, tool);
    this.Tools[id] = tool;
    this.Tools[id.charAt(0).toUpperCase() + id.slice(1)] = tool;
  }

  #some(state: Tool['state']): boolean {
    for (const tool of this.#tools.values()) if (tool.state === state) return true;
    return false;
  }

  #nameBy(policy: NamePolicy, tool: Tool): string {
    if (policy === NamePolicies.Tool) return tool.getName();
    return this.#links.text(`tools/${this._id}/${policy === NamePolicies.ToolType ? 'name' : 'genericName'}`);
  }
}
