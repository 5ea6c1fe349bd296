import type { TooltipCollection, TooltipDefinition } from './codeService';

export type HintSeverity = 'info' | 'warning' | 'error' | 'hint' | (string & {});
export type HintLevel = 'global' | 'tool' | 'toolAction' | 'hover';

/** One line of help with its weight; an empty text is invisible. */
export interface HintInfo {
  text: string;
  severity: HintSeverity;
  visible: boolean;
}

export type HintSource = string | Partial<HintInfo> | null | undefined;

/** What a help text needs to know of a tool. */
export interface HintedTool {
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

declare module '../core/services' {
  interface ServiceMap {
    hintsManager: HintsManager;
  }
}
