import type { AtomValues } from './capturedValues';

/** Where the data of a stroke lies once it has left the memory. */
export interface StrokeReference {
  strokeKey: string;
  strokeSessionId: string;
}

/** Keeps undo data that may be large outside the memory. */
export interface UndoDataCache {
  saveUndoRedoStrokeData(
    sceneToken: unknown,
    sessionStart: number,
    strokeTime: number,
    isApplyData: boolean,
    data: unknown,
  ): Promise<StrokeReference>;
  loadUndoRedoStrokeData(
    sceneToken: unknown,
    sessionStart: number,
    strokeTime: number,
    isApplyData: boolean,
  ): Promise<unknown>;
  saveUndoRedoValues(sceneToken: unknown, values: AtomValues): Promise<string>;
  loadUndoRedoValues(dataReference: string): Promise<AtomValues>;
  /** The values behind a reference are not needed any more. */
  discardUndoRedoValues(dataReference: string): void;
  discardUndoRedoStrokesData(sceneToken: unknown): void;
  clearUndoRedoCache(): Promise<void>;
}
