import { withTheme } from './siteAddress';

type ShellMessage = 'save-and-quit' | 'open-url-params' | 'mmf-auth';

/** What the desktop program does for its page. Each request answers once that is done, or fails as it did. */
export interface DesktopBridge {
  openExternal(url: string): Promise<unknown>;
  /** The answer ends the listening. */
  addShellMessageListener(channel: ShellMessage, listener: (event: Event, ...values: unknown[]) => void): () => void;
  logout(): Promise<unknown>;
  quit(): Promise<unknown>;
  start_renderer(): Promise<unknown>;
  stop_renderer(): Promise<unknown>;
  log_error(text: string): Promise<unknown>;
  /** False when the user chose no place for the file. */
  save(bytes: Uint8Array, fileName: string): Promise<unknown>;
  copy_to_clipboard(text: string): Promise<unknown>;
}

declare global {
  /** Both are missing in a plain browser. */
  var desktopBridge: DesktopBridge | undefined;
  var desktopConfig: { websiteUrl: string; local: { websiteUrl: string } } | undefined;
}

/** On the desktop, the editor's own address of the web site works nowhere else. */
export function toOutsideAddress(url: string): string {
  const { local, websiteUrl } = globalThis.desktopConfig ?? {};
  return local && websiteUrl ? url.replace(local.websiteUrl, websiteUrl) : url;
}

/** Opens a page outside the editor: in the system's browser on the desktop, else in a new window. */
export function openOutside(url: string): void {
  if (globalThis.desktopBridge) void globalThis.desktopBridge.openExternal(toOutsideAddress(url));
  else globalThis.open(url, '_blank', 'noopener');
}

/** Opens a page of the web site in the editor's theme; one that is shared with others is opened plainly. */
export const openSite = (url: string): void => openOutside(withTheme(url));
