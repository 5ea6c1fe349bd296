import type { Ids, Mesh } from '../../../kernel/geometry/contracts';
import { readSculptedMesh, type SculptedMesh } from '../../../kernel/sculpt/sculptedMesh';
import { FirstValues } from '../../../kernel/sculpt/strokeJournal';
import { gatherTriples, paintOf } from '../../../kernel/sculpt/vertexLists';
import { Services } from '../../core/services';
import type { UndoRedoStrokesHistory } from '../../history/strokesHistory';
import type { UndoRedoToolGesture } from '../../history/toolGesture';
import { type ObjectState, readObjectState } from '../../tools/objectState';

/** One end of a "verticesMove" stroke. */
export interface MoveRecord {
  indexes: Ids;
  positions: Float64Array;
}

/** One end of a "masking" stroke: three numbers per listed vertex in either array. */
export interface MaskRecord {
  indexes: Ids;
  colors: Float64Array;
  materials: Float64Array;
}

/** One end of a "remesh" stroke. */
export interface MeshRecord extends SculptedMesh {
  slots: ObjectState['slots'];
  /** The vertex colours are the object's own, and outlast the session. */
  keepsColors: boolean;
}

/** Copies the whole mesh; the answer records the step from there to how it is then. */
export function beginMeshRecord(history: UndoRedoStrokesHistory, mesh: Mesh, keepsColors: () => boolean): () => void {
  const read = () => {
    const { positionData, materialData, indexData, dynamicState, look } = readSculptedMesh(mesh.geometry);
    const details = { look, slots: readObjectState(mesh).slots, keepsColors: keepsColors() };
    return { arrays: [positionData, materialData, indexData, dynamicState] as const, details };
  };
  const before = read();
  const finish = history.beginGeometryReplacementStroke(...before.arrays, before.details);
  return () => {
    const after = read();
    finish(...after.arrays, 'remesh', after.details);
  };
}

function listArrays(values: unknown): ArrayLike<number>[] {
  const candidates = values instanceof Float64Array ? [values] : Object.values(values ?? {});
  return candidates.filter((one) => one instanceof Float64Array);
}

/**
 * Gathers for each vertex what it had before the gesture's first act on it. What it has afterwards is read from the
 * mesh at the end, since a brush may put vertices back without an act.
 */
function registerActs(
  typeId: string,
  columns: number,
  record: (mesh: Mesh, indexes: Ids, before: Float64Array[], subActionId: string | undefined) => void,
  meshInWork: () => Mesh | undefined,
): void {
  const gathered = new WeakMap<UndoRedoToolGesture, { values: FirstValues; subActionId?: string }>();
  Services.undoRedoLogService.registerGestureActsType(
    typeId,
    (gesture) => void gathered.set(gesture, { values: new FirstValues(columns) }),
    (gesture, { affectedIndexes, oldValues, subActionId }) => {
      const state = gathered.get(gesture);
      if (!state) return;
      state.subActionId ??= subActionId;
      const sources = listArrays(oldValues);
      for (let at = 0; at < affectedIndexes.length; at++) state.values.add(affectedIndexes[at], sources, at * 3);
    },
    (gesture) => {
      const [state, mesh] = [gathered.get(gesture), meshInWork()];
      if (state && mesh) record(mesh, state.values.readVertices(), state.values.readColumns(), state.subActionId);
    },
  );
}

export function registerSculptingActs(meshInWork: () => Mesh | undefined): void {
  const history = () => Services.undoRedoLogService.getToolStrokes();
  registerActs(
    'moveVertices',
    1,
    ({ geometry }, indexes, [before], subActionId) => {
      const after = gatherTriples(geometry.getVertices(), indexes);
      history()?.rememberVerticesMoveStroke(indexes, before, indexes, after, subActionId);
    },
    meshInWork,
  );
  registerActs(
    'sculpting_paint',
    2,
    (mesh, indexes, [colors, materials]) => {
      const now = paintOf(mesh.geometry);
      const before: MaskRecord = { indexes, colors, materials };
      const after: MaskRecord = {
        indexes,
        colors: gatherTriples(now.colors, indexes),
        materials: gatherTriples(now.materials, indexes),
      };
      history()?.rememberColorsChangeAction(mesh, before, after);
    },
    meshInWork,
  );
}
