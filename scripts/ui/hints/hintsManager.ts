import { Delegate } from '../../core/delegate';
import { escapeMarkup } from '../../core/escapeMarkup';
import { Services } from '../../core/services';
import type { TooltipCollection, TooltipDefinition } from '../code/codeService';
import { compileHoverTextFactory } from './hoverTexts';

export type HintSeverity = 'info' | 'warning' | 'error' | 'hint' | (string & {});
type HintLevel = 'global' | 'tool' | 'toolAction' | 'hover';

/** One line of help with its weight; an empty text is invisible. */
export interface HintInfo {
  text: string;
  severity: HintSeverity;
  visible: boolean;
}

type HintSource = string | Partial<HintInfo> | null | undefined;

/** What a help text needs to know of a tool. */
interface HintedTool {
  typeId: string;
  id: string;
}

/** A hover text as commands and toolbar items give it. */
export type HoverTextReference =
  | string
  | TooltipCollection
  | {
      stringId?: string;
      resolveTemplate?: boolean;
      templateId?: string;
      helpMessage?: string;
      fallbackMessage?: string;
      toolTypeId?: string;
      toolId?: string;
      featureId?: string;
      [value: string]: unknown;
    }
  | readonly TooltipDefinition[]
  | null
  | undefined;

/** Decides which one-line help the status bar shows: hover wins over a tool's step, the tool and the global hint. */
export interface HintsManager {
  readonly severities: { readonly info: 'info'; readonly warning: 'warning'; readonly error: 'error' };
  makeHintInfo(source: HintSource, severity?: HintSeverity): HintInfo;
  /** The callback gets the winning hint after every change. */
  addHintsListener(callback: (hint: HintInfo) => void): { removeListener(): void };
  /** An empty text clears the level. Answers whether some hint is visible now. */
  setHint(level: HintLevel, text?: string, severity?: HintSeverity): boolean;
  tryGetHint(): HintInfo;
  getToolHint(tool: HintedTool | null | undefined, state?: string, values?: object): string;
  getFeatureHint(featureId: string, state?: string, values?: object): string;
  getFeatureHoverText(featureId: string): string;
  compileHoverTextFactory(reference: HoverTextReference, defaultState?: string): () => string | HintInfo;
  setToolEventHint(tool: HintedTool, state?: string, values?: object, severity?: HintSeverity): void;
  setToolActiveHint(tool: HintedTool, values?: object, severity?: HintSeverity): void;
  setToolActionHint(text: string): void;
  clearToolActionHint(): void;
  clearToolActiveHint(): void;
  clearToolHints(): void;
  hoverIn(source: HintSource, severity?: HintSeverity): void;
  hoverOut(): void;
  enforceGlobalHint(text?: string): void;
  clearGlobalHint(): void;
}

declare module '../../core/services' {
  interface ServiceMap {
    hintsManager: HintsManager;
  }
}

const SEVERITIES = { info: 'info', warning: 'warning', error: 'error' } as const;
const LEVELS_BY_PRIORITY = ['hover', 'toolAction', 'tool', 'global'] as const satisfies HintLevel[];

function makeHintInfo(source: HintSource, severity: HintSeverity = 'info'): HintInfo {
  const { text, severity: own } =
    typeof source === 'string' ? { text: source, severity } : { text: source?.text, severity: source?.severity };
  return { text: text ?? '', severity: own ?? severity, visible: Boolean(text) };
}

/** Hints are shown as markup. */
function escapeValues(values: object): object {
  const entries = Object.entries(values);
  return Object.fromEntries(
    entries.map(([name, value]) => [name, typeof value === 'string' ? escapeMarkup(value) : value]),
  );
}

