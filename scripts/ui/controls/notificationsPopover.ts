import { Services } from '../../core/services';
import { registerBinder } from '../binding/registry';
import type { BoundView } from '../templatesManager';
import { createPopover, type Popover } from '../widgets/popover';
import { dropState, findState, keepState, registerWithTemplate } from './controlTemplate';

const STATE = 'notificationsPopover';
const SHOW_DELAY = 50;
const HIDE_DELAY = 800;

/** One message for the user. */
export interface NotificationEntry {
  type: string;
  /** Shown as markup without active content. */
  label: string;
  date: string;
  isVisible: boolean;
  systemNotification: boolean;
  isNew: boolean;
  link?: string;
  buttonLabel?: string;
  customData?: unknown;
  actionDiv?(event?: Event): void;
  action?(): void;
}

/** One model for all pop-overs of the page. */
const model = {
  notifications: [] as readonly NotificationEntry[],
  hasNotifications: false,
  hasSystemNotifications: false,
  newCount: 0,
  hasNew: false,
  async markAsAllRead() {
    await Services.notificationsService.markAsAllRead();
    for (const notification of model.notifications) {
      if (!notification.systemNotification) continue;
      notification.isVisible = notification.isNew = false;
      notification.systemNotification = false;
    }
    update(undefined, 'click');
  },
};

let button: HTMLElement | undefined;

function update(notifications?: readonly NotificationEntry[], kind?: string): void {
  if (kind === 'new') model.notifications = notifications ?? [];
  else if (!kind) model.notifications = Services.notificationsService.getNotificationsPackage();
  const shown = model.notifications.filter((one) => one.isVisible);
  model.hasNotifications = shown.length > 0;
  model.hasSystemNotifications = shown.some((one) => one.systemNotification);
  model.newCount = shown.filter((one) => one.isNew).length;
  model.hasNew = model.newCount > 0;
  button?.querySelector('.badge')?.classList.toggle('hidden', !model.hasNew);
}

interface BoundPopover {
  popover: Popover;
  view: BoundView;
}

function makeContent(markup: string): HTMLElement {
  const content = document.createElement('div');
  content.className = 'popover notifications-popover';
  content.innerHTML = `<div class="popover-content full-width pull-left">${markup}</div>`;
  return content;
}

registerWithTemplate('templates/notifications/item.html', (markup) =>
  registerBinder<unknown>('notifications-popover', {
    block: true,
    bind(element: HTMLElement) {
      button = element;
      const content = makeContent(markup);
      const popover = createPopover(element, { content, showDelay: SHOW_DELAY, hideDelay: HIDE_DELAY });
      keepState<BoundPopover>(element, STATE, {
        popover,
        view: Services.templatesManager.bindMarkup(content, model),
      });
      update();
      Services.notificationsService.subscribeForNotifications(update);
    },
    unbind(element) {
      Services.notificationsService.unsubscribeFromNotifications(update);
      const bound = findState<BoundPopover>(element, STATE);
      bound?.popover.destroy();
      bound?.view.unbind();
      dropState(element, STATE);
    },
  }),
);
