import { Services } from '../core/services';
import { text } from '../core/texts';
import type { BrowsableList } from './browsableList';

/** Windows tell each other here that the list of projects has changed. */
const CHANNEL = 'corvane-projects';
const READING_TIME = 20_000;

/** A message would run its time in a window that nobody looks at. */
const untilSeen = (): Promise<void> =>
  new Promise((resolve) => {
    if (document.visibilityState === 'visible') resolve();
    else document.addEventListener('visibilitychange', () => resolve(), { once: true });
  });

async function takeChanges(list: BrowsableList, changed: () => void): Promise<void> {
  const { sceneService, notificationsManager } = Services;
  const token = sceneService.getCurrentSceneToken();
  const wasListed = list.getItemReferenceByToken(token) !== undefined;
  const describe = () => JSON.stringify(list.getItemsList());
  const before = describe();
  await list.reload();
  // Rows that are drawn anew lose the click that is just being made on them.
  if (describe() !== before) changed();
  if (!wasListed || list.getItemReferenceByToken(token)) return;
  await untilSeen();
  // Whoever opens another project before the next save would never learn of it.
  if (!token.equals(sceneService.getCurrentSceneToken())) return;
  const name = sceneService.getCurrentSceneName();
  notificationsManager.warning(text('messages/storage/deletedElsewhere', { name }), READING_TIME);
}

/** The open project's new name is stored with the next save only. */
export function untilSaved(): Promise<void> {
  const { defaultStorageService } = Services;
  return new Promise((resolve) => {
    const check = () => {
      const { pendingChangesCount, unsavedChangesCount } = defaultStorageService.getStorageActivityLevel();
      if (pendingChangesCount + unsavedChangesCount > 0) return;
      defaultStorageService.stopStorageActivityMonitoring(check);
      resolve();
    };
    defaultStorageService.monitorStorageActivity(check);
    check();
  });
}

/** Keeps the list as other windows change it; answers how to tell them of a change in this one, and how to ask anew. */
export function followOtherWindows(findList: () => BrowsableList | undefined, changed: () => void) {
  const channel = new BroadcastChannel(CHANNEL);
  /** Windows of other browsers and computers can't tell of theirs. */
  const look = () => {
    const list = findList();
    if (list) void takeChanges(list, changed).catch(globalThis.reportAppWarning);
  };
  channel.onmessage = look;
  return { tell: () => channel.postMessage('changed'), look };
}
