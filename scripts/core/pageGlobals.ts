/** The build a page runs, as the browser remembers it. */
export interface DeploymentRecord {
  /** 17 digits, or "local" for a development run. */
  deploymentId: string;
  updateSeverity: 'normal' | 'important' | 'critical';
  maxPostponeDays?: number;
  enforce?: boolean;
  /** When the postponement of an update ends, in milliseconds since 1970. */
  expireDate?: number;
  expired?: boolean;
  lastPostponedUpdateId?: string;
}

interface SiteLoaderScenario {
  deploymentManifest: DeploymentRecord;
  useCrawlerSplash: boolean;
  requiredFeatures: Record<string, Record<string, boolean | string>>;
  styles: string[];
  scripts: string[];
}

interface PageUser {
  id: string;
  username?: string;
  name?: string;
  firstName?: string;
  lastName?: string;
  role?: string;
  _email?: string;
  avatarFileId?: string;
  imageUrl?: string;
  /** The tour has greeted this user. */
  welcomeMessageSeen?: boolean;
}

export interface SecurityRecord {
  user?: PageUser;
  apiToken?: { access_token: string; exp: number };
  isActive?: boolean;
  sessionID?: string;
}

/** What the server writes into the page for it to start with. */
interface PageContext {
  baseUrl: string;
  pageId: string;
  environment?: string;
  isLocalRun?: boolean;
  security: SecurityRecord | null;
  desktopContext?: { localDev?: boolean };
}

declare global {
  /** True until the application has loaded: failures show the failure screen meanwhile. */
  var __startupInProgress: boolean;
  var __startupFailures: unknown[];
  var __parseStartupFailure: (failure: unknown) => object;
  var startupFailed: (source: unknown, failure: unknown) => void;
  var pageContext: PageContext | null;
  var siteLoaderScenario: SiteLoaderScenario;
}
