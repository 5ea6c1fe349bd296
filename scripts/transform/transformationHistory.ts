import { Matrix4, Vector3 } from 'three';
import { GEOM_TOLERANCE } from '../../kernel/base/constants';
import type { SceneObject } from '../../kernel/geometry/contracts';
import { copyPositions } from '../../kernel/gizmos/drag/dragStart';
import { renewNormals } from '../../kernel/mesh/placement/baking';
import { turnFacesOver } from '../../kernel/mesh/placement/mirroring';
import { keepStartingState } from '../animation/startingState';
import { Services } from '../core/services';
import type { UndoRedoOperation } from '../history/undoRedoOperation';

/** Their undo keeps every vertex as it was. */
export const VERTEX_COPY_MODES: readonly string[] = [
  'rotate',
  'scale',
  'skew',
  'taper',
  'twist',
  'bend',
  'inflate',
  'flatten',
];

/** Entries per object: its uuid, its matrix before, its matrix after, its vertices before. */
const ENTRIES = 4;

const matrix = new Matrix4();

const [before, after] = [new Vector3(), new Vector3()];

interface ObjectState {
  object: SceneObject;
  /** The next state writes over it. */
  placement: Matrix4;
  positions: Float64Array | undefined;
}

function* readStates(objectsData: readonly unknown[]): Generator<ObjectState> {
  for (let at = 0; at < objectsData.length; at += ENTRIES) {
    const [id, placement, , positions] = objectsData.slice(at, at + ENTRIES);
    const object = Services.threejsService.getObjectByUUID(String(id));
    if (!object || !Array.isArray(placement)) continue;
    object.updateMatrix();
    yield {
      object,
      placement: matrix.fromArray(placement),
      positions: positions instanceof Float64Array ? positions : undefined,
    };
  }
}

function writePositions(object: SceneObject, positions: Float64Array, placement: Matrix4): void {
  const { geometry } = object;
  if (geometry.isMesh()) {
    geometry.getVertices().set(positions);
    // A mirroring matrix that went into the vertices has turned the faces over.
    if (placement.determinant() < 0 !== object.matrix.determinant() < 0) turnFacesOver(geometry);
  } else for (const [index, vertex] of geometry.getVertices().entries()) vertex.fromArray(positions, index * 3);
  geometry.updateRenderingBuffers(null, true);
  geometry.computeBoundingBox();
  geometry.computeBoundingSphere();
  renewNormals(object);
}

/** Tells how the objects are now, for `restoreObjects`; where only they move, their vertices can be left out. */
export const describeObjects = (objects: readonly SceneObject[], withVertices: boolean): unknown[] =>
  objects.flatMap((object) => {
    object.updateMatrix();
    const placement = object.matrix.toArray();
    return [object.uuid, placement, [...placement], withVertices ? copyPositions(object) : undefined];
  });

/** Puts objects back to how the list describes them, to the last bit. */
export function restoreObjects(objectsData: readonly unknown[]): void {
  for (const { object, placement, positions } of readStates(objectsData)) {
    if (positions) writePositions(object, positions, placement);
    placement.decompose(object.position, object.quaternion, object.scale);
    object.updateMatrix();
    object.updateMatrixWorld(true);
    object.updateDimensions();
    object.restoreTemporarilyHidenDimensions();
  }
}

/** Judged in the scene: baking and centring change vertices and matrix, and leave the object as it is. */
function hasLeft({ object, placement, positions }: ObjectState): boolean {
  const { geometry, matrix: current } = object;
  if (!positions)
    return current.elements.some((value, at) => Math.abs(value - placement.elements[at]) > GEOM_TOLERANCE);
  const now = geometry.isMesh() ? geometry.getVertices() : copyPositions(object);
  for (let at = 0; at < positions.length; at += 3) {
    before.fromArray(positions, at).applyMatrix4(placement);
    if (after.fromArray(now, at).applyMatrix4(current).distanceTo(before) > GEOM_TOLERANCE) return true;
  }
  return false;
}

