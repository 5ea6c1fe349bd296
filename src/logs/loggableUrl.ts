const SIGN_IN_PATH = /(\/desktop\/use-token\/)[^/?#\s]+\/[^/?#\s]+/g;

/** The address as a log may hold it: no query, no session token and no user id. */
export function loggableUrl(url: string): string {
  if (/^corvane:/i.test(url)) return 'corvane://…';
  return url.replace(/[?#].*$/s, '').replace(SIGN_IN_PATH, '$1…/…');
}
