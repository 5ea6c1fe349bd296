import type { BrowserDetector } from '../../core/browser/browserDetector';
import { isCallable } from '../../core/namespace';
import { Corvane } from '../../core/root';
import { Services } from '../../core/services';
import './behaviorsManager';

const TOP_TOOLBAR = { fullToolbar: 'ui/top-toolbar/full.html' };

/** The areas of the main screen, in the order in which they come to life. */
const MAIN_AREAS = [
  '.project-detail-container',
  '#tools-templates-container',
  '#main-menu',
  '.status-bar',
  '#toolbarMenu',
  '.viewport-wrapper',
  '.right-panel-wrapper',
  '#left-sidebar',
  '#paused-complex-transform-bar',
  '.tour-popup',
];

class UnsupportedBrowserError extends Error {}

function fadeIn(element: HTMLElement | null): void {
  element?.removeAttribute('hidden');
  element?.animate({ opacity: [0, 1] }, 200);
}

function keepContextMenuAway(): void {
  if (location.hash.includes('allow-context-menu')) return;
  document.addEventListener('contextmenu', (event) => event.preventDefault());
}

async function prepare(detector: BrowserDetector): Promise<void> {
  if (!detector.isOpenGLAvailable) {
    throw new UnsupportedBrowserError('Browser not supported. No OpenGL / WebGL support detected');
  }
  keepContextMenuAway();
  Services.eventManagerService.activateEventPipelines();
  document.body.classList.remove('app-core-loading');
  document.body.classList.add('web-gl-enabled');
  await Services.templatesManager.subscribeForMultipleTemplates(TOP_TOOLBAR);
}

async function openEditor(environment: string): Promise<void> {
  await Services.corvaneLoaderService.loadApplication(environment);
  const { behaviorsManager, usageMonitor, eventManagerService } = Services;
  const { classList } = document.body;
  const isListOnTheLeft = document.getElementById('div-container-divider')?.classList.contains('divider-right');
  classList.toggle('right-object-list-open', !isListOnTheLeft);
  for (const area of MAIN_AREAS) {
    for (const element of document.querySelectorAll(area)) behaviorsManager.applyBehaviorsToMarkup(element);
  }
  eventManagerService.Central.Application.Loaded.broadcast();
  usageMonitor.beginUsage();
  globalThis.__startupInProgress = false;
  classList.add('app-loaded');
}

function showStartupFailure(error: unknown): void {
  if (isCallable(globalThis.startupFailed)) {
    globalThis.startupFailed(undefined, error);
    return;
  }
  const message = document.getElementById('startup-failure-message');
  fadeIn(message);
  if (!location.href.includes('show-errors')) return;
  const details = document.createElement('p');
  details.className = 'startup-error-details';
  details.textContent = (error as Error | undefined)?.message || JSON.stringify(error);
  message?.append(details);
}

function describeUsageError(error: unknown): Error {
  if (!error) return new Error('No error technical info available');
  if (typeof error === 'string') return new Error(error);
  const described = error instanceof Error ? error : Object.assign(new Error(), error);
  described.message ||= 'No error message available';
  return described;
}

function reportUsageError(error: unknown): void {
  const described = describeUsageError(error);
  try {
    Services.usageMonitor.appUsageError(described);
  } catch (failure) {
    globalThis.reportAppError(failure);
  }
  globalThis.reportAppError(described);
}

function reportLoadingFailure(error: unknown): void {
  try {
    globalThis.reportAppError(error, { errorContext: 'app-startup' });
  } catch {
    globalThis.skipAppLog('Failed to report startup error');
  }
  showStartupFailure(error);
  reportUsageError(error);
}

function reportPreparationFailure(error: unknown): void {
  document.body.classList.remove('app-core-loading');
  document.body.classList.add('no-web-gl');
  globalThis.reportAppWarning(`startup failed: ${(error as Error | undefined)?.message ?? error}`, error);
  if (error instanceof UnsupportedBrowserError) fadeIn(document.getElementById('unsupported-browser-message'));
  else {
    showStartupFailure(error);
    reportUsageError(error);
  }
}

/** Answers whether the editor is open. */
async function start(detector: BrowserDetector): Promise<boolean> {
  try {
    await new Promise((pageLoaded) => detector.whenPageLoaded(pageLoaded));
    await prepare(detector);
  } catch (error) {
    reportPreparationFailure(error);
    return false;
  }
  try {
    await openEditor(detector.environment || 'local');
    return true;
  } catch (error) {
    reportLoadingFailure(error);
    return false;
  }
}

Corvane.BehaviorsManager.registerBehavior('appBehavior', {
  dependencies: [
    'codeService',
    'referencesManager',
    'browserDetector',
    'eventManagerService',
    'corvaneLoaderService',
    'behaviorsManager',
    'securityContext',
  ],
  async attach(_element, _code, references, detector, _events, _loader, _behaviors, security) {
    if (!(await security.checkUserAuth())) {
      location.href = references.resolvePrefixedUrl('~website/login');
      return;
    }
    if (await start(detector)) document.body.classList.remove('app-ui-hidden');
  },
});

/** The main areas come to life later, when the application has loaded: what they need is not there before. */
Services.browserDetector.whenPageLoaded(() => {
  const behaviors = Corvane.BehaviorsManager;
  behaviors.attachBehavior(document.body, 'appBehavior');
  for (const part of document.body.children) {
    if (part.id !== 'app-ui-root') behaviors.applyBehaviorsToMarkup(part);
  }
});
