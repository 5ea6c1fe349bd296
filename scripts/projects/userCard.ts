import { Services } from '../core/services';
import { withTheme } from '../core/siteAddress';
import { confirmLeavingUnsaved, mayLeaveEditor } from './leavingEditor';

interface DesktopBridge {
  openExternal(url: string): void;
  logout(): void;
  copy_to_clipboard(text: string): Promise<void>;
}

interface DesktopConfig {
  websiteUrl: string;
  local: { websiteUrl: string };
}

const readGlobal = <Value>(name: string) => Reflect.get(globalThis, name) as Value | undefined;

/** The way into the desktop program; nothing in a plain browser. */
export const getDesktopBridge = () => readGlobal<DesktopBridge>('desktopBridge');
const config = () => readGlobal<DesktopConfig>('desktopConfig');

/** On the desktop, the editor's own address of the web site works nowhere else. */
export function toOutsideAddress(url: string): string {
  const { local, websiteUrl } = config() ?? {};
  return local && websiteUrl ? url.replace(local.websiteUrl, websiteUrl) : url;
}

/** Opens a page outside the editor: in the system's browser on the desktop, else in a new window. */
export function openOutside(url: string): void {
  const desktop = getDesktopBridge();
  if (desktop) desktop.openExternal(toOutsideAddress(url));
  else globalThis.open(url, '_blank', 'noopener');
}

/** Opens a page of the web site in the editor's theme; one that is shared with others is opened plainly. */
export const openSite = (url: string): void => openOutside(withTheme(url));

export function describeUser(): { name: string; imageUrl: string } {
  const { referencesManager, siteLoader } = Services;
  const { name, firstName = '', lastName = '', imageUrl } = globalThis.pageContext?.security?.user ?? {};
  const fullName = String(name || `${firstName} ${lastName}`.trim());
  if (!imageUrl) {
    return { name: fullName, imageUrl: siteLoader.resolveDeploymentUrl('~deployment/img/default-profile-picture.png') };
  }
  const picture = String(imageUrl);
  if (!picture.startsWith('/userpics/')) return { name: fullName, imageUrl: picture };
  const root = config()?.local.websiteUrl ?? referencesManager.resolvePrefixedUrl('~website/');
  return { name: fullName, imageUrl: `${root.replace(/\/$/, '')}${picture}` };
}

export const canLogout = (): boolean => Boolean(getDesktopBridge());

/** Signs out once everything is stored, or when the user leaves all the same. */
export async function logout(): Promise<void> {
  if (!(await mayLeaveEditor())) return;
  const isSaved = await Services.defaultStorageService.saveAllChanges();
  if (!isSaved && !(await confirmLeavingUnsaved('messages/storage/logoutWithUnsavedChanges'))) return;
  getDesktopBridge()?.logout();
}
