import { Services } from '../core/services';

/** One folder of the user's saved objects. Items name it by its key. */
export interface FolderRecord {
  id: string;
  key: string;
  name: string;
}

const FOLDERS = '~api/my/folders';

const request = () => {
  const { authClient: auth, referencesManager } = Services;
  return {
    options: { auth, useRetry: true },
    userId: globalThis.pageContext?.security?.user?.id,
    resolve: (path: string) => referencesManager.resolvePrefixedUrl(`${FOLDERS}${path}`),
  };
};

const isFolder = (value: unknown): value is FolderRecord =>
  typeof value === 'object' && value !== null && 'key' in value && 'name' in value;

/** Without an answer there are no folders: lists and dialogs open all the same. */
export async function loadFolders(): Promise<FolderRecord[]> {
  const { HttpService, blockingService } = Services;
  const { resolve, options } = request();
  await blockingService.block('Loading...');
  try {
    const answer = await HttpService.getJSON(resolve(''), options);
    return Array.isArray(answer) ? answer.filter(isFolder) : [];
  } catch (error) {
    globalThis.reportAppError(error);
    return [];
  } finally {
    blockingService.unblock();
  }
}

export async function createFolder(name: string): Promise<FolderRecord> {
  const { resolve, options, userId } = request();
  const body = { name, key: String(Date.now()), user: userId };
  const answer = (await Services.HttpService.postJSON(resolve(''), body, options)) as { entity?: unknown } | null;
  if (!isFolder(answer?.entity)) throw new Error(`The service did not answer with the new folder "${name}".`);
  return answer.entity;
}

export function renameFolder(key: string, name: string): Promise<unknown> {
  const { resolve, options, userId } = request();
  return Services.HttpService.putJSON(resolve('/rename'), { name, key, user: userId }, options);
}

export function deleteFolder(folderId: string, savedObjectsIds: readonly unknown[]): Promise<unknown> {
  const { resolve, options, userId } = request();
  return Services.HttpService.postJSON(resolve('/delete'), { folderId, savedObjectsIds, userId }, options);
}

type FolderMessage =
  'createdFolderSuccessfully' | 'updatedFolderSuccessfully' | 'failedFolderAction' | 'selectFolderAlert';

/** Shows how an action on folders ended. */
export function tellAboutFolders(message: FolderMessage): void {
  const { localizationService, notificationsManager } = Services;
  const text = localizationService.tryResolveString(`messages/manageFoldersAlerts/${message}`);
  if (message === 'failedFolderAction' || message === 'selectFolderAlert') notificationsManager.error(text);
  else notificationsManager.success(text);
}

/** Runs an action on folders behind a notice; true when it succeeded. */
export async function runFolderAction(notice: string, action: () => Promise<void>): Promise<boolean> {
  const { blockingService } = Services;
  await blockingService.block(notice);
  try {
    await action();
    return true;
  } catch (error) {
    globalThis.reportAppError(error);
    return false;
  } finally {
    blockingService.unblock();
  }
}
