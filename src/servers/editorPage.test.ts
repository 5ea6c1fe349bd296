import { expect, test } from 'vitest';
import { fillEditorPage } from './editorPage';

test('a name that looks like a marker of the page stays as it is', () => {
  const options = { websiteUrl: 'http://site', apiUrl: 'api', deploymentId: '1', pageContext: '~website $api$' };
  expect(fillEditorPage('~website {{ pageContextAsJSON() | safe }}', options)).toBe('http://site "~website $api$"');
});
