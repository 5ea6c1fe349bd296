/*
 * Shows short messages over the editor as toasts. The functions for the kinds all go through
 * showNotification, which waits for a timer turn, maps the name to a kind and hands the toast to
 * the widget with its localized title. Loading the module registers the factory with the services;
 * publishNotifications takes the manager from there and puts five of its functions under the root
 * namespace.
 */
import { showToast } from '../ui/widgets/toasts';
import type { LocalizationService } from './localizationService';
import { Corvane } from './root';
import { Services } from './services';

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

/**
 * Brings the accepted names down to four kinds, so "fail" and "err" both show as "error".
 */
const KINDS: Record<NotificationName, NotificationKind> = {
  info: 'info',
  warning: 'warning',
  error: 'error',
  success: 'success',
  information: 'info',
  warn: 'warning',
  err: 'error',
  fail: 'error',
  failure: 'error',
};
const DEFAULT_TIMEOUT = 5000;

function createNotificationsManager(
  localization: Pick<LocalizationService, 'createTextFactory'>,
): NotificationsManager {
  // Kinds repeat among the values, and the map keeps one entry for each. It holds text factories,
  // which are called when a toast is shown.
  const titles = new Map(
    Object.values(KINDS).map((kind) => [
      kind,
      localization.createTextFactory({ stringId: `messages/notifications/titles/${kind}` }),
    ]),
  );

  const manager: NotificationsManager = {
    showNotification(message, type = 'info', timeout = DEFAULT_TIMEOUT) {
      // On the next turn, so that a message given while the page works does not hold it up.
      setTimeout(() => {
        // The own-member check keeps out inherited names such as "toString", which a plain lookup
        // would find.
        const kind = Object.hasOwn(KINDS, type) ? KINDS[type] : undefined;
        if (!kind) {
          globalThis.reportAppError(`Unknown notifications type ${type}`);
          return;
        }
        showToast({ kind, title: titles.get(kind)?.() ?? '', message: String(message), timeout });
      });
    },
    info: (message) => manager.showNotification(message, 'info'),
    // A timeout left out goes on as undefined, so the default of 5000 applies.
    information: (message, timeout) => manager.showNotification(message, 'info', timeout),
    warning: (message, timeout) => manager.showNotification(message, 'warning', timeout),
    error(message, timeout, noReport) {
      // Reported at once, while the toast waits for its turn.
      if (!noReport) globalThis.reportAppError(message);
      manager.showNotification(message, 'error', timeout);
    },
    success: (message, timeout) => manager.showNotification(message, 'success', timeout),
  };
  return manager;
}

Services.addFactory('notificationsManager', ['localizationService', createNotificationsManager]);

/** Pages reach the messages under the root namespace as well. */
export function publishNotifications(): void {
  // These are later called without the manager before them, which works because they refer to
  // `manager` and not to `this`.
  const { info, error, warning, success, showNotification } = Services.notificationsManager;
  const namespace = Corvane.ensureForNamespace('Notifications');
  for (const [name, show] of Object.entries({ info, error, warning, success, showNotification })) {
    namespace.addFunction(name, show);
  }
}
