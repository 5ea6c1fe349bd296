import type { Updater } from './contracts';

/** Reports that this build can't install releases yet. */
export function createUpdater(): Updater {
  const errorListeners = new Set<(error: Error) => void>();
  return {
    check(feed) {
      for (const listener of errorListeners) listener(new Error(`Releases can't be installed yet: ${feed}`));
    },
    onDownloaded: () => () => {},
    onError(listener) {
      errorListeners.add(listener);
      return () => void errorListeners.delete(listener);
    },
    quitAndInstall() {},
  };
}
