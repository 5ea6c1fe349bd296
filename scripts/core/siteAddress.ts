/** The web site's pages take the editor's theme from their address. */
export function withTheme(address: string): string {
  const themed = new URL(address, location.href);
  themed.searchParams.set('theme', document.body.classList.contains('dark-mode') ? 'dark' : 'light');
  return themed.href;
}

export const isOnThisComputer = (address: string): boolean =>
  ['localhost', '127.0.0.1'].includes(new URL(address, location.href).hostname);
