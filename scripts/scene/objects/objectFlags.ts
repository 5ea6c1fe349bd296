/*
 * Sets the locked and visible flags of an object and of what lies below it, for single objects or
 * for the current selection. setLocked and setVisible share one private walk, which takes an
 * object or its uuid. Locking the selection also deselects it, so the undo step has to be captured
 * beforehand. Refreshes of the scene graph wait on a timer, and hideOthers touches the objects
 * alone, not their state entries.
 */
import type { SceneObject } from '../../../kernel/geometry/contracts';
import { isMesh } from '../../../kernel/geometry/isMesh';
import type { EventManagerService } from '../../core/eventManagerService';
import { Services } from '../../core/services';
import type { ObjectSelecting } from './objectSelecting';
import { idOf, type ObjectReference, type ObjectStates } from './objectStates';

const REFRESH_DELAY = 300;

/** Locks and hides objects. Each flag lives in three places: the object, its parts and its state entry. */
export class ObjectFlags {
  readonly #states: ObjectStates;
  readonly #selecting: ObjectSelecting;
  readonly #events: EventManagerService;

  constructor(states: ObjectStates, selecting: ObjectSelecting, events: EventManagerService) {
    this.#states = states;
    this.#selecting = selecting;
    this.#events = events;
  }

  setLocked(reference: ObjectReference, locked: boolean, skipParts?: boolean): void {
    // Gathered before the flags change, since afterwards those just freed would look like those
    // that were free all along. Only the freed ones need their view caught up.
    const freed = locked ? [] : this.#listBelow(reference).filter((object) => object.locked);
    this.#setBelow(reference, 'locked', '_locked', locked, skipParts);
    // The view may have changed without them.
    for (const object of freed) {
      if (isMesh(object)) object.followView();
      else object.restoreRenderingMode();
    }
  }

  setVisible(reference: ObjectReference, visible: boolean, skipParts?: boolean): void {
    this.#setBelow(reference, 'visible', '_visible', visible, skipParts);
  }

  /** What is locked, or freed, cannot stay selected. */
  setSelectionLocked(locked: boolean): void {
    const objects = [...this.#selecting.objects];
    for (const object of objects) this.setLocked(object, locked);
    this.#selecting.deselectAll(objects);
  }

  /** False while the tool in use needs its objects as they are. */
  lockSelection(locked: boolean): boolean {
    const isBlocked = Services.toolsAPI.complexTransform.chosen();
    if (isBlocked) Services.notificationsManager.warning('You cannot lock objects in the current context');
    else {
      Services.regionSelectionService.deselectRegions();
      this.setSelectionLocked(locked);
    }
    this.#refreshLater();
    return !isBlocked;
  }

  lockSelectionWithUndo(): void {
    const objects = [...this.#selecting.objects];
    // Selection and objects are captured first, because lockSelection deselects them. If the tool
    // in use blocks the lock, the action is not completed.
    const action = Services.undoRedoLogService.beginActionForUndo('Lock');
    action.captureCurrentSelection();
    action.captureObjectsLock(objects, true);
    if (this.lockSelection(true)) action.operationCompleted();
  }

  unlockAll(): void {
    for (const object of this.#states.list()) {
      const entry = this.#states.get(object);
      if (entry) entry.locked = false;
    }
    this.#refreshLater();
  }

  getVisibilityStatus(): { show: boolean; hide: boolean } {
    // Both can be true: a selection with one shown and one hidden node answers show and hide. An
    // empty selection leaves both false.
    const status = { show: false, hide: false };
    for (const object of this.#selecting.objects) {
      object.traverse((node) => {
        if (node.type === 'Dimension') return;
        if (node.visible) status.hide = true;
        else status.show = true;
      });
    }
    return status;
  }

  /** Answers what shows the others again. */
  hideOthers(kept: SceneObject | readonly SceneObject[]): () => void {
    const keptIds = new Set(('uuid' in kept ? [kept] : kept).map(idOf));
    // Only what is visible now is listed, so objects hidden earlier stay hidden when the answer is
    // called. The state entries still say visible, which is how a scene saved meanwhile stores
    // these objects as shown.
    const hidden = this.#selecting.listReal(({ uuid, visible }) => visible && !keptIds.has(uuid));
    for (const object of hidden) object.visible = false;
    return () => {
      for (const object of hidden) object.visible = true;
    };
  }

  #setBelow(
    reference: ObjectReference,
    flag: 'locked' | 'visible',
    partFlag: '_locked' | '_visible',
    value: boolean,
    skipParts?: boolean,
  ): void {
    for (const object of this.#listBelow(reference)) {
      object[flag] = value;
      if (!skipParts) {
        object.traverseParts((part) => {
          part[partFlag] = value;
        });
        // Drawn once all parts have their flag, not once per part.
        if (isMesh(object)) object.drawParts();
      }
      const entry = this.#states.get(object);
      if (entry) entry[flag] = value;
    }
  }

  #listBelow(reference: ObjectReference): SceneObject[] {
    // An unknown uuid gives an empty list, so the setters then change nothing.
    const root = typeof reference === 'string' ? this.#states.find(reference) : reference;
    return root ? this.#states.list(undefined, root) : [];
  }

  #refreshLater(): void {
    setTimeout(() => this.#events.refreshSceneGraph(), REFRESH_DELAY);
  }
}
