/*
 * Keeps the list of notifications and tells listeners when it changes. Entries come from an update
 * notice at construction, from callers of addNotification, and from the web service, which is
 * polled once a minute between the start and stop events. A polled message passes through
 * readMessage and #take, which drop damaged and repeated ones, before it becomes an entry like the
 * others. A click runs through #use, which hides the entry, runs its action and reports it as
 * seen.
 */
import { isRecord } from '../../../kernel/base/isRecord';
import { readText } from '../../../kernel/base/readText';
import { Delegate } from '../../core/delegate';
import { openOutside } from '../../core/desktop';
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import type { NotificationEntry } from '../../ui/controls/notificationsPopover';
import { findUpdateNotice, showUpdateDialog } from './updateNotice';

/** One message for the user, as it is handed in. */
export interface NotificationItem {
  type: string;
  text: string;
  date: string;
  isVisible: boolean;
  /** From the maker's web service. */
  systemNotification: boolean;
  link?: string;
  buttonText?: string;
  action?(): unknown;
  customData?: unknown;
  notificationId?: string;
}

type NotificationsListener = (notifications: readonly NotificationEntry[], reason?: string) => void;

/** News for the signed-in user; the newest stand first. */
interface NotificationsService {
  addNotification(item: NotificationItem): void;
  markAsAllRead(): Promise<unknown>;
  getNotificationsPackage(): readonly NotificationEntry[];
  /** The reason is "new" or "click". */
  subscribeForNotifications(listener: NotificationsListener): void;
  unsubscribeFromNotifications(listener: NotificationsListener): void;
}

declare module '../../core/services' {
  interface ServiceMap {
    notificationsService: NotificationsService;
  }
}

const SUBSCRIBER = 'notificationService';
const POLL_INTERVAL = 60_000;
/**
 * What a click does for a type whose item brings no action of its own.
 */
const HANDLERS: Readonly<Record<string, (() => unknown) | undefined>> = { update: showUpdateDialog };

const api = (path: string) => Services.referencesManager.resolvePrefixedUrl(`~api/${path}`);
const signed = () => ({ auth: Services.authClient });
/**
 * The parse is tested first because the constructor throws on a text that is no full address.
 * Relative addresses and other schemes give false.
 */
const isWebAddress = (link: string) => URL.canParse(link) && /^https?:$/.test(new URL(link).protocol);

/** A row's buttons have uses of their own. */
const isOnButton = (event?: Event): boolean =>
  event?.target instanceof Element && event.target.closest('button') !== null;

/** A message of the web service; nothing for a damaged one. */
function readMessage(element: unknown): Record<string, unknown> | undefined {
  try {
    // An element is either the message itself or a wrapper that holds it as JSON text.
    const message = isRecord(element) && typeof element.jsonData === 'string' ? JSON.parse(element.jsonData) : element;
    // Without an id a message could be neither told from a repeated one nor marked as seen.
    return isRecord(message) && message.id !== undefined ? message : undefined;
  } catch {
    return undefined;
  }
}

class Notifications implements NotificationsService {
  readonly #entries: NotificationEntry[] = [];
  readonly #listeners = new Delegate<Parameters<NotificationsListener>, void>();
  /**
   * Ids of the messages that have become entries. They are kept after a click too, so that a used
   * message doesn't come back.
   */
  readonly #taken = new Set<string>();
  /**
   * The time of the newest message in milliseconds; 0 means that none is known, and the question
   * then goes out without a limit.
   */
  #since = 0;
  #isPolling = false;
  #hasStarted = false;
  #timer: ReturnType<typeof setInterval> | undefined;

