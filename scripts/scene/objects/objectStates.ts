import type { Object3D } from 'three';
import type { SceneObject } from '../../../kernel/geometry/contracts';
import { Mesh } from '../../../kernel/geometry/mesh';
import { Profile } from '../../../kernel/geometry/profile';

/** An object, or its uuid. */
export type ObjectReference = SceneObject | string;

/** What the scene remembers of an object by its uuid, longer than the object lives. */
interface ObjectStateEntry {
  locked: boolean;
  visible: boolean;
}

const HELPER_IDS = ['FaceGroupSelector', 'SelectionHolder'];

export function isSceneObject(node: Object3D): node is SceneObject & Object3D {
  return (node instanceof Mesh || node instanceof Profile) && node.type !== 'Dimension' && Boolean(node.uuid);
}

export const isHelper = ({ uuid }: SceneObject) => HELPER_IDS.includes(uuid);

export const idOf = (reference: ObjectReference | { uuid: string }) =>
  typeof reference === 'string' ? reference : reference.uuid;

export const materialsOf = ({ material }: SceneObject) => (Array.isArray(material) ? material : [material]);

/** Finds the user's objects and keeps their state entries. */
export class ObjectStates {
  readonly root: Object3D;
  readonly #entries = new Map<string, ObjectStateEntry>();
  /** Walking the scene for each of a thousand objects would take a thousand walks. */
  readonly #lastFound = new Map<string, WeakRef<SceneObject>>();
  #nameless = 0;

  constructor(root: Object3D) {
    this.root = root;
    root.addEventListener('childadded', ({ child }) => {
      if (isSceneObject(child)) this.#lastFound.set(child.uuid, new WeakRef(child));
    });
  }

  find(reference: ObjectReference | { uuid: string }, root = this.root): SceneObject | undefined {
    const id = idOf(reference);
    const known = this.#lastFound.get(id)?.deref();
    if (known?.uuid === id && known.parent === root) return known;
    const found = root.getObjectByProperty('uuid', id);
    if (!found || !isSceneObject(found)) return undefined;
    this.#lastFound.set(id, new WeakRef(found));
    return found;
  }

  /** Below the node and with it, in the order of the tree; objects without a name get one. */
  list(filter?: (object: SceneObject) => boolean, root = this.root): SceneObject[] {
    const objects: SceneObject[] = [];
    root.traverse((node) => {
      if (!isSceneObject(node) || (filter && !filter(node))) return;
      if (!node.name) {
        this.#nameless++;
        node.name = `Mesh${this.#nameless}`;
      }
      objects.push(node);
    });
    return objects;
  }

  get(reference: ObjectReference): ObjectStateEntry | undefined {
    return this.#entries.get(idOf(reference));
  }

  isLocked(reference: ObjectReference): boolean {
    return this.get(reference)?.locked ?? false;
  }

  /** An entry that is there stays as it was. */
  ensure({ uuid }: SceneObject, initial: ObjectStateEntry): { entry: ObjectStateEntry; isNew: boolean } {
    const known = this.#entries.get(uuid);
    if (known) return { entry: known, isNew: false };
    this.#entries.set(uuid, initial);
    return { entry: initial, isNew: true };
  }
}
