import { findFreeName } from '../core/freeName';
import { Services } from '../core/services';
import { text } from '../core/texts';
import type { NamedItemRecord } from '../storage/contentStorage';

const SCOPE = 'service_backendRenderer_profile';

function tellOutcome(request: Promise<unknown>, success: string, failure: string): void {
  const { notificationsManager } = Services;
  request.then(
    () => notificationsManager.success(success),
    () => notificationsManager.error(failure),
  );
}

/** Named groups of settings in the user's storage. Changes show at once; how they ended is told when it is known. */
export class ProfilesStorage {
  /** A section each, of which several show at once. */
  readonly #listeners = new Set<() => void>();
  #items: NamedItemRecord[] = [];
  /** Until the storage has answered what becomes of a new profile. */
  #adding: Promise<void> | undefined;
  /** Saves that the list does not show yet, but whose names are taken. */
  readonly #waiting = new Set<NamedItemRecord['content']>();

  async init(): Promise<void> {
    this.#items = await Services.cloudStorageService.getToolOrComponentNamedItemsList(SCOPE);
    // Windows that were open side by side may have given the same name, under which only the first could be loaded.
    for (const item of this.#items) {
      const group = String(item.content['group_id']);
      const name = String(item.content['name']);
      if (this.#find(group, name) === item) continue;
      item.content = { ...item.content, name: findFreeName(name, (other) => this.#isTaken(group, other)) };
    }
  }

  /** Answers what ends it. */
  listen(listener: () => void): () => void {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  }

  list(group: string): string[] {
    return this.#items
      .filter(({ content }) => content['group_id'] === group)
      .map(({ content }) => String(content['name']));
  }

  load(group: string, name: string): Record<string, unknown> {
    return structuredClone(this.#find(group, name)?.content ?? {});
  }

  /**
   * Updates and renames the loaded profile; adds one that is not there, also when an earlier save of it failed.
   * Answers its name, which gets a number where another profile has it.
   */
  store(group: string, loadedName: string, wantedName: string, settings: object): string {
    const name = findFreeName(wantedName, (other) => other !== loadedName && this.#isTaken(group, other));
    this.#write(group, loadedName, name, { ...structuredClone(settings), name, group_id: group });
    return name;
  }

  #write(group: string, loadedName: string, name: string, content: NamedItemRecord['content']): void {
    this.#waiting.add(content);
    if (this.#adding) {
      void this.#adding.then(() => this.#write(group, loadedName, name, content));
      return;
    }
    const item = this.#find(group, loadedName);
    if (!item) {
      this.#add(name, content);
      return;
    }
    const update = { scope: SCOPE, id: item.id, key: item.key, name, newName: name, content };
    const request = Services.cloudStorageService.updateToolOrComponentNamedItemContent(update);
    tellOutcome(request, text('render/profiles/updated', { name }), text('render/profiles/notUpdated', { name }));
    item.content = content;
    this.#waiting.delete(content);
    this.#tellListeners();
  }

  remove(group: string, name: string): void {
    if (this.#adding) {
      // A save that waits as well would bring the profile back.
      void this.#adding.then(() => this.remove(group, name));
      return;
    }
    const item = this.#find(group, name);
    if (!item) return;
    const request = Services.cloudStorageService.deleteToolOrComponentNamedItemById({
      contentScopeId: SCOPE,
      id: item.id,
    });
    tellOutcome(request, text('render/profiles/deleted', { name }), text('render/profiles/notDeleted', { name }));
    this.#items = this.#items.filter((other) => other !== item);
    this.#tellListeners();
  }

  #add(name: string, content: Record<string, unknown>): void {
    const request = Services.cloudStorageService
      .addToolOrComponentNamedItem({ scope: SCOPE, name, key: String(Date.now()), content })
      .then((item) => {
        this.#items.push(item);
        this.#tellListeners();
      });
    tellOutcome(request, text('render/profiles/saved', { name }), text('render/profiles/notSaved', { name }));
    const answered = () => {
      this.#adding = undefined;
      this.#waiting.delete(content);
    };
    this.#adding = request.then(answered, answered);
  }

  #tellListeners(): void {
    for (const listener of this.#listeners) listener();
  }

  #isTaken(group: string, name: string): boolean {
    // The list of profiles has an entry for none of them.
    if (name === text('render/profiles/none')) return true;
    const contents = [...this.#waiting, ...this.#items.map(({ content }) => content)];
    return contents.some((content) => content['group_id'] === group && content['name'] === name);
  }

  #find(group: string, name: string): NamedItemRecord | undefined {
    return this.#items.find(({ content }) => content['group_id'] === group && content['name'] === name);
  }
}
