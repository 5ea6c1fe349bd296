import { randomUUID } from 'node:crypto';
import type { Readable } from 'node:stream';
import { ContentError } from './contentError';
import { type ContentStore, type Moves, splitTag } from './contentStore';
import { decodeKeyPart, storeKey } from './fileStore';
import type { SmallFile } from './filesTogether';
import type { ItemMetadata, ItemType, StoredItem } from './metadata';

const KEPT_UNTOUCHED = 30 * 24 * 3600 * 1000;

/** In bytes, for the names that a commit brings into their folders. */
const ROOM_PER_NAME = 300;
const ROOM_FOR_FOLDERS = 65_536;

export interface CommitAnswer {
  transactionId: string;
  created: string;
  updated: string;
}

interface Transaction {
  id: string;
  verb: 'create' | 'update';
  type: ItemType;
  targetId: string;
  /** When something was last done with it, in milliseconds. */
  touched: number;
  metadata?: ItemMetadata;
  /** A commit that has begun: whatever happens, it is finished. */
  begun?: Moves;
  answer?: CommitAnswer;
  /** The `updated` of the metadata that was applied: the same metadata sent again gets the same answer. */
  appliedOn?: string;
}

const ONCE_MORE = 'The item has changed meanwhile. Load it and apply the changes again.';

/** Later than the item's last change, whatever the clock says: clients tell changes apart by this time. */
export const nextUpdate = (previous: string) => new Date(Math.max(Date.now(), Date.parse(previous) + 1)).toISOString();

const isNumber = (text: string) => /^\d+$/.test(text);
const nextVersion = (previous = '0') =>
  String(Math.max(Date.now() * 1000, isNumber(previous) ? Number(previous) + 1 : 0));

/** Changes of items: files are laid aside until a commit puts them in place together. */
export class Transactions {
  readonly #store: ContentStore;
  /** Commits that failed half way; nothing is read before they are finished. */
  readonly #unfinished = new Set<string>();
  /** Each of a thousand uploads asks for its transaction, which holds the whole project. */
  #latest: Transaction | undefined;

  constructor(store: ContentStore) {
    this.#store = store;
    this.#resume();
    store.completeLists();
  }

