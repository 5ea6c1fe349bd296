import { expect, test } from 'vitest';
import { hideTokens } from './hideTokens';

test.each([
  ['an address', 'GET /a?q=1&access_token=secret&b=2'],
  ['a header', JSON.stringify({ Authorization: 'Bearer secret' })],
  [
    'an answer',
    JSON.stringify({ apiToken: { access_token: 'secret', token: 'secret' }, desktopSession: 'secret', name: 'Ann' }),
  ],
  ['an answer that was written as a text', JSON.stringify({ body: JSON.stringify({ access_token: 'secret' }) })],
])('no token is left in %s, and all the rest is', (_, text) => {
  expect(hideTokens(text)).toBe(text.replaceAll('secret', '…'));
});
