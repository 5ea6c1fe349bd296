import { Services } from '../core/services';
import { confirmLeavingUnsaved, mayLeaveEditor } from './leavingEditor';

export function describeUser(): { name: string; imageUrl: string } {
  const { referencesManager, siteLoader } = Services;
  const { name, firstName = '', lastName = '', imageUrl } = globalThis.pageContext?.security?.user ?? {};
  const fullName = String(name || `${firstName} ${lastName}`.trim());
  if (!imageUrl) {
    return { name: fullName, imageUrl: siteLoader.resolveDeploymentUrl('~deployment/img/default-profile-picture.png') };
  }
  const picture = String(imageUrl);
  if (!picture.startsWith('/userpics/')) return { name: fullName, imageUrl: picture };
  const root = globalThis.desktopConfig?.local.websiteUrl ?? referencesManager.resolvePrefixedUrl('~website/');
  return { name: fullName, imageUrl: `${root.replace(/\/$/, '')}${picture}` };
}

export const canLogout = (): boolean => Boolean(globalThis.desktopBridge);

/** Signs out once everything is stored, or when the user leaves all the same. */
export async function logout(): Promise<void> {
  if (!(await mayLeaveEditor())) return;
  const isSaved = await Services.defaultStorageService.saveAllChanges();
  if (!isSaved && !(await confirmLeavingUnsaved('messages/storage/logoutWithUnsavedChanges'))) return;
  void globalThis.desktopBridge?.logout();
}