  settle(): void {
    this.#store.settle();
    for (const id of this.#unfinished) this.#finish(this.#get(id));
  }

  start(verb: Transaction['verb'], type: ItemType, itemId: string, metadata: ItemMetadata) {
    if (verb === 'update') this.#store.getItem(type, itemId);
    const id = randomUUID();
    // A creation bears the id of its item: that finds the item before it is committed.
    const targetId = verb === 'create' ? id : itemId;
    this.#write({ id, verb, type, targetId, touched: Date.now(), ...(verb === 'create' && { metadata }) });
    return { transactionId: id, targetId };
  }

  findUncommitted(type: ItemType, itemId: string): StoredItem | undefined {
    const transaction = this.#find(itemId);
    if (transaction?.verb !== 'create' || transaction.type !== type || !transaction.metadata) return undefined;
    const started = new Date(transaction.touched).toISOString();
    return this.#completeItem(transaction, transaction.metadata, undefined, started);
  }

  async upload(id: string, relation: string, tag: string, contentType: string, body: Readable): Promise<number> {
    if (!this.#get(id).answer) {
      return this.#store.aside.receiveImage(storeKey('upload', id, relation, tag), contentType, body);
    }
    // Committed already: the file comes again because its first answer was lost.
    let size = 0;
    for await (const chunk of body) size += chunk.length;
    return size;
  }

  async uploadFiles(id: string, files: readonly SmallFile[]): Promise<void> {
    // Committed already: they come again because the first answer was lost.
    if (this.#get(id).answer) return;
    const images = files.map(({ relation, tag, type, bytes }) => ({
      key: storeKey('upload', id, relation, tag),
      type,
      bytes,
    }));
    await this.#store.aside.receiveImages(images);
  }

  updateMetadata(id: string, metadata: ItemMetadata): CommitAnswer {
    const transaction = this.#get(id);
    const { answer, type, targetId } = transaction;
    if (answer && transaction.appliedOn === metadata.updated) return answer;
    if (transaction.verb === 'create') {
      this.#write({ ...transaction, metadata, touched: Date.now() });
      return { transactionId: id, ...this.#datesOf(this.findUncommitted(type, targetId)) };
    }
    const item = this.#store.getItem(type, targetId);
    if (metadata.updated !== item.updated) throw new ContentError(409, ONCE_MORE);
    const changed = { ...transaction, metadata, touched: Date.now(), answer: undefined };
    if (this.#findUploads(id).length === 0) return this.#commit(changed);
    this.#write(changed);
    return { transactionId: id, ...this.#datesOf(item) };
  }

  commit(id: string): CommitAnswer {
    const transaction = this.#get(id);
    return transaction.answer ?? this.#commit(transaction);
  }

  /** Takes an item off the lists. */
  recycle(type: ItemType, itemId: string): StoredItem {
    const item = this.#store.getItem(type, itemId);
    this.#store.recycleItem(type, item);
    if (this.#store.isShortOfRoom) this.#dropLost();
    return item;
  }

  /**
   * What was sent of a change stays aside when the rest finds no room. It goes with its item. So does that of new items,
   * which nobody could delete: whoever still makes one learns that it is unknown, and sends it all.
   */
  #dropLost(): void {
    const { aside } = this.#store;
    const uploads = aside.listFinished().filter((name) => name.startsWith('upload.'));
    for (const id of new Set(uploads.map((name) => name.split('.')[1] ?? ''))) {
      const change = this.#find(id);
      if (change?.begun || (change?.verb === 'update' && this.#store.findItem(change.type, change.targetId))) continue;
      const sent = uploads.filter((name) => name.startsWith(`upload.${id}.`));
      for (const name of [storeKey('transaction', id), ...sent]) aside.disk.remove(aside.filePath(name));
    }
  }

  #datesOf(item?: StoredItem) {
    return { created: item?.created ?? '', updated: item?.updated ?? '' };
  }

  #commit(transaction: Transaction): CommitAnswer {
    const { id, type, verb, targetId, metadata } = transaction;
    const previous = verb === 'update' ? this.#store.getItem(type, targetId) : undefined;
    if (previous && metadata && metadata.updated !== previous.updated) throw new ContentError(409, ONCE_MORE);
    const item = this.#completeItem(
      transaction,
      metadata ?? previous ?? { objects: {} },
      previous,
      new Date().toISOString(),
    );
    // A new picture alone changes nothing that another window builds on.
    if (previous && !metadata) item.updated = previous.updated;
    const begun = this.#placeUploads(id, type, item);
    begun.moves.push(...this.#store.prepareItem(id, type, item));
    const answer = { transactionId: id, created: item.created, updated: item.updated };
    const appliedOn = metadata?.updated;
    const decided = { ...transaction, touched: Date.now(), metadata: undefined, appliedOn, answer, begun };
    this.#decide(decided, begun);
    this.#finish(decided);
    return answer;
  }

  /** Names take room in their folders, too. Without it a decided commit would end half way, and nothing be read then. */
  #decide(decided: Transaction, { moves }: Moves): void {
    const { aside } = this.#store;
    const room = aside.filePath(storeKey('prepared', decided.id, 'room'));
    try {
      aside.disk.write(room, Buffer.alloc(ROOM_FOR_FOLDERS + moves.length * ROOM_PER_NAME));
      this.#write(decided);
    } finally {
      aside.disk.remove(room);
    }
  }

  #completeItem(
    { targetId }: Transaction,
    metadata: ItemMetadata,
    previous: StoredItem | undefined,
    now: string,
  ): StoredItem {
    const updated = previous ? nextUpdate(previous.updated) : now;
    return {
      ...metadata,
      id: targetId,
      name: metadata.name ?? previous?.name ?? 'Untitled-1',
      key: metadata.key ?? previous?.key ?? String(Date.parse(now)),
      created: previous?.created ?? now,
      updated,
      folderKey: previous ? previous.folderKey : metadata.folderKey,
      newestGeometry: { ...previous?.newestGeometry },
      recycled: undefined,
    };
  }

  /** Where each upload belongs. Geometry gets a version of its own, so that a reader's file is never replaced. */
  #placeUploads(id: string, type: ItemType, item: StoredItem): Moves {
    const placed: Moves = { moves: [], obsolete: [] };
    for (const name of this.#findUploads(id)) {
      const [relation = '', tag = ''] = name.split('.').slice(2).map(decodeKeyPart);
      let to = storeKey('related', item.id, relation, tag);
      if (relation === 'objectGeometry') {
        to = type === 'project' ? this.#placeGeometry(item, tag, placed) : storeKey('packageGeometry', item.id, tag);
      }
      placed.moves.push([`transactions/${name}.type`, `${to}.type`], [`transactions/${name}`, to]);
    }
    return placed;
  }

  #placeGeometry(item: StoredItem, tag: string, { obsolete }: Moves): string {
    const [objectId, givenVersion] = splitTag(tag, item.objects);
    item.newestGeometry ??= {};
    const previous = item.newestGeometry[objectId];
    const version = givenVersion ?? nextVersion(previous);
    item.newestGeometry[objectId] = version;
    const object = item.objects[objectId];
    const isReferred = !object?.overrideGeometryVersions && String(object?.geometryTimestamp) === previous;
    if (previous !== undefined && previous !== version && !isReferred) {
      const key = storeKey('geometry', item.id, objectId, previous);
      obsolete.push(key, `${key}.type`);
    }
    return storeKey('geometry', item.id, objectId, version);
  }

  #finish(transaction: Transaction): void {
    const { id, begun } = transaction;
    this.#unfinished.add(id);
    if (begun) this.#store.perform(begun);
    this.#unfinished.delete(id);
    try {
      this.#write({ ...transaction, begun: undefined });
    } catch {
      // The item is stored; doing the moves again after the next start changes nothing.
    }
  }

