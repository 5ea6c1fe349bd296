import { Services } from './services';

/** The web site's pages take the editor's theme from their address; other addresses stay as they are. */
export function withTheme(address: string): string {
  const { websiteUrl } = Services.referencesManager.getReferences();
  if (!address.startsWith(websiteUrl)) return address;
  const themed = new URL(address, location.href);
  themed.searchParams.set('theme', document.body.classList.contains('dark-mode') ? 'dark' : 'light');
  return themed.href;
}