function createHintsManager(): HintsManager {
  const levels: Record<HintLevel, HintInfo> = {
    hover: makeHintInfo(''),
    toolAction: makeHintInfo(''),
    tool: makeHintInfo(''),
    global: makeHintInfo(''),
  };
  const nothing = makeHintInfo('');
  const listeners = new Delegate<[hint: HintInfo]>();
  let current = nothing;

  function announceWinner(): boolean {
    // What is said of picking objects gives way to what is said of another way of picking.
    const givesWay = (level: HintInfo) => level === levels.tool && level.severity === 'hint' && levels.global.visible;
    const winner = LEVELS_BY_PRIORITY.map((name) => levels[name]).find((level) => level.visible && !givesWay(level));
    if (winner) current = winner;
    listeners.call(undefined, winner ?? nothing);
    return winner !== undefined;
  }

  function write(level: HintLevel, source: HintSource, severity?: HintSeverity): void {
    Object.assign(levels[level], makeHintInfo(source, severity));
  }

  function readHelp(owner: string, state: string, values?: object): string {
    const key = `${owner}/helpMessages/${state}`;
    const { tryResolveString, tryResolveTemplateString } = Services.localizationService;
    return values ? tryResolveTemplateString(key, escapeValues(values)) : tryResolveString(key);
  }

  const hints: HintsManager = {
    severities: SEVERITIES,
    makeHintInfo,
    addHintsListener(callback) {
      listeners.add(callback);
      return { removeListener: () => listeners.remove(callback) };
    },
    setHint(level, text = '', severity) {
      write(level in levels ? level : 'global', text, severity);
      return announceWinner();
    },
    tryGetHint: () => current,
    getToolHint: (tool, state = 'active', values) =>
      tool ? readHelp(`tools:${tool.typeId}:${tool.id}`, state, values) : '',
    getFeatureHint: (featureId, state = 'active', values) => readHelp(featureId, state, values),
    getFeatureHoverText: (featureId) => readHelp(featureId, 'hover'),
    compileHoverTextFactory,
    setToolEventHint(tool, state = 'active', values, severity) {
      hints.setHint(state === 'active' ? 'tool' : 'toolAction', hints.getToolHint(tool, state, values), severity);
    },
    setToolActiveHint: (tool, values, severity) => hints.setToolEventHint(tool, 'active', values, severity),
    setToolActionHint: (text) => void hints.setHint('hover', text),
    clearToolActionHint: () => void hints.setHint('toolAction'),
    clearToolActiveHint: () => void hints.setHint('tool'),
    clearToolHints() {
      write('toolAction', '');
      write('tool', '');
      announceWinner();
    },
    hoverIn(source, severity) {
      write('hover', source, severity);
      announceWinner();
    },
    hoverOut: () => hints.hoverIn(''),
    enforceGlobalHint: (text = '') => void hints.setHint('global', text),
    clearGlobalHint: () => void hints.setHint('global'),
  };
  followActiveTool(hints);
  return hints;
}

function followActiveTool(hints: HintsManager): void {
  const events = Services.eventManagerService;
  let activeTool: HintedTool | undefined;

  function showToolHint(isAnythingSelected: boolean): void {
    if (!activeTool) hints.clearToolHints();
    else if (activeTool !== Services.toolsAPI.Selection.Tools['Objects']) hints.setToolEventHint(activeTool);
    else if (isAnythingSelected) {
      hints.clearToolActionHint();
      hints.setToolEventHint(activeTool, 'active', undefined, 'hint');
    } else hints.setToolEventHint(activeTool, 'nothingSelected', undefined, 'hint');
  }

  events.ApplicationTools.StateChanged.subscribe('hintsManager', (...[, , tool, , , state]) => {
    // What the tool before it said of a step would hide the new tool's hint.
    if (tool !== activeTool) hints.clearToolActionHint();
    activeTool = tool as HintedTool | undefined;
    showToolHint((state as { isAnythingSelected?: boolean } | undefined)?.isAnythingSelected ?? false);
  });
  events.Central.SelectedObjectsLengthChanged.subscribe('hintsManager', (count) => {
    if (activeTool) showToolHint(count > 0);
  });
  events.Central.Application.Loaded.subscribe('hintsManager', () => Services.toolsAPI.broadcastToolsAPIState());
}

Services.addFactory('hintsManager', createHintsManager);