  #findUploads(id: string): string[] {
    const prefix = `${storeKey('upload', id)}.`;
    return this.#store.aside.listFinished().filter((name) => name.startsWith(prefix) && !name.endsWith('.type'));
  }

  #write(transaction: Transaction): void {
    this.#latest = undefined;
    this.#store.aside.writeFlushed(storeKey('transaction', transaction.id), JSON.stringify(transaction));
    this.#latest = transaction;
  }

  #find(id: string): Transaction | undefined {
    const { aside } = this.#store;
    const key = storeKey('transaction', id);
    if (!aside.has(key)) return undefined;
    if (this.#latest?.id !== id) this.#latest = aside.readJSON(key) as Transaction;
    return this.#latest;
  }

  #get(id: string): Transaction {
    const transaction = this.#find(id);
    if (!transaction) throw new ContentError(404, 'This transaction is unknown. Start a new one.');
    return transaction;
  }

  /** After a start: finishes what was begun and clears away what nobody comes back for. */
  #resume(): void {
    const { aside, files, lists } = this.#store;
    for (const store of [aside, files, lists]) store.removeUnfinished();
    const names = aside.listFinished();
    const live = new Set<string>();
    for (const name of names) {
      const [kind, id = ''] = name.split('.');
      if (kind === 'journal') this.#store.finishJournal(name);
      if (kind !== 'transaction') continue;
      const transaction = this.#get(id);
      if (transaction.begun) this.#finish(transaction);
      if (transaction.touched > Date.now() - KEPT_UNTOUCHED) live.add(id);
    }
    for (const name of names) {
      const [kind, id = ''] = name.split('.');
      if (kind === 'prepared' || !live.has(id)) aside.disk.remove(aside.filePath(name));
    }
  }
}
