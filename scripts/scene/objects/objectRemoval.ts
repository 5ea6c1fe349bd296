import type { SceneObject } from '../../../kernel/geometry/contracts';
import { MaterialUtils } from '../../../kernel/materials/materialUtils';
import { Services } from '../../core/services';
import { noteGivenName } from './givenNames';
import type { ObjectSelecting } from './objectSelecting';
import { idOf, type ObjectReference, type ObjectStates } from './objectStates';

let latestReleased: SceneObject['material'] | undefined;

/** A shader that no material uses is compiled anew for the next one, which holds the page: the latest wait for others. */
function releaseMaterials({ material }: SceneObject): void {
  if (latestReleased && latestReleased !== material) MaterialUtils.disposeMaterial(latestReleased);
  latestReleased = material;
}

/** Its state entry and versions stay, so that an undo can bring the object back as it was. */
function remove(object: SceneObject): void {
  const { regionSelectionService: regions } = Services;
  if (regions.getSelectionContainer() === object) regions.deselectRegions();
  object.removeAllDimensions();
  object.removeFromParent();
  object.img = null;
  object.geometry.dispose();
  releaseMaterials(object);
}

/** Renames objects and takes them out of the scene. */
export class ObjectRemoval {
  /** While set, only these count as objects to delete. */
  pendingIds: string[] | undefined;
  readonly #states: ObjectStates;
  readonly #selecting: ObjectSelecting;

  constructor(states: ObjectStates, selecting: ObjectSelecting) {
    this.#states = states;
    this.#selecting = selecting;
  }

  rename(reference: ObjectReference, name: string, skipUndo?: boolean): void {
    const object = this.#states.find(reference);
    if (!object || !name || name === object.name) return;
    const action = skipUndo
      ? undefined
      : Services.undoRedoLogService.beginActionForUndo('changeObjectName').objectRenaming(object);
    object.name = name;
    noteGivenName(object, name);
    if (object.geometry.isMesh()) object.geometry._groupObject._name = name;
    action?.operationCompleted();
  }

  delete(reference: ObjectReference, callback?: (object?: SceneObject) => void): false | undefined {
    const object = this.#states.find(reference);
    if (!object) {
      callback?.();
      return false;
    }
    this.#selecting.deselect(object);
    remove(object);
    callback?.(object);
    return undefined;
  }

  deleteList(references: readonly ObjectReference[], byUuid = false): void {
    const objects = references.flatMap((reference) =>
      byUuid || typeof reference === 'string' ? (this.#states.find(reference) ?? []) : reference,
    );
    this.#selecting.deselectAll(objects);
    for (const object of objects.reverse()) remove(object);
    this.pendingIds = undefined;
  }

  /** Narrowed to the pending ones, when there are any. */
  narrow(objects: readonly SceneObject[]): SceneObject[] {
    const pendingIds = this.pendingIds && new Set(this.pendingIds);
    return objects.filter((object) => !pendingIds || pendingIds.has(idOf(object)));
  }
}
