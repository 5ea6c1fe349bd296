export type NotificationKind = 'info' | 'warning' | 'error' | 'success';
export type NotificationName = NotificationKind | 'information' | 'warn' | 'err' | 'fail' | 'failure';

/** Short messages over the editor. */
export interface NotificationsManager {
  showNotification(message: string, type?: NotificationName, timeout?: number): void;
  /** Always for 5 seconds. */
  info(message: string): void;
  information(message: string, timeout?: number): void;
  warning(message: string, timeout?: number): void;
  /** Reports the message to the maker as well, unless told not to. */
  error(message: string, timeout?: number, noReport?: boolean): void;
  success(message: string, timeout?: number): void;
}

declare module './services' {
  interface ServiceMap {
    notificationsManager: NotificationsManager;
  }
}

declare module './root' {
  interface RootMembers {
    Notifications: Pick<NotificationsManager, 'info' | 'error' | 'warning' | 'success' | 'showNotification'>;
  }
}
