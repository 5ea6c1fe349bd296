/** The web site's pages take the editor's theme from their address. */
export function withTheme(address: string): string {
  const themed = new URL(address, location.href);
  themed.searchParams.set('theme', document.body.classList.contains('dark-mode') ? 'dark' : 'light');
  return themed.href;
}
