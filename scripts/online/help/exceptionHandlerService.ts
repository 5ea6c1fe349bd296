import { sendToWebAnalytics } from '../../../shared/webAnalytics';
import { Services } from '../../core/services';
import { text } from '../../core/texts';

/** Tells the user of errors that nobody caught. */
interface ExceptionHandlerService {
  init(): void;
  /** Throws the error again; the notice follows later. */
  handleException(source: unknown, error: unknown): never;
  trackGoogleAnalyticsEvent(name: string, properties?: unknown): void;
}

declare module '../../core/services' {
  interface ServiceMap {
    exceptionHandlerService: ExceptionHandlerService;
  }
}

const SUBSCRIBER = 'services/exceptionHandlingService';
const NOTICE_DELAY = 2000;

function scheduleNotice(): void {
  const tell = () => Services.notificationsManager.showNotification(text('messages/help/errorDetected'), 'error');
  setTimeout(tell, NOTICE_DELAY);
}

Services.addFactory('exceptionHandlerService', (): ExceptionHandlerService => {
  const handleException = (_source: unknown, error: unknown): never => {
    scheduleNotice();
    throw error;
  };
  const isRemote = () => Services.corvaneLoaderService.isRemoteServer();
  Services.eventManagerService.Central.Error.subscribe(SUBSCRIBER, (error) => handleException(undefined, error));
  return {
    // The error itself goes on to the page's other listeners.
    init: () => void (isRemote() && addEventListener('error', scheduleNotice)),
    handleException,
    trackGoogleAnalyticsEvent(name, properties) {
      if (isRemote()) sendToWebAnalytics(name, properties);
    },
  };
});
