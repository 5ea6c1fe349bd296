import type { Configuration } from '../configuration';

/** The editor's own address, and that of the user's projects on this computer. */
export const EDITOR_URL = 'http://localhost:57901';
export const LOCAL_BACK_END_URL = 'http://localhost:57902';
export const EDITOR_PORT = 57901;
export const LOCAL_BACK_END_PORT = 57902;

/** Where new versions are announced. */
export const UPDATE_SITE_URL = 'http://localhost:57900';

const originOf = (url: string) => (URL.canParse(url) ? new URL(url).origin : '');

/** The origins of the maker's services: they learn who is signed in, and their pages may hand files over. */
export function serviceOrigins({ websiteUrl, apiUrl, authUrl }: Configuration): string[] {
  return [...new Set([websiteUrl, apiUrl, authUrl].map(originOf).filter(Boolean))];
}
