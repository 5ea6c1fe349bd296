/*
 * Erases the editor's local databases and reloads the page, for use when the start has failed.
 * clearAndRestart drives it from a button and shows progress in a note; it calls the reset through
 * the Corvane root, so installTroubleshooter must have run before. Any failure on the way ends in
 * the note, and the page is then not reloaded.
 */
import { isOpenInOtherWindow } from '../../core/browser/windowLocks';
import type { CorvaneRoot } from '../../core/root';

declare module '../../core/root' {
  interface RootMembers {
    troubleShooting: { resetAllLocalData(): Promise<void> };
  }
}

const RESTART_DELAY = 1500;
const BLOCKED = 'Local database blocked. Please restart browser and try again.';

/** The root namespace takes over what is put here before it exists. */
export function ensureRoot(): CorvaneRoot {
  globalThis.Corvane ??= {} as CorvaneRoot;
  return globalThis.Corvane;
}

/**
 * Undefined until a root with a log exists, so callers use optional chaining.
 */
const log = () => (globalThis.Corvane as CorvaneRoot | undefined)?.Log;

function deleteDatabase(name: string): Promise<void> {
  log()?.debug(`Deleting database ${name}`);
  return new Promise((resolve, reject) => {
    const request = indexedDB.deleteDatabase(name);
    request.onsuccess = () => resolve();
    request.onerror = () => {
      const stack = request.error?.stack ?? 'N/A';
      log()?.error(`Failed to delete database ${name} during troubleshooting. Error: ${stack}`);
      reject(request.error);
    };
    // Rejects although the request itself stays pending; if it succeeds later, the resolve has no
    // effect, as a promise settles only once.
    request.onblocked = () => {
      console.warn('Local database is blocked');
      log()?.error(`Failed to delete database ${name} during troubleshooting: database is blocked`);
      reject(new Error(BLOCKED));
    };
  });
}

async function resetAllLocalData(): Promise<void> {
  if (!globalThis.indexedDB) throw new Error('IndexedDB is not available');
  // A deletion that waits cannot be taken back: it holds up every start, and strikes once the other window is closed.
  if (await isOpenInOtherWindow()) throw new Error(BLOCKED);
  // The hook has to finish before the first deletion begins; without one the erasure goes straight
  // on.
  await ensureRoot().beforeDatabasesErasure?.();
  // One after another: the first failure ends the loop, and databases deleted before it stay
  // deleted.
  for (const { name } of await indexedDB.databases()) if (name) await deleteDatabase(name);
}

export function installTroubleshooter(): void {
  const root = ensureRoot();
  // Keeps a troubleshooter that is already there, so calling this again changes nothing.
  root.troubleShooting ??= { resetAllLocalData };
}

/** Clears what the browser keeps of the editor and starts it again. */
export async function clearAndRestart(note: HTMLElement): Promise<void> {
  note.hidden = false;
  // Removes the error style that an earlier attempt may have left.
  note.className = '';
  note.textContent = 'Clearing local data...';
  try {
    await ensureRoot().troubleShooting.resetAllLocalData();
    note.classList.add('success-message', 'restarting');
    note.textContent = 'Restarting the editor...';
    setTimeout(() => location.reload(), RESTART_DELAY);
  } catch (error) {
    globalThis.reportAppError(error);
    note.classList.add('error-message');
    note.textContent = error instanceof Error ? error.message : String(error);
  }
}
