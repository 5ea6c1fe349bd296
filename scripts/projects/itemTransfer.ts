import { Services } from '../core/services';
import { type DataItemToken, KnownStorageIdentifiers, type StorageId } from '../storage/storedContent';
import type { BrowsableList } from './browsableList';
import { startLongOperation } from './longOperations';

/** Copies an item to another storage, or moves it: the original then goes once the copy is stored. */
export async function transferItem(
  list: BrowsableList,
  token: DataItemToken,
  name: string,
  target: StorageId,
): Promise<boolean> {
  const { localizationService, notificationsManager, dialogsHelper } = Services;
  const { dataSource, settings } = list;
  const word = target === KnownStorageIdentifiers.Cloud ? 'Cloud' : 'Local';
  const fill = (template: string) => localizationService.tryResolveTemplateString(template, { name });
  if (!dataSource.copyToStorage) {
    notificationsManager.warning('Copy operation is not implemented yet!');
    return false;
  }
  if (token.storage === target) {
    notificationsManager.info(fill(settings[`itemAlreadyStoredIn${word}Template`]));
    return false;
  }
  const record = list.getItemReferenceByToken(token);
  if (!record) {
    globalThis.reportAppWarning(`Item is not found: ${name}`);
    return false;
  }
  const choice = await dialogsHelper.makeChoice<'copy' | 'move'>({
    message: fill(settings[`copyOrMoveConfirmationTemplateTo${word}`]),
    showDefaultCancel: true,
    choices: [
      { value: 'copy', text: localizationService.tryResolveString(`buttons/copyTo${word}`), isDefaultOption: true },
      { value: 'move', text: localizationService.tryResolveString(`buttons/moveTo${word}`) },
    ],
  });
  if (!choice) return false;
  const operation = await startLongOperation(fill(settings[`${choice}To${word}MessageTemplate`]));
  try {
    const copy = await dataSource.copyToStorage(token, target, operation);
    if (!copy) {
      operation.markAsCanceled(fill(settings[`itemTransferTo${word}Canceled`]));
      return false;
    }
    list.addRecord(copy);
    if (choice === 'move') {
      await dataSource.deleteItemsByTokens([record.token]);
      list.forget([record.token.toString()]);
    }
    operation.markAsCompleted(fill(settings[`transferItemTo${word}CompletedSuccessfully`]));
    list.updateListUIIfVisible();
    return true;
  } catch (error) {
    globalThis.reportAppError(error);
    operation.markAsCanceled(fill(settings[`itemTransferTo${word}Failed`]));
    return false;
  }
}
