import type { SceneObject } from '../../../kernel/geometry/contracts';
import { MaterialUtils } from '../../../kernel/materials/materialUtils';
import type { EventManagerService } from '../../core/eventManagerService';
import { Services } from '../../core/services';
import type { MainService } from '../mainService';
import { idOf, isHelper, type ObjectReference, type ObjectStates } from './objectStates';

/** Keeps the selection: the holder's list, the objects' flags and how they are lit. */
export class ObjectSelecting {
  readonly #states: ObjectStates;
  readonly #main: MainService;
  readonly #events: EventManagerService;

  constructor(states: ObjectStates, main: MainService, events: EventManagerService) {
    this.#states = states;
    this.#main = main;
    this.#events = events;
  }

  get objects(): SceneObject[] {
    return this.#main.selectedObject.getObjects();
  }

  listReal(filter?: (object: SceneObject) => boolean): SceneObject[] {
    return this.#states.list((object) => !isHelper(object) && (!filter || filter(object)));
  }

  select(reference: ObjectReference): false | undefined {
    if (this.#states.isLocked(reference)) {
      const { notificationsManager, localizationService } = Services;
      notificationsManager.warning(localizationService.tryResolveString('scene/selectLockedObject'));
      return false;
    }
    const object = this.#states.find(reference);
    if (object) this.#take(object, new Set(this.objects.map(idOf)));
    this.#main.selectedObject.update();
    return undefined;
  }

  /** Locked ones are left out. */
  selectAll(references: readonly ObjectReference[]): void {
    const taken = new Set(this.objects.map(idOf));
    const known =
      references.length > 1 ? new Map(this.#states.list().map((object) => [object.uuid, object])) : undefined;
    for (const reference of references) {
      if (this.#states.isLocked(reference)) continue;
      const object = known ? known.get(idOf(reference)) : this.#states.find(reference);
      if (!object) throw new Error(`object not found by id: ${idOf(reference)}`);
      this.#take(object, taken);
    }
    if (references.length > 0) this.#main.selectedObject.update();
  }

  deselect(reference: ObjectReference): void {
    const object = this.objects.find(({ uuid }) => uuid === idOf(reference));
    if (!object) return;
    this.#release([object]);
    this.#main.selectedObject.update();
  }

  deselectAll(references: readonly ObjectReference[], skipRefresh?: boolean): void {
    const ids = new Set(references.map(idOf));
    this.#release(this.objects.filter(({ uuid }) => ids.has(uuid)));
    if (references.length > 0 && !skipRefresh) this.#main.selectedObject.update();
  }

  leaveOnlyLast(): SceneObject | null {
    const last = this.objects.at(-1);
    if (!last) return null;
    if (this.objects.length > 1) this.deselectAll(this.objects.slice(0, -1));
    return last;
  }

  /** Runs the work, which must not wait for anything, with every object selected. */
  temporarySelectAll(work: () => void): void {
    const before = new Set(this.objects.map(idOf));
    this.#events.setNoSelectedObjectsLengthChangedEvent = true;
    try {
      this.selectAll(this.listReal());
      work();
    } finally {
      this.deselectAll(this.objects.filter(({ uuid }) => !before.has(uuid)));
      this.#events.setNoSelectedObjectsLengthChangedEvent = false;
    }
  }

  #take(object: SceneObject, taken: Set<string>): void {
    if (taken.has(object.uuid) || !object.visible) return;
    taken.add(object.uuid);
    this.#main.selectedObject.addToObjects(object);
    MaterialUtils.updateSelection(object.material, true, false);
    object.selected = true;
  }

  #release(objects: readonly SceneObject[]): void {
    const released = new Set(objects);
    const selection = this.objects;
    // In place: others hold on to the live list.
    selection.splice(0, selection.length, ...selection.filter((object) => !released.has(object)));
    for (const object of objects) {
      MaterialUtils.updateSelection(object.material, false, false);
      object.selected = false;
      object.traverseParts((part) => {
        part._selected = false;
      });
    }
  }
}
