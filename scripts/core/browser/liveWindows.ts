import { WINDOW_LOCK } from './windowLocks';

/** Marks what this window keeps in the browser database as its own. */
export const windowId: string = Math.random().toString(36).slice(2) + Date.now().toString(36);

/** Held as long as the page lives; the browser lets go of it even when the page is killed. */
const lifeline = globalThis.navigator?.locks?.request(WINDOW_LOCK + windowId, () => new Promise<never>(() => {}));
lifeline?.catch(() => {});

/** The windows of the editor that are open now, this one included: their records are not to be touched. */
export async function findLiveWindows(): Promise<ReadonlySet<string>> {
  const { held = [], pending = [] } = (await globalThis.navigator?.locks?.query()) ?? {};
  const names = [...held, ...pending].map(({ name = '' }) => name).filter((name) => name.startsWith(WINDOW_LOCK));
  return new Set([windowId, ...names.map((name) => name.slice(WINDOW_LOCK.length))]);
}
