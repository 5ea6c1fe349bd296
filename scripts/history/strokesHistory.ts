import type { SceneObject } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';
import { UndoRedoToolGesture } from './toolGesture';
import { isOffloaded, type ToolIdentity, UndoRedoToolStroke } from './toolStroke';
import type { UndoDataCache } from './undoDataCache';
import { UndoRedoStack } from './undoStack';

type ReadableTool = { typeId: string; id: string };
export type StrokeHandler = (stroke: UndoRedoToolStroke, data: unknown) => unknown;

/** A cube selection as the cube tool describes it. */
interface CubeSelectionRange {
  isEmpty?: boolean;
  exactSelection?: boolean;
}

/** What strokes need of the history that they belong to. */
interface StrokesSurroundings {
  cache: UndoDataCache;
  sceneToken(): unknown;
  depthLimit(): number;
}

const identityOf = ({ typeId, id }: ReadableTool): ToolIdentity => ({ toolTypeId: typeId, toolId: id });
const rangeOrNull = (range?: CubeSelectionRange | null) => (range && !range.isEmpty ? range : null);

/** The steps made inside the current tool, until its changes are saved or dropped. */
export class UndoRedoStrokesHistory {
  toolTypeId: string;
  toolId: string;
  readonly startedAtTimestamp = Date.now();
  readonly #surroundings: StrokesSurroundings;
  readonly #undo = new UndoRedoStack<UndoRedoToolStroke>((stroke) => this.#dropData(stroke));
  readonly #redo = new UndoRedoStack<UndoRedoToolStroke>((stroke) => this.#dropData(stroke));
  #latestTime = 0;

  constructor(tool: ReadableTool, surroundings: StrokesSurroundings) {
    this.toolTypeId = tool.typeId;
    this.toolId = tool.id;
    this.#surroundings = surroundings;
  }

  undoStrokesCount = (): number => this.#undo.count;
  redoStrokesCount = (): number => this.#redo.count;
  hasUndo = (): boolean => !this.#undo.isEmpty();
  hasRedo = (): boolean => !this.#redo.isEmpty();

  rememberToolAction(
    applyData: unknown,
    revertData: unknown,
    actionId?: string,
    subActionId?: string,
    timestamp?: number,
  ): this {
    const stroke = new UndoRedoToolStroke(this.#nextTime(timestamp)).rememberToolAction(
      this.toolTypeId,
      this.toolId,
      applyData,
      revertData,
      actionId,
      subActionId,
    );
    this.#undo.push(stroke);
    this.#undo.cropToNewLimit(this.#surroundings.depthLimit());
    this.#redo.clear();
    if (stroke.discarded) return this;
    Services.eventManagerService.undoRedoToolStrokesAmountChanged();
    this.#offload(stroke, 'revertData');
    this.#offload(stroke, 'applyData');
    return this;
  }

  rememberToolSwitch(fromTool: ReadableTool | null | undefined, toTool: ReadableTool): this {
    const from = fromTool ? identityOf(fromTool) : { toolTypeId: this.toolTypeId, toolId: this.toolId };
    this.#undo.push(new UndoRedoToolStroke(this.#nextTime()).rememberToolSwitch(from, identityOf(toTool)));
    this.#redo.clear();
    return this;
  }

  activeToolChanged(tool: ReadableTool, recordSwitch?: boolean): this {
    if (recordSwitch === true) this.rememberToolSwitch(null, tool);
    this.toolTypeId = tool.typeId;
    this.toolId = tool.id;
    return this;
  }

