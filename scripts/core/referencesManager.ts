import type { HttpService } from './network/HttpService';
import { Services } from './services';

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
  rendererUrl: string;
  hdriSiteUrl: string;
  fetchProxyUrl: string;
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

const META_NAMES: Record<string, keyof EndpointReferences> = {
  'X-REFERENCE-AUTH': 'authUrl',
  'X-REFERENCE-API': 'apiUrl',
  'X-REFERENCE-FORUM': 'forumUrl',
  'X-REFERENCE-WEBSITE': 'websiteUrl',
  'X-REFERENCE-USER-PROFILE': 'userProfileUrl',
  'X-REFERENCE-APP': 'appUrl',
  'X-REFERENCE-MMF-CALLBACK': 'myMiniFactoryCallbackUrl',
  'X-REFERENCE-LOGIN': 'loginUrl',
  'X-REFERENCE-RENDERER': 'rendererUrl',
  'X-REFERENCE-HDRI-SITE': 'hdriSiteUrl',
  'X-REFERENCE-FETCH-PROXY': 'fetchProxyUrl',
};

/** For pages without reference metas: everything is on the server the page came from. */
const DEFAULTS: EndpointReferences = {
  authUrl: '$server$/auth',
  apiUrl: '$server$/api/editor',
  forumUrl: '$server$/forum',
  websiteUrl: '$server$',
  userProfileUrl: '$server$/myprofile',
  appUrl: '$server$/app',
  myMiniFactoryCallbackUrl: '$server$/app/mmf-callback.html',
  registrationPageUrl: '$server$/forgot-password',
  rendererUrl: 'http://127.0.0.1:57903',
  hdriSiteUrl: '$server$',
  fetchProxyUrl: '$server$',
};

const withSlash = (root: string) => (root.endsWith('/') ? root : `${root}/`);

/** The address up to the "app" of its path; a host that holds the word stays whole. */
function findServerRoot({ origin, pathname }: Pick<Location, 'origin' | 'pathname'>): string {
  const app = pathname.indexOf('app');
  return (origin + (app < 0 ? pathname : pathname.slice(0, app))).replace(/\/$/, '');
}

/** Joins path segments with single slashes between them. */
function joinUrl(parts: readonly string[]): string {
  let url = '';
  for (const part of parts) {
    const next = url.endsWith('/') ? part.replace(/^\//, '') : part;
    if (!next) continue;
    url += url && !url.endsWith('/') && !/^[/?#]/.test(next) ? `/${next}` : next;
  }
  return url;
}

export function createReferencesManager(http: Pick<HttpService, 'getParameterByName'>): ReferencesManager {
  let references: EndpointReferences | undefined;

  function readMetas(): EndpointReferences {
    const record = { ...DEFAULTS };
    for (const { name, content } of document.querySelectorAll('meta')) {
      const field = Object.hasOwn(META_NAMES, name) ? META_NAMES[name] : undefined;
      if (field) record[field] = content;
    }
    return record;
  }

  /** A development page may be pointed at other services by its own address. */
  function applyDevelopmentOverrides(record: EndpointReferences): void {
    if (document.body.dataset['environment'] === 'production') return;
    record.apiUrl = http.getParameterByName('api-url')?.trim() || record.apiUrl;
    record.authUrl = http.getParameterByName('auth-url')?.trim() || record.authUrl;
  }

  function prepareReferences(): Readonly<EndpointReferences> {
    if (references) return references;
    const record = readMetas();
    references = record;
    const root = findServerRoot(location);
    const fields = Object.keys(record) as (keyof EndpointReferences)[];
    for (const field of fields) record[field] = record[field]?.replace('$server$', () => root) ?? '';
    // In order: a field may be written in terms of one above it.
    for (const field of fields) record[field] = resolvePrefixedUrl(record[field] ?? '');
    applyDevelopmentOverrides(record);
    return Object.freeze(record);
  }

  function resolvePrefixedUrl(url: string): string {
    const { apiUrl, authUrl, websiteUrl } = prepareReferences();
    const expanded = url
      .replace('~api/', () => withSlash(apiUrl))
      .replace('~auth/', () => withSlash(authUrl))
      .replace('~website/', () => withSlash(websiteUrl));
    // The running deployment has no root before one is chosen, so it is asked only when named.
    if (!expanded.includes('~currentDeployment/')) return expanded;
    return expanded.replace('~currentDeployment/', () =>
      Services.siteLoader.resolveDeploymentUrl('~currentDeployment/'),
    );
  }

  return {
    prepareReferences,
    getReferences: prepareReferences,
    resolvePrefixedUrl,
    resolvePrefixedUrlWithParameters(template, values) {
      const filled = template.replace(/\{(\w+)\}/g, (_, name: string) => encodeURIComponent(String(values[name])));
      return resolvePrefixedUrl(filled);
    },
    resolveReference(name) {
      const record = prepareReferences();
      const field = `${name}Url`;
      return Object.hasOwn(record, field) ? (record[field as keyof EndpointReferences] ?? '') : '';
    },
    buildFullUrl(pieces, ...values) {
      const parts = pieces.flatMap((piece, index) =>
        index < values.length ? [piece, String(values[index])] : [piece],
      );
      return resolvePrefixedUrl(joinUrl(parts));
    },
  };
}

Services.addFactory('referencesManager', ['HttpService', createReferencesManager]);
