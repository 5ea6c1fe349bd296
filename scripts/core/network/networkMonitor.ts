import { Services } from '../services';

type OnlineStateListener = (online: boolean) => void;

export interface NetworkMonitor {
  isOnline(): boolean;
  isOffline(): boolean;
  canDetectOffline(): boolean;
  /** False when the group has the listener already. */
  addOnlineStateChangeListener(group: string, listener: OnlineStateListener): boolean;
  /** Without a listener the whole group goes. */
  removeOnlineStateChangeListener(group: string, listener?: OnlineStateListener): boolean | undefined;
}

declare module '../services' {
  interface ServiceMap {
    networkMonitor: NetworkMonitor;
  }
}

export function createNetworkMonitor(): NetworkMonitor {
  const groups = new Map<string, OnlineStateListener[]>();
  const canDetect = typeof navigator.onLine === 'boolean';
  let online = canDetect ? navigator.onLine : true;
  /** A developer's account works without the maker's services. */
  const isDeveloper = () => globalThis.pageContext?.security?.user?.role === 'dev-local';

  function change(isOnline: boolean): void {
    online = isOnline;
    for (const listener of [...groups.values()].flat()) {
      try {
        listener(isOnline);
      } catch (error) {
        globalThis.reportAppError(error);
      }
    }
  }

  if (canDetect) {
    globalThis.addEventListener('online', () => change(true));
    globalThis.addEventListener('offline', () => change(false));
  }

  return {
    isOnline: () => online && !isDeveloper(),
    isOffline: () => !online || isDeveloper(),
    canDetectOffline: () => canDetect || !isDeveloper(),
    addOnlineStateChangeListener(group, listener) {
      const listeners = groups.get(group) ?? [];
      groups.set(group, listeners);
      if (listeners.includes(listener)) return false;
      listeners.push(listener);
      return true;
    },
    removeOnlineStateChangeListener(group, listener) {
      const listeners = groups.get(group);
      if (!listeners?.length) return undefined;
      if (!listener) {
        listeners.length = 0;
        return true;
      }
      const index = listeners.indexOf(listener);
      if (index >= 0) listeners.splice(index, 1);
      return index >= 0;
    },
  };
}

Services.addFactory('networkMonitor', createNetworkMonitor);
