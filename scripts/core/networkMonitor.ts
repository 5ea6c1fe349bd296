export type OnlineStateListener = (online: boolean) => void;

export interface NetworkMonitor {
  isOnline(): boolean;
  isOffline(): boolean;
  canDetectOffline(): boolean;
  /** False when the group has the listener already. */
  addOnlineStateChangeListener(group: string, listener: OnlineStateListener): boolean;
  /** Without a listener the whole group goes. */
  removeOnlineStateChangeListener(group: string, listener?: OnlineStateListener): boolean | undefined;
}

declare module './services' {
  interface ServiceMap {
    networkMonitor: NetworkMonitor;
  }
}
