import type { ContentMetadata } from '../storedContent';
import type { MetadataChange, MetadataClash } from './metadataChanges';

/** What this window shows of a project, which other windows may have changed in the storage. */
export class ShownProject {
  #shown: ContentMetadata | undefined;
  readonly #told: Record<string, unknown> = {};

  constructor(opened: ContentMetadata | undefined) {
    this.#shown = opened && { ...opened, objects: { ...opened.objects } };
  }

  /** Adds to a change what the window showed before. */
  describe(change: MetadataChange): MetadataChange {
    const shown = this.#shown;
    if (!shown) return change;
    if (change.type === 'setProperty') {
      const known = { before: shown[change.name], told: this.#told[change.name] };
      shown[change.name] = change.value;
      return { ...change, known };
    }
    if (!('objectId' in change)) return change;
    const before = shown.objects[change.objectId] ?? null;
    if (change.type === 'removeObject') delete shown.objects[change.objectId];
    else shown.objects[change.objectId] = change.value;
    return { ...change, before };
  }

  /** The user has heard of these: what is changed from now on is changed in full knowledge. */
  learn(clashes: readonly MetadataClash[], stored: ContentMetadata): void {
    for (const { change } of clashes) {
      if (change.type === 'setProperty') this.#told[change.name] = stored[change.name];
      // Undoing the refused deletion is no change of the object.
      if (change.type === 'removeObject' && change.before && this.#shown) {
        this.#shown.objects[change.objectId] ??= change.before;
      }
    }
  }
}
