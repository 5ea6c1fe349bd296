import { RecordStore } from '../recordStore';
import { createKey, SharedFiles } from './sharedFiles';

export type Collection = 'sharedObjects' | 'sharedTutorials';

/** Texts and numbers as the sender gave them, checked at the border. */
export interface SharedDescription {
  name: string;
  description: string;
  tags: string[];
  /** A data URL of a picture, or nothing. */
  imageUrl: string;
  /** Of an object: where it stands. */
  matrix?: number[];
  /** Of a tutorial. */
  version?: unknown;
  difficulty?: string;
  stepAmount?: number;
  usedTools?: string[];
}

export interface SharedItem extends SharedDescription {
  collection: Collection;
  key: string;
  ownerId: string;
  created: number;
  /** Only then others can read it. */
  isFinished: boolean;
  /** The object's package, or the tutorial's text. */
  fileName: string;
  files: string[];
}

const TIME_TO_FINISH = 24 * 3600 * 1000;
const KEY = /^[\da-f]{32}$/;

/** What users give each other by a link. */
export class SharedItems {
  readonly files: SharedFiles;
  readonly #records: RecordStore<SharedItem>;
  /** One change at a time: two uploads to an item must not lose each other's file. */
  #latestChange: Promise<unknown> = Promise.resolve();

  constructor(dataFolder: string, largestFile?: number) {
    this.files = new SharedFiles(dataFolder, largestFile);
    this.#records = new RecordStore(dataFolder, 'shared-items');
  }

  async create(collection: Collection, ownerId: string, description: SharedDescription): Promise<SharedItem> {
    await this.#dropUnfinished();
    const state = { created: Date.now(), isFinished: false, fileName: '', files: [] };
    const item: SharedItem = { ...description, ...state, collection, key: createKey(), ownerId };
    await this.#records.write(item.key, item);
    return item;
  }

  /** By the id that the page knows: the collection, a dot and the key. */
  async find(collection: Collection, id: string): Promise<SharedItem | undefined> {
    const key = id.startsWith(`${collection}.`) ? id.slice(collection.length + 1) : '';
    return this.findByKey(collection, key);
  }

  async findByKey(collection: Collection, key: string): Promise<SharedItem | undefined> {
    const item = KEY.test(key) ? await this.#records.read(key) : undefined;
    return item?.collection === collection ? item : undefined;
  }

  async listOf(collection: Collection, ownerId: string): Promise<SharedItem[]> {
    const items = await Promise.all((await this.#records.ids()).map((key) => this.#records.read(key)));
    return items
      .filter((item): item is SharedItem => item?.collection === collection && item.ownerId === ownerId)
      .sort((one, other) => other.created - one.created);
  }

  change({ key }: SharedItem, change: (item: SharedItem) => Partial<SharedItem>): Promise<void> {
    const run = async () => {
      const item = await this.#records.read(key);
      if (item) await this.#records.write(key, { ...item, ...change(item) });
    };
    const done = this.#latestChange.then(run, run);
    this.#latestChange = done.catch(() => {});
    return done;
  }

  async remove({ key }: SharedItem): Promise<void> {
    const item = await this.#records.read(key);
    await this.#records.delete(key);
    await this.files.remove(item?.files ?? []);
  }

  async #dropUnfinished(): Promise<void> {
    for (const key of await this.#records.ids()) {
      const item = await this.#records.read(key);
      if (item && !item.isFinished && Date.now() - item.created > TIME_TO_FINISH) await this.remove(item);
    }
  }
}

export const idOf = ({ collection, key }: SharedItem): string => `${collection}.${key}`;
