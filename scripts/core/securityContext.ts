export interface UserUIDetails {
  authenticated: boolean;
  name: string;
  hasAvatar: boolean;
  avatarUrl: string | undefined;
}

export interface UserInfoForBugReports {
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

declare module './services' {
  interface ServiceMap {
    securityContext: SecurityContext;
  }
}

declare module './root' {
  interface RootMembers {
    Security: SecurityContext;
  }
}

declare global {
  var getUserInfoForBugReports: (() => UserInfoForBugReports) | undefined;
}
