/** The roots of everything outside the page that the editor talks to. */
export interface EndpointReferences {
  authUrl: string;
  apiUrl: string;
  forumUrl: string;
  websiteUrl: string;
  userProfileUrl: string;
  appUrl: string;
  myMiniFactoryCallbackUrl: string;
  registrationPageUrl: string;
  loginUrl?: string;
}

export interface ReferencesManager {
  prepareReferences(): Readonly<EndpointReferences>;
  getReferences(): Readonly<EndpointReferences>;
  /** Expands "~api/", "~auth/", "~website/" and "~currentDeployment/". */
  resolvePrefixedUrl(url: string): string;
  /** As `resolvePrefixedUrl`, with every `{name}` filled from the values, percent-encoded. */
  resolvePrefixedUrlWithParameters(template: string, values: Readonly<Record<string, unknown>>): string;
  /** The address behind a name such as "userProfile"; an empty text when there is none. */
  resolveReference(name: string): string;
  /** A template tag: joins path segments and expands the prefix. */
  buildFullUrl(pieces: readonly string[], ...values: unknown[]): string;
}

declare module './services' {
  interface ServiceMap {
    referencesManager: ReferencesManager;
  }
}
