/*
 * Registers a behaviorsManager that leaves markup as it is, and starts the application once the
 * site has loaded. A visitor without a user is sent to the login page instead; an error on the way
 * goes to startupFailed.
 */
import { Services } from '../core/services';
import type { BehaviorsManager } from '../ui/behaviorsManager';
import { standIn } from './standIn';

Services.addFactory('behaviorsManager', () =>
  standIn<BehaviorsManager>('behaviorsManager', { applyBehaviorsToMarkup: () => {} }),
);

async function startApplication(): Promise<void> {
  const { body } = document;
  if (!globalThis.pageContext?.security?.user) {
    location.href = Services.siteLoader.resolveDeploymentUrl('~website/login');
    return;
  }
  const events = Services.eventManagerService;
  events.activateEventPipelines();
  body.classList.remove('app-core-loading');
  body.classList.add('web-gl-enabled');
  await Services.corvaneLoaderService.loadApplication(body.dataset['environment'] ?? 'local');
  events.Central.Application.Loaded.broadcast();
  // Cleared only after loading and the broadcast, so that an error thrown by either still counts
  // as a startup failure.
  globalThis.__startupInProgress = false;
  body.classList.add('app-loaded');
  body.classList.remove('app-ui-hidden');
}

Services.siteLoader.whenSiteLoaded(() => {
  startApplication().catch((error: unknown) => globalThis.startupFailed(undefined, error));
});
