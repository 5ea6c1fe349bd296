export interface BrowserVersion {
  engine: string;
  version: string;
}

export interface OSVersion {
  productId: string;
  productVersion: string;
}

export interface CrawlerStatus {
  id: string;
  name: string;
  isCrawler: boolean;
}

export interface UserAgentScan {
  getBrowserVersion(): BrowserVersion;
  getOSVersion(): OSVersion;
  getCrawlerStatus(): CrawlerStatus;
  isCrawler(): boolean;
  isMobile(): boolean;
}

export const UnknownBrowserVersion: BrowserVersion = Object.freeze({ engine: 'unknown', version: 'unknown' });
export const UnknownOSVersion: OSVersion = Object.freeze({ productId: 'unknown', productVersion: 'unknown' });

export const BrowserVersions = {
  Firefox: 'firefox',
  Chrome: 'chrome',
  Edge: 'edge',
  InternetExplorer: 'ie',
  Safari: 'safari',
  FxiOS: 'fxios',
  CriOS: 'crios',
  Opera: 'opr',
  Yandex: 'yabrowser',
  Maxthon: 'maxthon',
} as const;

/** Browsers name their relatives as well, so the most particular one is looked for first. */
const ENGINE_PREFERENCE = [
  'opr',
  'maxthon',
  'yabrowser',
  'ie',
  'edge',
  'crios',
  'fxios',
  'firefox',
  'chrome',
  'safari',
];

const CRAWLERS: [name: string, token: string][] = [
  ['Google', 'Googlebot'],
  ['MSN', 'msnbot'],
  ['Rambler', 'Rambler'],
  ['Yahoo', 'Yahoo'],
  ['AbachoBOT', 'AbachoBOT'],
  ['accoona', 'Accoona'],
  ['AcoiRobot', 'AcoiRobot'],
  ['ASPSeek', 'ASPSeek'],
  ['CrocCrawler', 'CrocCrawler'],
  ['Dumbot', 'Dumbot'],
  ['FAST-WebCrawler', 'FAST-WebCrawler'],
  ['GeonaBot', 'GeonaBot'],
  ['Gigabot', 'Gigabot'],
  ['Lycos spider', 'Lycos'],
  ['MSRBOT', 'MSRBOT'],
  ['Altavista robot', 'Scooter'],
  ['AltaVista robot', 'Altavista'],
  ['ID-Search Bot', 'IDBot'],
  ['eStyle Bot', 'eStyle'],
  ['Scrubby robot', 'Scrubby'],
  ['Facebook', 'facebookexternalhit'],
];

type VersionRule = 'last word' | 'dotted number' | 'none';

const OS_RULES: [productId: string, token: string, version: VersionRule][] = [
  ['Windows', 'windows nt', 'last word'],
  ['Linux', 'linux', 'none'],
  ['iOS', 'apple-ipad', 'dotted number'],
  ['iOS', 'apple-iphone', 'dotted number'],
  ['iOS', 'apple-phone', 'dotted number'],
  ['iOS', 'apple-ipod', 'dotted number'],
  ['iOS', 'iphone os', 'dotted number'],
  ['iOS', 'like mac os x', 'dotted number'],
  ['Mac OS X', 'mac os x', 'last word'],
  ['Android', 'android', 'last word'],
];

function findMarkers(text: string): BrowserVersion[] {
  return text.split(/[\s(),;]+/).flatMap((piece) => {
    const [engine, version] = piece.split('/');
    return engine && version ? [{ engine, version }] : [];
  });
}

function findBrowser(markers: BrowserVersion[]): BrowserVersion {
  for (const engine of ENGINE_PREFERENCE) {
    const marker = markers.find((marker) => marker.engine === engine);
    if (marker) return marker;
  }
  return UnknownBrowserVersion;
}

function readVersion(segment: string, rule: VersionRule): string {
  if (rule === 'none') return '';
  const version = rule === 'last word' ? segment.trim().split(' ').at(-1) : /\d+(?:[._]\d+)+/.exec(segment)?.[0];
  return (version ?? 'unknown').replaceAll('_', '.').split('.').slice(0, 2).join('.');
}

function findSystem(text: string): OSVersion {
  for (const segment of text.split(/[();]+/)) {
    const rule = OS_RULES.find(([, token]) => segment.includes(token));
    if (rule) return { productId: rule[0], productVersion: readVersion(segment, rule[2]) };
  }
  return UnknownOSVersion;
}

function findCrawler(text: string): CrawlerStatus {
  const crawler = CRAWLERS.find(([, token]) => text.includes(token.toLowerCase()));
  return crawler
    ? { id: crawler[1], name: crawler[0], isCrawler: true }
    : { id: 'none', name: 'None', isCrawler: false };
}

/** Reads browser, system, crawler and kind of device out of a user-agent text. */
export function scanUserAgentCapabilities(userAgent: string): UserAgentScan {
  const text = userAgent.toLowerCase();
  const markers = findMarkers(text);
  const browser = findBrowser(markers);
  const system = findSystem(text);
  const crawler = findCrawler(text);
  const mobileEngines = new Set(['mobile', 'frios', 'crios']);
  const mobile = text.includes('mob') || markers.some(({ engine }) => mobileEngines.has(engine));
  return {
    getBrowserVersion: () => browser,
    getOSVersion: () => system,
    getCrawlerStatus: () => crawler,
    isCrawler: () => crawler.isCrawler,
    isMobile: () => mobile,
  };
}
