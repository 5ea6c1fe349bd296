/*
 * Moves undo data out of memory into the browser database and reads it back by key. Saves are
 * queued, wait for a pause of the user and are written in batches; the promise of a save settles
 * together with its batch. Data is converted only when its batch is written, so it must stay
 * unchanged until then. Keys begin with the id of the window, and what closed windows left behind
 * is deleted when the cache is created.
 */
import { nextTurn } from '../../kernel/base/slices';
import type { IndexedDbOperations, StoreName } from '../core/database/IndexedDbStorage';
import type { AtomValues } from './capturedValues';
import { fromStoredForm, fromStoredValues, toStoredForm } from './storedUndoData';

/** Where the data of a stroke lies once it has left the memory. */
export interface StrokeReference {
  strokeKey: string;
  strokeSessionId: string;
}

/** Keeps undo data that may be large outside the memory. What it is given is its own: nobody may change it any more. */
export interface UndoDataCache {
  saveUndoRedoStrokeData(
    sceneToken: unknown,
    sessionStart: number,
    strokeTime: number,
    isApplyData: boolean,
    data: unknown,
  ): Promise<StrokeReference>;
  loadUndoRedoStrokeData(
    sceneToken: unknown,
    sessionStart: number,
    strokeTime: number,
    isApplyData: boolean,
  ): Promise<unknown>;
  saveUndoRedoValues(values: AtomValues): Promise<string>;
  loadUndoRedoValues(dataReference: string): Promise<AtomValues>;
  /** The values behind a reference are not needed any more. */
  discardUndoRedoValues(dataReference: string): void;
  /** The stroke can be neither undone nor redone any more. */
  discardUndoRedoStrokeData(reference: StrokeReference): void;
  discardUndoRedoStrokesData(sceneToken: unknown): void;
  clearUndoRedoCache(): Promise<void>;
}

/** The database takes longer to begin and end a write than to take a small object, and a step can change thousands. */
const WRITTEN_TOGETHER = 250;
/** Longest time that data waits for the user to pause before it is written. */
const PATIENCE = 2000;

const userPauses = (): Promise<void> =>
  new Promise((resolve) => {
    // The timeout makes the callback run after two seconds even if the browser stays busy. Without
    // requestIdleCallback a plain timer has to do, which does not wait for a pause.
    if ('requestIdleCallback' in globalThis) requestIdleCallback(() => resolve(), { timeout: PATIENCE });
    else setTimeout(resolve);
  });

/** Which windows have left data behind, so that a later start can tell which of them are gone. */
const WINDOWS_KEY = 'corvane-undo-data-windows';

/** Both stores are searched by the window that wrote a record: another window's undo data is none of ours. */
const WINDOW_INDEX = { undoRedoAtomsData: 'sceneToken', undoRedoStrokes: 'strokesSessionId' } as const;
type UndoStore = keyof typeof WINDOW_INDEX & StoreName;

/**
 * Missing, broken or unexpected content counts as an empty list, so a damaged entry cannot stop
 * the start.
 */
function readWindows(): string[] {
  try {
    const windows: unknown = JSON.parse(localStorage.getItem(WINDOWS_KEY) ?? '[]');
    return Array.isArray(windows) ? windows.map(String) : [];
  } catch {
    return [];
  }
}

interface WaitingWrite {
  type: UndoStore;
  id: string;
  data: unknown;
  resolve(): void;
  reject(error: unknown): void;
}

async function forgetClosedWindows(database: IndexedDbOperations, findLiveWindows: () => Promise<ReadonlySet<string>>) {
  const live = await findLiveWindows();
  // Read only after the await, so that this window runs nothing else between reading the list and
  // writing it back.
  const windows = readWindows();
  for (const refId of windows.filter((id) => !live.has(id))) {
    for (const type of Object.keys(WINDOW_INDEX) as UndoStore[]) {
      database.deleteMultipleByRefId({ type, refName: WINDOW_INDEX[type], refId });
    }
  }
  // With a stored list of a and b and live windows b and c, the records of a are deleted and the
  // new list is b and c. A window enters the list only through the live set, so findLiveWindows
  // has to report this one too, or its data would not be found later.
  const left = windows.filter((id) => live.has(id));
  localStorage.setItem(WINDOWS_KEY, JSON.stringify([...new Set([...left, ...live])]));
}

