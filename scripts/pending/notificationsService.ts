/*
 * Registers a notification source with an empty package. Listeners are accepted but not called,
 * and marking everything as read resolves without changing anything.
 */
import { Services } from '../core/services';
import type { NotificationEntry } from '../ui/controls/notificationsPopover';

type NotificationsListener = (notifications: readonly NotificationEntry[], kind?: string) => void;

/** News for the signed-in user. */
interface PendingNotifications {
  getNotificationsPackage(): readonly NotificationEntry[];
  subscribeForNotifications(listener: NotificationsListener): void;
  unsubscribeFromNotifications(listener: NotificationsListener): void;
  markAsAllRead(): Promise<void>;
}

declare module '../core/services' {
  interface ServiceMap {
    notificationsService: PendingNotifications;
  }
}

Services.addFactory('notificationsService', () => ({
  getNotificationsPackage: () => [],
  // The listener is not stored, so unsubscribing works in whatever order and with a listener that
  // was not subscribed before.
  subscribeForNotifications: () => {},
  unsubscribeFromNotifications: () => {},
  markAsAllRead: async () => {},
}));
