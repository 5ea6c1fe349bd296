import { Services } from '../core/services';
import { PicturePacing } from './picturePacing';

/** A picture that stays out of the script heap; its address works until it is released. */
interface Snapshots {
  small: string | undefined;
  large: string | undefined;
}

/** So many light steps count like one other. */
const LIGHT_STEPS = 10;

/** Only the newest step still looks like the scene: one pacing for all stacks. */
const pictures = new PicturePacing();

/** Steps in the order they were made, each with the pictures of the scene that are taken after it. */
export class UndoRedoStack<Item extends { discarded: boolean }> {
  readonly #items: Item[] = [];
  readonly #snapshots = new Map<Item, Snapshots>();
  readonly #onDiscard: (item: Item) => void;
  readonly #isLight: (item: Item) => boolean;
  readonly #onPicture: () => void;

  constructor(
    onDiscard: (item: Item) => void = () => {},
    isLight: (item: Item) => boolean = () => false,
    onPicture = () => {},
  ) {
    this.#onDiscard = onDiscard;
    this.#isLight = isLight;
    this.#onPicture = onPicture;
  }

  get count(): number {
    return this.#items.length;
  }

  /** What is held against the limit: light steps push no work out of the history, unless there are far too many. */
  get load(): number {
    const heavy = this.#items.filter((item) => !this.#isLight(item));
    return Math.max(heavy.length, this.count / LIGHT_STEPS);
  }

  isEmpty = (): boolean => this.#items.length === 0;
  has = (item: Item): boolean => this.#snapshots.has(item);
  peek = (): Item | undefined => this.#items.at(-1);

  push(item: Item): void {
    this.#items.push(item);
    this.#snapshots.set(item, { small: undefined, large: undefined });
    pictures.request(() => this.#takeSnapshot(item));
  }

  /** The item stands for the newest one of the other stack, and gets its pictures. */
  pushInPlaceOf(other: UndoRedoStack<Item>, item: Item): void {
    const replaced = other.peek();
    const kept = replaced && other.#snapshots.get(replaced);
    this.#items.push(item);
    this.#snapshots.set(item, kept ?? { small: undefined, large: undefined });
    if (replaced) other.#snapshots.delete(replaced);
  }

  /** For when the scene has come to look as after the newest step again. */
  completePictures(): void {
    const newest = this.peek();
    if (newest && !this.#snapshots.get(newest)?.small) pictures.request(() => this.#takeSnapshot(newest));
  }

  pop(): Item | undefined {
    const item = this.#items.pop();
    if (item) this.#release(item);
    return item;
  }

  clear(): void {
    for (const item of this.#items.splice(0)) this.#discard(item);
  }

  /** Lets go of the pictures; the items are no longer this stack's. */
  releaseAll(): void {
    for (const item of this.#items.splice(0)) this.#release(item);
  }

  dropOldest(): void {
    const item = this.#items.shift();
    if (item) this.#discard(item);
  }

  cropToNewLimit(limit: number): void {
    while (this.load > limit) this.dropOldest();
  }

  getMoleculesList = (): Item[] => [...this.#items];
  getSnapshotList = (): (string | undefined)[] => this.#items.map((item) => this.#snapshots.get(item)?.small);
  getSnapshotListHQ = (): (string | undefined)[] => this.#items.map((item) => this.#snapshots.get(item)?.large);

  #discard(item: Item): void {
    item.discarded = true;
    this.#release(item);
    this.#onDiscard(item);
  }

  #release(item: Item): void {
    const large = this.#snapshots.get(item)?.large;
    this.#snapshots.delete(item);
    if (large?.startsWith('blob:')) URL.revokeObjectURL(large);
  }

  async #takeSnapshot(item: Item): Promise<void> {
    const kept = this.#snapshots.get(item);
    if (!kept) return;
    const snapshot = await Services.sceneService.takeSceneSnapshot();
    kept.small = snapshot.image;
    const large = snapshot.imageHQ && (await addressOf(snapshot.imageHQ));
    if (this.#snapshots.get(item) === kept) kept.large = large;
    else if (large) URL.revokeObjectURL(large);
    this.#onPicture();
  }
}

/** Moves a picture of megabytes from a text into a blob of the browser. */
async function addressOf(dataUrl: string): Promise<string> {
  const answer = await fetch(dataUrl);
  return URL.createObjectURL(await answer.blob());
}