  constructor() {
    const { StartNotificationCheck, StopNotificationCheck } = Services.eventManagerService.Central;
    StartNotificationCheck.subscribe(SUBSCRIBER, () => this.#start());
    StopNotificationCheck.subscribe(SUBSCRIBER, () => this.#stop());
    // Added before the first poll, so news that comes later stands above it.
    const update = findUpdateNotice();
    if (update) this.addNotification(update);
  }

  addNotification(item: NotificationItem): void {
    const { type, date, isVisible, systemNotification, link, buttonText, customData = '' } = item;
    const entry: NotificationEntry = {
      type,
      date,
      isVisible,
      systemNotification,
      link,
      label: item.text,
      buttonLabel: buttonText,
      customData,
      isNew: true,
      // Only a click on the row itself asks for the link to be opened; one on a button is left to
      // that button.
      actionDiv: (event) => void (isOnButton(event) || this.#use(entry, item, true)),
      action: () => void this.#use(entry, item, false),
    };
    this.#entries.unshift(entry);
    // Sends a copy, so a listener that keeps it has the list as it was at this moment.
    this.#listeners.call(undefined, [...this.#entries], 'new');
  }

  markAsAllRead(): Promise<unknown> {
    return Services.HttpService.getJSON(api('notification/user-mark-all'), signed());
  }

  getNotificationsPackage(): readonly NotificationEntry[] {
    // This is the list itself and not a copy, so entries added later show up in it.
    return this.#entries;
  }

  subscribeForNotifications(listener: NotificationsListener): void {
    this.#listeners.add(listener);
  }

  unsubscribeFromNotifications(listener: NotificationsListener): void {
    this.#listeners.remove(listener);
  }

  async #use(entry: NotificationEntry, item: NotificationItem, isOpened: boolean): Promise<void> {
    const { notificationId, link = '' } = item;
    // Done before the first await, so the entry disappears at once and doesn't wait for the action
    // or the server.
    entry.isNew = entry.isVisible = false;
    this.#listeners.call(undefined, this.#entries, 'click');
    try {
      // The item's own action goes before the one for its type. An error in it is reported and
      // doesn't keep the message from being marked as seen.
      await (item.action ?? HANDLERS[item.type])?.();
    } catch (error) {
      globalThis.reportAppError(error);
    }
    // An entry without an id, such as the update notice, is unknown to the server.
    if (notificationId === undefined) return;
    try {
      await Services.HttpService.postJSON(api(`notification-seen/${encodeURIComponent(notificationId)}`), {}, signed());
      if (isOpened && isWebAddress(link)) openOutside(link);
    } catch (error) {
      globalThis.reportAppError(error);
    }
  }

  #start(): void {
    // Clears a running timer first, so that two starts in a row leave a single one.
    this.#stop();
    this.#timer = setInterval(() => void this.#poll(), POLL_INTERVAL);
    // Only the very first start asks at once; after a stop, a new start waits for the first
    // interval.
    if (!this.#hasStarted) void this.#poll();
    this.#hasStarted = true;
  }

  #stop(): void {
    clearInterval(this.#timer);
    this.#timer = undefined;
  }

  async #ask(): Promise<unknown[]> {
    try {
      const query = this.#since ? `?since=${this.#since}` : '';
      const answer = await Services.HttpService.getJSON(api(`notification/user${query}`), signed());
      return Array.isArray(answer) ? answer : [];
    } catch (error) {
      // A failed request counts as no news. Since nothing is thrown, #poll goes on and clears
      // #isPolling, without which all later polls would return early.
      globalThis.reportAppError(error);
      return [];
    }
  }

  /** False for one that the page has already. */
  #take(message: Record<string, unknown>): boolean {
    // As text, the ids 5 and "5" are the same message.
    const notificationId = String(message.id);
    if (this.#taken.has(notificationId)) return false;
    this.#taken.add(notificationId);
    // Messages may come in any order, so the latest time is kept. A date that can't be read counts
    // as 0 and changes nothing.
    this.#since = Math.max(this.#since, Date.parse(readText(message.created)) || 0);
    this.addNotification({
      type: readText(message.notificationType),
      text: readText(message.message),
      date: readText(message.notificationDate),
      link: readText(message.blogLink),
      isVisible: true,
      systemNotification: true,
      buttonText: 'View',
      notificationId,
    });
    return true;
  }

  async #poll(): Promise<void> {
    // A request that takes longer than the interval is not overtaken by a second one.
    if (this.#isPolling) return;
    this.#isPolling = true;
    const messages = (await this.#ask()).map(readMessage).filter((message) => message !== undefined);
    this.#isPolling = false;
    // Uses filter and not some, because #take also adds the entry and so has to run for every
    // message; some would stop at the first new one.
    const hasNews = messages.filter((message) => this.#take(message)).length > 0;
    // When no message has given a time, later questions begin from now.
    this.#since ||= Date.now();
    // The timer is gone if a stop came during the request. The entries are added all the same, but
    // without badge or notification.
    const isTold = hasNews && this.#timer !== undefined;
    // A poll without news hides the badge again.
    document.getElementById('displayBadge')?.classList.toggle('hidden', !isTold);
    if (isTold) Services.notificationsManager.showNotification(text('notifications/arrived'), 'info');
  }
}

Services.addFactory('notificationsService', () => new Notifications());
