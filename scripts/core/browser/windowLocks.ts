/** Each window of the editor holds a lock of this name and its own id as long as it lives. */
export const WINDOW_LOCK = 'corvane-window-';

const OWN_LOCK = 'corvane-count-windows';

export async function isOpenInOtherWindow(): Promise<boolean> {
  const answer = await globalThis.navigator.locks?.request(OWN_LOCK, async () => {
    const { held = [] } = await navigator.locks.query();
    const own = held.find(({ name }) => name === OWN_LOCK)?.clientId;
    return held.some(({ name, clientId }) => name?.startsWith(WINDOW_LOCK) && clientId !== own);
  });
  return answer ?? false;
}
