import type { SecurityRecord } from '../pageGlobals';
import type { ReferencesManager } from '../referencesManager';
import { Services } from '../services';
import type { AuthSource } from './HttpService';

export type UserData = NonNullable<SecurityRecord['user']>;

/** The signed-in user and the access token; hand it to requests as `auth`. */
export interface AuthClient extends AuthSource {
  isUserSignedIn(): boolean;
  updateSecurityData(security: SecurityRecord | null | undefined): void;
  tryGetUserId(): string | null;
  tryGetUserData(): UserData | null;
  prepareSecurityHeaders<Headers extends Record<string, string>>(
    headers?: Headers,
  ): Promise<Headers & { Authorization: string }>;
  performLogin(login: { username: string; password: string }): Promise<SecurityRecord>;
  performLogout(): Promise<unknown>;
  refreshAuthContext(): Promise<SecurityRecord>;
}

declare module '../services' {
  interface ServiceMap {
    authClient: AuthClient;
  }
}

const nowInSeconds = () => Date.now() / 1000;

/** Sign-in answers come from outside: what has no user or token counts as nobody signed in. */
export function asSecurityRecord(answer: unknown): SecurityRecord {
  return typeof answer === 'object' && answer !== null ? (answer as SecurityRecord) : {};
}

function createAuthClient(references: Pick<ReferencesManager, 'getReferences'>): AuthClient {
  let userData: UserData | null = null;
  let apiToken: SecurityRecord['apiToken'] | null = null;

  /** Sign-in requests are not repeated: a wrong password stays wrong. */
  async function call(operation: string, path: string, request: RequestInit): Promise<unknown> {
    const failed = (word: string, answer: string) =>
      new Error(`Failed to perform ${operation} die to error: [${word}] ${answer}`);
    const response = await fetch(`${references.getReferences().authUrl}/${path}`, {
      credentials: 'include',
      ...request,
    }).catch((error: Error) => {
      throw failed('error', error.message);
    });
    const answer = await response.text();
    if (!response.ok) throw failed('error', answer);
    try {
      return answer ? JSON.parse(answer) : undefined;
    } catch {
      throw failed('parsererror', answer);
    }
  }

  const client: AuthClient = {
    isUserSignedIn: () => userData !== null && apiToken !== null,
    updateSecurityData(security) {
      const complete = security?.user && security.apiToken;
      userData = complete ? (security.user ?? null) : null;
      apiToken = complete ? security.apiToken : null;
    },
    tryGetUserId: () => userData?.id ?? null,
    tryGetUserData: () => userData,
    tryGetAccessToken: () => apiToken?.access_token ?? '',
    async prepareSecurityHeaders<Headers extends Record<string, string>>(headers = {} as Headers) {
      if (!apiToken || !client.isUserSignedIn()) throw new Error('YOu not signed in');
      if (apiToken.exp <= nowInSeconds()) throw 'Token expired but token prolongation is ont implemented yet';
      return Object.assign(headers, { Authorization: `Bearer ${apiToken.access_token}` });
    },
    async performLogin({ username, password }) {
      const answer = asSecurityRecord(
        await call('performLogin', 'password-login', {
          method: 'POST',
          headers: { 'Content-Type': 'application/json' },
          body: JSON.stringify({ nameOrEmail: username, password }),
        }),
      );
      client.updateSecurityData(answer);
      return answer;
    },
    async performLogout() {
      const answer = await call('performLogout', 'logout', { method: 'POST' });
      client.updateSecurityData(null);
      return answer;
    },
    async refreshAuthContext() {
      const headers = { Authorization: `Bearer ${client.tryGetAccessToken()}` };
      const answer = asSecurityRecord(await call('refreshAuthContext', 'me', { headers }));
      client.updateSecurityData(answer);
      return answer;
    },
  };

  const security = globalThis.pageContext?.security;
  if (security?.user && security.isActive) client.updateSecurityData(security);
  return client;
}

Services.addFactory('authClient', ['referencesManager', createAuthClient]);
