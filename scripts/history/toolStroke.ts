/*
 * Holds one undoable step inside a tool as a pair of data, one for redo and one for undo. A new
 * stroke has no type until one of the two remember methods fills it in, and each call overwrites
 * the pair. isOffloaded tells whether such data is only a reference to a stored copy.
 */
import type { StrokeReference } from './undoDataCache';

/** The tool of a stroke, as switching needs it. */
export interface ToolIdentity {
  toolTypeId: string;
  toolId: string;
}

interface OffloadedStrokeData extends StrokeReference {
  offloaded: true;
}

/** One step inside a tool whose changes wait for a save. */
export class UndoRedoToolStroke {
  strokeType: 'toolSwitch' | 'toolAction' | '' = '';
  toolTypeId: string | null = null;
  toolId: string | null = null;
  timestamp: number;
  applyData: unknown;
  revertData: unknown;
  reverted = false;
  discarded = false;
  actionId = '';
  subActionId = '';

  constructor(timestamp: number = Date.now()) {
    this.timestamp = timestamp;
  }

  /**
   * Redo leads to toTool and undo back to fromTool; both are kept by reference, and the stroke's
   * own toolTypeId and toolId are left as they were.
   */
  rememberToolSwitch(fromTool: ToolIdentity, toTool: ToolIdentity): this {
    this.strokeType = 'toolSwitch';
    this.applyData = toTool;
    this.revertData = fromTool;
    return this;
  }

  isToolSwitch = (): boolean => this.strokeType === 'toolSwitch';

  rememberToolAction(
    toolTypeId: string,
    toolId: string,
    applyData: unknown,
    revertData: unknown,
    actionId = '',
    subActionId = '',
  ): this {
    this.strokeType = 'toolAction';
    return Object.assign(this, { toolTypeId, toolId, applyData, revertData, actionId, subActionId });
  }

  isToolAction = (): boolean => this.strokeType === 'toolAction';
  getUndoData = (): unknown => this.revertData;
  getRedoData = (): unknown => this.applyData;
}

export function isOffloaded(data: unknown): data is OffloadedStrokeData {
  return typeof data === 'object' && data !== null && 'offloaded' in data && data.offloaded === true;
}
