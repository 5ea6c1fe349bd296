import { Services } from '../../core/services';
import { openReportIssue } from './issueReport';
import { restartAppData } from './restart';

/** What the help menu does. */
interface HelpMenuService {
  openHelpCenter(): void;
  /** False when the dialog was dismissed. */
  openReportIssue(): Promise<unknown>;
  restartAppData(): Promise<unknown>;
}

declare module '../../core/services' {
  interface ServiceMap {
    helpMenuService: HelpMenuService;
  }
}

Services.addFactory(
  'helpMenuService',
  (): HelpMenuService => ({
    openHelpCenter: () => document.getElementById('helpCenterToggleButton')?.click(),
    openReportIssue,
    restartAppData,
  }),
);
