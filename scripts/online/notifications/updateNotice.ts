/*
 * Builds the notice about a waiting update and shows the dialog that a click on it opens. The
 * notice carries the type "update" and no action, so the click finds showUpdateDialog through the
 * handler for that type.
 */
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import type { NotificationItem } from './notificationsService';

const DATE = /^(\d{4})(\d\d)(\d\d)/;

function dateOf(deploymentId: string): string {
  const day = deploymentId === 'local' ? new Date().toISOString().replaceAll('-', '') : deploymentId;
  // "20260326051921394" gives the groups 2026, 03 and 26, and so "2026-03-26". An id that doesn't
  // begin with eight digits gives an empty date.
  return DATE.exec(day)?.slice(1).join('-') ?? '';
}

/** Says that a newer editor waits, if one does. */
export function findUpdateNotice(): NotificationItem | undefined {
  const { siteLoader } = Services;
  const isLocal = siteLoaderScenario.deploymentManifest.deploymentId === 'local';
  // A local deployment gets the notice even when no update waits; without postponed details it is
  // dated today, in UTC.
  if (!isLocal && !siteLoader.isNewUpdateAvailable()) return undefined;
  const { updateSeverity = 'normal', deploymentId = 'local' } = siteLoader.tryGetPostponedUpdateInfo() ?? {};
  return {
    type: 'update',
    text: text(`notifications/update/${updateSeverity}`) || text('notifications/update/normal'),
    date: dateOf(deploymentId),
    isVisible: true,
    systemNotification: false,
    buttonText: 'Update',
  };
}

/** In place of one that is still there. */
export async function showUpdateDialog(): Promise<void> {
  const { behaviorsManager, templatesManager } = Services;
  const open = document.getElementById('updateEditor');
  if (open) {
    // Detached while the element is still in the page; it then has to go, as the lookup by id
    // below must find the new one.
    behaviorsManager.detachBehaviorsFromMarkup(open);
    open.remove();
  }
  document.body.insertAdjacentHTML('beforeend', await templatesManager.get('templates/app-updates/update_reload.html'));
  const notice = document.getElementById('updateEditor');
  if (notice) behaviorsManager.applyBehaviorsToMarkup(notice);
}