/** The cache over the user's database in this browser. */
export class StoredUndoData implements UndoDataCache {
  readonly #database: IndexedDbOperations;
  readonly #windowId: string;
  readonly #onFirstFailure: (error: unknown) => void;
  readonly #atoms = new Set<string>();
  /**
   * The stroke keys of each scene, under the token's JSON text; two tokens with equal content
   * therefore share one entry.
   */
  readonly #strokes = new Map<string, Set<string>>();
  readonly #writes = new Set<Promise<void>>();
  #waiting: WaitingWrite[] = [];
  readonly #discarded: string[] = [];
  #count = 0;
  #hasFailed = false;

  constructor(
    database: IndexedDbOperations,
    windowId: string,
    findLiveWindows: () => Promise<ReadonlySet<string>>,
    onFirstFailure: (error: unknown) => void,
  ) {
    this.#database = database;
    this.#windowId = windowId;
    this.#onFirstFailure = onFirstFailure;
    forgetClosedWindows(database, findLiveWindows).catch((error) =>
      globalThis.reportAppWarning('Undo data of closed windows was not removed', error),
    );
  }

  async saveUndoRedoStrokeData(
    sceneToken: unknown,
    sessionStart: number,
    strokeTime: number,
    isApplyData: boolean,
    data: unknown,
  ): Promise<StrokeReference> {
    const strokeKey = this.#strokeKey(sessionStart, strokeTime, isApplyData);
    const project = JSON.stringify(sceneToken);
    const keys = this.#strokes.get(project) ?? new Set();
    // Noted before the write is done, so that discarding the scene in the meantime finds the key.
    this.#strokes.set(project, keys.add(strokeKey));
    await this.#write('undoRedoStrokes', strokeKey, data);
    return { strokeKey, strokeSessionId: this.#windowId };
  }

  async loadUndoRedoStrokeData(_sceneToken: unknown, sessionStart: number, strokeTime: number, isApplyData: boolean) {
    return fromStoredForm(await this.#read('undoRedoStrokes', this.#strokeKey(sessionStart, strokeTime, isApplyData)));
  }

  async saveUndoRedoValues(values: AtomValues): Promise<string> {
    const reference = `${this.#windowId}/${++this.#count}`;
    await this.#write('undoRedoAtomsData', reference, values);
    this.#atoms.add(reference);
    return reference;
  }

  async loadUndoRedoValues(dataReference: string): Promise<AtomValues> {
    return (await fromStoredValues(await this.#read('undoRedoAtomsData', dataReference))) as AtomValues;
  }

  discardUndoRedoValues(dataReference: string): void {
    this.#atoms.delete(dataReference);
    this.#discarded.push(dataReference);
    // The first discard schedules the deletion and later ones in the same run only join the list.
    // splice(0) hands over all ids and empties the list, so the next discard schedules anew.
    if (this.#discarded.length > 1) return;
    queueMicrotask(() => this.#database.deleteMultipleFilesByIds('undoRedoAtomsData', this.#discarded.splice(0)));
  }

  discardUndoRedoStrokeData({ strokeKey }: StrokeReference): void {
    // The reference does not tell which scene the stroke belongs to, so the key is removed from
    // whichever set holds it.
    for (const keys of this.#strokes.values()) keys.delete(strokeKey);
    this.#database.deleteMultipleFilesByIds('undoRedoStrokes', [strokeKey]);
  }

  discardUndoRedoStrokesData(sceneToken: unknown): void {
    const project = JSON.stringify(sceneToken);
    const keys = this.#strokes.get(project);
    this.#strokes.delete(project);
    if (keys) void this.#delete('undoRedoStrokes', [...keys]);
  }

  async clearUndoRedoCache(): Promise<void> {
    // The keys are copied out before the sets are cleared, as they are still needed for the
    // deletion.
    const strokes = [...this.#strokes.values()].flatMap((keys) => [...keys]);
    const atoms = [...this.#atoms];
    this.#strokes.clear();
    this.#atoms.clear();
    await Promise.all([this.#delete('undoRedoStrokes', strokes), this.#delete('undoRedoAtomsData', atoms)]);
  }

  /**
   * A session started at 100 and a stroke at 250 give "w/100/250/apply" or "w/100/250/revert" for
   * a window w. Loading rebuilds the key from the same parts, so changing the format cuts off data
   * already saved.
   */
  #strokeKey = (sessionStart: number, strokeTime: number, isApplyData: boolean): string =>
    `${this.#windowId}/${sessionStart}/${strokeTime}/${isApplyData ? 'apply' : 'revert'}`;

  #write(type: UndoStore, id: string, data: unknown): Promise<void> {
    const write = new Promise<void>((resolve, reject) => {
      this.#waiting.push({ type, id, data, resolve, reject });
    });
    // The promise's executor has run by now, so a length of 1 means that this write is the first
    // in the queue. Only that one schedules the flush; the others go along with it.
    if (this.#waiting.length === 1) void userPauses().then(() => this.#writeWaiting());
    this.#writes.add(write);
    // This branch reports the first failure and tidies up. The promise returned below still
    // rejects, so callers have to handle it themselves.
    write
      .catch((error) => {
        if (!this.#hasFailed) this.#onFirstFailure(error);
        this.#hasFailed = true;
      })
      .finally(() => this.#writes.delete(write));
    return write;
  }

  async #writeWaiting(): Promise<void> {
    const waiting = this.#waiting;
    // Swapped for a new list before anything is written, so a write that arrives meanwhile starts
    // a round of its own.
    this.#waiting = [];
    for (const type of Object.keys(WINDOW_INDEX) as UndoStore[]) {
      const writes = waiting.filter((write) => write.type === type);
      // 600 writes go out as 250, 250 and 100. The batches are not awaited; nextTurn merely lets
      // other work run in between.
      for (let start = 0; start < writes.length; start += WRITTEN_TOGETHER) {
        void this.#writeTogether(type, writes.slice(start, start + WRITTEN_TOGETHER));
        await nextTurn();
      }
    }
  }

  async #writeTogether(type: UndoStore, writes: readonly WaitingWrite[]): Promise<void> {
    const reference = { type, refName: WINDOW_INDEX[type], refId: this.#windowId };
    try {
      await new Promise<void>((resolve, reject) => {
        // If one item cannot be converted, the promise rejects and with it each write of the
        // batch.
        const items = writes.map(({ id, data }) => ({ ...reference, id, data: toStoredForm(data) }));
        this.#database.saveListWithRefIds(type, items, resolve, reject);
      });
      for (const { resolve } of writes) resolve();
    } catch (error) {
      for (const { reject } of writes) reject(error);
    }
  }

  #read(type: UndoStore, id: string): Promise<unknown> {
    return new Promise((resolve, reject) => {
      // A missing record is an error, while a record whose data is undefined is still found.
      const take = ([record]: readonly { data: unknown }[]) =>
        record ? resolve(record.data) : reject(new Error(`The undo data ${id} is not in the browser database`));
      this.#database.getObjectListByIds(type, [id], take, reject);
    });
  }

  /** Waits for the writes that are on their way, or they would come after the deletion. */
  async #delete(type: UndoStore, ids: readonly string[]): Promise<void> {
    if (ids.length === 0) return;
    // allSettled, because a failed write must not prevent the deletion. Queued writes are waited
    // for too, but not those that begin after this line.
    await Promise.allSettled([...this.#writes]);
    await new Promise<void>((resolve) =>
      this.#database.deleteMultipleFilesByIds(type, ids, resolve, (error) => {
        globalThis.reportAppWarning('Undo data was not removed from the browser database', error);
        // Resolves after a failure as well, so clearing the cache goes on and the data merely
        // stays in the database.
        resolve();
      }),
    );
  }
}
