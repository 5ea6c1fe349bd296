// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { createReferencesManager } from './referencesManager';

/**
 * Builds a new manager for each call, because a manager keeps the references it read first. The
 * api-url parameter has spaces around it to show that they are trimmed.
 */
function openPage(address: string, metas: Record<string, string>, environment = 'production') {
  vi.stubGlobal('location', new URL(address));
  document.head.innerHTML = Object.entries(metas)
    .map(([name, content]) => `<meta name="${name}" content="${content}">`)
    .join('');
  document.body.dataset['environment'] = environment;
  return createReferencesManager({ getParameterByName: (name) => (name === 'api-url' ? ' http://dev/api ' : null) });
}

// Takes back the stubbed location; the head and the environment are overwritten by the next
// openPage.
beforeEach(() => vi.unstubAllGlobals());

test('reads the roots of the page, each in terms of those above it', () => {
  const manager = openPage('http://myapp.example/app/?x=1', {
    'X-REFERENCE-API': '$server$/api',
    'X-REFERENCE-WEBSITE': 'http://site',
    'X-REFERENCE-USER-PROFILE': '~website/myprofile',
  });
  expect(manager.getReferences()).toMatchObject({
    apiUrl: 'http://myapp.example/api',
    appUrl: 'http://myapp.example/app',
    websiteUrl: 'http://site',
    userProfileUrl: 'http://site/myprofile',
  });
  expect(manager.resolveReference('userProfile')).toBe('http://site/myprofile');
  // One "~api/" is expanded, the first; a second stays as text.
  expect(manager.resolvePrefixedUrl('~api/a/~api/b')).toBe('http://myapp.example/api/a/~api/b');
  // The slash in the id becomes %2F and so stays within its segment.
  expect(manager.resolvePrefixedUrlWithParameters('~api/{id}?q={text}', { id: 'a/b', text: '$& c' })).toBe(
    'http://myapp.example/api/a%2Fb?q=%24%26%20c',
  );
});

test('a development page may name its own services, another may not', () => {
  const metas = { 'X-REFERENCE-API': 'http://api' };
  expect(openPage('http://here/', metas).getReferences().apiUrl).toBe('http://api');
  expect(openPage('http://here/', metas, 'local').getReferences().apiUrl).toBe('http://dev/api');
});

test('joins path segments with single slashes', () => {
  const { buildFullUrl } = openPage('http://here/', { 'X-REFERENCE-API': 'http://api' });
  expect(buildFullUrl`~api/${'usage'}/${'event'}`).toBe('http://api/usage/event');
  // A missing slash is put in between "a" and "x".
  expect(buildFullUrl`a${'x'}`).toBe('a/x');
  // Of two slashes that meet one is dropped, and a query is joined without one.
  expect(buildFullUrl`a/${'/x'}${'?q=1'}`).toBe('a/x?q=1');
});
