import { Delegate } from '../core/delegate';
import type { BrowsableList } from './browsableList';

/** A list of the left sidebar, and what waits for it until the sidebar is there. */
export class SidebarList {
  #list: BrowsableList | undefined;
  #waiting = new Delegate<[list: BrowsableList]>();

  get list(): BrowsableList | undefined {
    return this.#list;
  }

  whenReady(callback: (list: BrowsableList) => void): void {
    if (this.#list) callback(this.#list);
    else this.#waiting.add(callback);
  }

  open(list: BrowsableList): void {
    this.#list = list;
    const waiting = this.#waiting;
    this.#waiting = new Delegate();
    try {
      waiting.call(undefined, list);
    } catch (error) {
      globalThis.reportAppError(error);
    }
    list.refreshItemsCounter();
  }
}