  async performingStrokeUndo(handler: StrokeHandler): Promise<unknown> {
    const stroke = this.#undo.peek();
    if (!stroke) throw 'No tool strokes to undo';
    const result = await handler(stroke, await this.#load(stroke, 'revertData'));
    this.#undo.pop();
    stroke.reverted = true;
    this.#redo.push(stroke);
    return result;
  }

  async performingStrokeRedo(handler: StrokeHandler): Promise<unknown> {
    const stroke = this.#redo.peek();
    if (!stroke) throw 'No tool strokes to redo';
    const result = await handler(stroke, await this.#load(stroke, 'applyData'));
    this.#redo.pop();
    stroke.reverted = false;
    this.#undo.push(stroke);
    return result;
  }

  discardStrokes(): this {
    this.#undo.clear();
    this.#redo.clear();
    return this;
  }

  rememberFacesPickAction(object: SceneObject, facesMap: unknown, oldSelectionFragment: unknown): this {
    const objectId = object.uuid;
    return this.rememberToolAction(
      { action: 'facesPick', facesMap, objectId },
      { action: 'facesPickUndo', oldSelectionFragment, objectId },
      'selectFaces',
    );
  }

  rememberColorsChangeAction(_object: SceneObject | undefined, before: unknown, after: unknown): this {
    return this.rememberToolAction(after, before, 'masking', 'colorsUpdate');
  }

  rememberCubeSelectionStroke(
    object: SceneObject,
    newRange?: CubeSelectionRange | null,
    oldRange?: CubeSelectionRange | null,
  ): this {
    const pick = (range?: CubeSelectionRange | null) => ({
      action: 'cubePick',
      objectId: object.uuid,
      cubeSelectionRange: rangeOrNull(range),
    });
    return this.rememberToolAction(pick(newRange), pick(oldRange), 'cubePick');
  }

  rememberVerticesMoveStroke(
    oldIndexes: ArrayLike<number>,
    oldPositions: ArrayLike<number>,
    newIndexes: ArrayLike<number>,
    newPositions: ArrayLike<number>,
    subActionId?: string,
  ): this {
    return this.rememberToolAction(
      { indexes: newIndexes, positions: newPositions },
      { indexes: oldIndexes, positions: oldPositions },
      'verticesMove',
      subActionId,
    );
  }

  beginGestureStroke = (target?: SceneObject): UndoRedoToolGesture => new UndoRedoToolGesture(target);

  /**
   * Copies the geometry as it is; the answer records the stroke from there to the geometry that it is given. The details
   * join either end as they are.
   */
  beginGeometryReplacementStroke(
    positions: ArrayLike<number>,
    materials: ArrayLike<number>,
    indices: ArrayLike<number>,
    dynamicState: unknown,
    details?: object,
  ): (...final: [...Parameters<typeof copyGeometry>, actionId?: string, details?: object]) => void {
    const before = { ...copyGeometry(positions, materials, indices, dynamicState), ...details };
    return (finalPositions, finalMaterials, finalIndices, finalState, actionId, finalDetails) => {
      const after = { ...copyGeometry(finalPositions, finalMaterials, finalIndices, finalState), ...finalDetails };
      this.rememberToolAction(after, before, actionId);
    };
  }

  /** Strokes are found by their time, and several may be made within one millisecond. */
  #nextTime(wanted: number = Date.now()): number {
    this.#latestTime = Math.max(wanted, this.#latestTime + 1);
    return this.#latestTime;
  }

  #offload(stroke: UndoRedoToolStroke, member: 'applyData' | 'revertData'): void {
    const { cache, sceneToken } = this.#surroundings;
    const isApplyData = member === 'applyData';
    cache
      .saveUndoRedoStrokeData(sceneToken(), this.startedAtTimestamp, stroke.timestamp, isApplyData, stroke[member])
      .then(
        (reference) => {
          stroke[member] = { offloaded: true, ...reference };
          if (stroke.discarded) cache.discardUndoRedoStrokeData(reference);
        },
        () => {},
      );
  }

  #dropData({ applyData, revertData }: UndoRedoToolStroke): void {
    for (const data of [applyData, revertData]) {
      if (isOffloaded(data)) this.#surroundings.cache.discardUndoRedoStrokeData(data);
    }
  }

  async #load(stroke: UndoRedoToolStroke, member: 'applyData' | 'revertData'): Promise<unknown> {
    const data = stroke[member];
    if (!isOffloaded(data)) return data;
    const { cache, sceneToken } = this.#surroundings;
    const isApplyData = member === 'applyData';
    return cache.loadUndoRedoStrokeData(sceneToken(), this.startedAtTimestamp, stroke.timestamp, isApplyData);
  }
}

function copyGeometry(
  positions: ArrayLike<number>,
  materials: ArrayLike<number>,
  indices: ArrayLike<number>,
  dynamicState: unknown,
) {
  return {
    positionData: Float64Array.from(positions),
    materialData: Float64Array.from(materials),
    indexData: Int32Array.from(indices),
    dynamicState: structuredClone(dynamicState),
  };
}
