import { publishNotifications } from '../notificationsManager';
import { installBugReports } from '../reports/bugReports';
import { Corvane } from '../root';
import { Services } from '../services';
import { startUsageMonitor } from '../usage/usageMonitor';

declare global {
  /** The root of the server that the page came from. */
  var serverUrl: string;
  var websiteUrl: string;
}

function findServerUrl({ href, origin, pathname }: Location): string {
  const fragment = href.indexOf('#!');
  if (fragment >= 2) return href.slice(0, fragment);
  const app = pathname.indexOf('app');
  return app >= 1 ? origin + pathname.slice(0, app) : origin;
}

// In this order: the log hears what the others report, and the reporters replay what was reported before them.
Corvane.Log = Services.localEventsLog;
installBugReports();
Corvane.Http = Services.HttpService;
publishNotifications();
globalThis.serverUrl = globalThis.websiteUrl = findServerUrl(location);
Corvane.Security = Services.securityContext;
globalThis.IndexedDbStorage = Services.IndexedDbStorage;
globalThis.openIndexedDbStorage = () => new globalThis.IndexedDbStorage();
Services.siteLoader.whenSiteLoaded(() => void startUsageMonitor());
