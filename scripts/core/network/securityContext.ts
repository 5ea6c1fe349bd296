import type { SecurityRecord } from '../pageGlobals';
import type { ReferencesManager } from '../referencesManager';
import { Services } from '../services';
import { withTheme } from '../siteAddress';
import { type AuthClient, asSecurityRecord, type UserData } from './authClient';
import type { HttpService } from './HttpService';
import { showSignInForm } from './signInForm';

export interface UserUIDetails {
  authenticated: boolean;
  name: string;
  hasAvatar: boolean;
  avatarUrl: string | undefined;
}

interface UserInfoForBugReports {
  provider: string;
  id: string;
  name: string;
  email: string;
}

/** Makes sure that somebody is signed in, and tells who. */
export interface SecurityContext {
  /** True once a user is signed in, if need be through the form; nothing when the form could not be shown. */
  checkUserAuth(): Promise<true | undefined>;
  signOut(): Promise<void>;
  getSessionId(): string | undefined;
  getUserUIDetails(): UserUIDetails;
  tryGetUserId(): string | null;
}

declare module '../services' {
  interface ServiceMap {
    securityContext: SecurityContext;
  }
}

declare module '../root' {
  interface RootMembers {
    Security: SecurityContext;
  }
}

declare global {
  var getUserInfoForBugReports: (() => UserInfoForBugReports) | undefined;
}

/** The sign-out screen stays up this long. */
const FAREWELL_TIME = 1700;

function fullName({ name, firstName = '', lastName = '' }: UserData): string {
  return name || `${firstName} ${lastName}`.trim();
}

function createSecurityContext(
  http: Pick<HttpService, 'getJSON' | 'postJSON'>,
  references: Pick<ReferencesManager, 'getReferences'>,
  authClient: Pick<AuthClient, 'isUserSignedIn' | 'tryGetUserData' | 'updateSecurityData'>,
): SecurityContext {
  let user = authClient.isUserSignedIn() ? authClient.tryGetUserData() : null;
  let sessionId: string | undefined;

  function apply(security: SecurityRecord): void {
    user = security.user ?? null;
    authClient.updateSecurityData(security);
    sessionId = security.sessionID;
  }

  /** Asked once: the retries of an expired session would keep the user waiting for the form. */
  async function askWhoIsSignedIn(): Promise<boolean> {
    try {
      const me = `${references.getReferences().authUrl}/me`;
      const security = asSecurityRecord(await http.getJSON(me, { crossDomain: true, useRetry: false }));
      if (!security.user || !security.apiToken) return false;
      apply(security);
      return true;
    } catch {
      return false;
    }
  }

  globalThis.getUserInfoForBugReports = () =>
    user
      ? { provider: 'auth', id: user.id, name: fullName(user), email: user._email ?? '' }
      : { provider: '', id: '', name: '', email: '' };

  return {
    async checkUserAuth() {
      if (user || (await askWhoIsSignedIn())) return true;
      try {
        const post = async (way: string, login?: object) => {
          const address = `${references.getReferences().authUrl}/${way}`;
          return asSecurityRecord(await http.postJSON(address, login, { crossDomain: true }));
        };
        apply(
          await showSignInForm({
            withPassword: (login) => post('password-login', login),
            withoutAccount: () => post('local-login'),
          }),
        );
        return true;
      } catch (error) {
        globalThis.reportAppError(error);
        return undefined;
      }
    },
    async signOut() {
      const { apiUrl, websiteUrl } = references.getReferences();
      await http.postJSON(`${apiUrl}/logout`);
      document.body.classList.add('app-redirecting-after-sign-out');
      document.body.classList.remove('app-core-loading', 'web-gl-enabled', 'no-web-gl');
      setTimeout(() => location.assign(withTheme(websiteUrl)), FAREWELL_TIME);
    },
    getSessionId: () => sessionId,
    getUserUIDetails() {
      if (!user) return { authenticated: false, name: 'Guest', hasAvatar: false, avatarUrl: undefined };
      const hasAvatar = Boolean(user.avatarFileId);
      const avatarUrl = hasAvatar ? `${references.getReferences().apiUrl}/user/${user.id}/avatar-of` : undefined;
      return { authenticated: true, name: fullName(user), hasAvatar, avatarUrl };
    },
    tryGetUserId: () => user?.id ?? null,
  };
}

Services.addFactory('securityContext', ['HttpService', 'referencesManager', 'authClient', createSecurityContext]);
