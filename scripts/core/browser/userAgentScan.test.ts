import { expect, test } from 'vitest';
import { scanUserAgentCapabilities } from './userAgentScan';

const WEBKIT = 'AppleWebKit/537.36 (KHTML, like Gecko)';

test.each([
  [
    'Mozilla/5.0 (Windows NT 10.0; Win64; x64) WEBKIT Chrome/120.0.0.0 Safari/537.36',
    'chrome 120.0.0.0',
    'Windows 10.0',
    false,
  ],
  ['Mozilla/5.0 (Windows NT 10.0) WEBKIT Chrome/120.0 Safari/537.36 OPR/106.0', 'opr 106.0', 'Windows 10.0', false],
  ['Mozilla/5.0 (Windows NT 10.0) WEBKIT Chrome/120.0 Safari/537.36 Edg/120.0', 'chrome 120.0', 'Windows 10.0', false],
  ['Mozilla/5.0 (Linux; Android 14) WEBKIT Chrome/120.0 Mobile Safari/537.36', 'chrome 120.0', 'Linux ', true],
  [
    'Mozilla/5.0 (iPhone; CPU iPhone OS 17_1 like Mac OS X) WEBKIT Mobile/15E148 Safari/604.1',
    'safari 604.1',
    'iOS 17.1',
    true,
  ],
  [
    'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) WEBKIT Version/17 Safari/605',
    'safari 605',
    'Mac OS X 10.15',
    false,
  ],
  ['curl', 'unknown unknown', 'unknown unknown', false],
])('%s', (text, browser, system, mobile) => {
  const scan = scanUserAgentCapabilities(text.replace('WEBKIT', WEBKIT));
  expect(Object.values(scan.getBrowserVersion()).join(' ')).toBe(browser);
  expect(Object.values(scan.getOSVersion()).join(' ')).toBe(system);
  expect([scan.isMobile(), scan.isCrawler()]).toEqual([mobile, false]);
});

test('knows crawlers', () => {
  const scan = scanUserAgentCapabilities('Googlebot/2.1 (+http://www.google.com/bot.html)');
  expect(scan.getCrawlerStatus()).toEqual({ id: 'Googlebot', name: 'Google', isCrawler: true });
});
