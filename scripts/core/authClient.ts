import type { AuthSource } from './HttpService';
import type { SecurityRecord } from './pageGlobals';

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

declare module './services' {
  interface ServiceMap {
    authClient: AuthClient;
  }
}