/** Whether anything stands elsewhere than the list describes. */
export function haveLeft(objectsData: readonly unknown[]): boolean {
  for (const state of readStates(objectsData)) if (hasLeft(state)) return true;
  return false;
}

/** Frames each transformation, so that it becomes one step of the history. */
export class TransformationHistory {
  /** Open from the state before to the state after. */
  usage: UndoRedoOperation | undefined;
  #objectsData: unknown[] = [];

  rememberBefore(mode = Services.mainService.getTransformations()._mode): void {
    const log = Services.undoRedoLogService;
    if (log.isUndoRedoInProgress()) return;
    const controller = Services.mainService.getTransformations();
    const objects = [...Services.threejsService.getSelectedObjects()];
    // The cube selection moves no object, and its tool writes the strokes.
    if (mode === 'cubeSelection') return;
    const usage = log.beginCurrentToolUsageForUndo(mode);
    this.usage = usage;
    const turnsObjects = mode === 'move' && controller._moveTransformation._snap;
    const movesVertices = mode !== 'move' || turnsObjects || controller.getSelectionMode() === 'region';
    this.#objectsData = describeObjects(objects, movesVertices);
    if (Services.mainService.getAnimationRecordingStatus()) {
      usage.objectsUpdated(objects);
      for (const object of objects) keepStartingState(object);
    } else if (mode === 'move') {
      usage.selectionUpdated(objects, Services.regionSelectionService.getAllSelectionIds());
      // Of sketches the history keeps no vertices alone, so they are kept whole.
      if (movesVertices && objects.some(({ geometry }) => !geometry.isMesh())) usage.objectsUpdated(objects);
      else usage.captureTransformationUpdate(objects, movesVertices);
    } else if (mode !== 'extrusion' && !VERTEX_COPY_MODES.includes(mode)) {
      globalThis.reportAppError(`Undo not implemented for transformations of type: ${mode}`);
    }
  }

  rememberAfter(mode = Services.mainService.getTransformations()._mode): void {
    if (Services.undoRedoLogService.isUndoRedoInProgress()) return;
    const { usage } = this;
    if (!usage) return;
    const isRecording = Services.mainService.getAnimationRecordingStatus();
    if (VERTEX_COPY_MODES.includes(mode) && !isRecording) this.#addRecord(usage, mode);
    usage.operationCompleted();
    this.discard();
  }

  discard(): void {
    this.usage = undefined;
    this.#objectsData = [];
  }

  /** A turn is remembered with the place where it ended. */
  updateAfterMatrices(): void {
    for (const [index, object] of Services.threejsService.getSelectedObjects().entries()) {
      if (this.#objectsData[index * ENTRIES] === object.uuid) {
        this.#objectsData[index * ENTRIES + 2] = object.matrix.toArray();
      }
    }
  }

  /** Whether anything stands elsewhere than in the state before. */
  hasChanged(): boolean {
    return haveLeft(this.#objectsData);
  }

  /** Takes back what was changed since the state before. */
  putBack(): void {
    restoreObjects(this.#objectsData);
    this.discard();
  }

  #addRecord(usage: UndoRedoOperation, mode: string): void {
    const store = Services.repeatTransformationService;
    const settings = store.getLastTransformationSettings(mode);
    usage.objectsTransformationCompleted(
      Array.from(readStates(this.#objectsData), ({ object }) => object),
      [...this.#objectsData],
      [
        mode,
        Services.mainService.getTransformations().getSelectionMode(),
        store.getLastTransformationDelta(mode).clone(),
        settings.manualGizmo,
        settings.manualDirection,
        settings.size.clone(),
        settings.origin.clone(),
        settings.offset.clone(),
        settings.pivot.clone(),
        settings.direction,
        settings.symmetry,
        settings.proportion,
        settings.localTransformation,
        settings.individualTransformation,
        settings.xAxis.clone(),
        settings.yAxis.clone(),
        settings.zAxis.clone(),
      ],
    );
  }
}
