import { text } from '../core/texts';
import { type DataItemToken, KnownStorageIdentifiers, type StorageId } from '../storage/storedContent';
import { openAddToFolderDialog } from './addToFolderDialog';
import type { BrowsableList, ListedItem } from './browsableList';
import { shareListItem } from './shareListItem';

const describeStorage = (storage: StorageId) => ({
  storageName: text(`storage/${storage}/name`) || storage,
  storageIcon: text(`storage/${storage}/iconClass`) || `glyphicon glyphicon-storage-${storage}`,
  canUploadToCloud: storage !== KnownStorageIdentifiers.Cloud,
});

/** One entry of a list panel, with what can be done with it. */
export class BrowsableListItemEntry {
  readonly token: DataItemToken;
  name: string;
  folderKey: string | undefined;
  folderName: string | undefined;
  readonly id: ListedItem['id'];
  readonly key: string;
  imageUrl: string | null;
  selected: boolean;
  storageName = '';
  storageIcon = '';
  canUploadToCloud = false;
  readonly loadTooltip = text('messages/loadObjectTooltip');
  readonly canBeDeleted: boolean;
  readonly list: BrowsableList;

  constructor(item: ListedItem, list: BrowsableList) {
    const { token, name, folderKey, folderName, id, key, imageUrl, selected } = item;
    this.token = token;
    this.name = name;
    this.folderKey = folderKey;
    this.folderName = folderName;
    this.id = id;
    this.key = key;
    this.imageUrl = imageUrl;
    this.selected = selected;
    this.list = list;
    this.canBeDeleted = list.dataSource.canDeleteItem?.(token) ?? (token.storage as string) !== 'unsavedStorage';
    Object.assign(this, describeStorage(token.storage));
  }

  toggleSelection = (): void => {
    this.selected = !this.selected;
    this.onSelectionUpdated();
  };

  onSelectionUpdated = (): void => {
    this.list.promoteObjectSelectionChange(this);
    this.list.panel?.selectionUpdated();
  };

  /** A name that was refused gives way to the stored one. */
  nameChanged = (): void =>
    this.list.updateNameByKey(this.key, this.name, () => {
      const [record] = this.list.getItemsByKeys([this.key]);
      if (record) this.name = record.name;
    });

  useThisItem = (): Promise<unknown> => this.list.loadItemByKey(this.key).catch(globalThis.reportAppError);

  askDelete = (): Promise<boolean> => this.list.askDelete([this.key]);

  copyToCloud = async (): Promise<void> => {
    if (await this.list.askForCopyOrMoveToCloud(this.token, this.name)) this.#refreshStorage();
  };

  copyToLocal = async (): Promise<void> => {
    if (await this.list.askForCopyOrMoveToLocal(this.token, this.name)) this.#refreshStorage();
  };

  /** After a move the item is gone from here, and the panel shows the list anew. */
  #refreshStorage(): void {
    const [record] = this.list.getItemsByKeys([this.key]);
    if (record) Object.assign(this, describeStorage(record.storage));
  }

  share = (): Promise<void> => shareListItem(this);

  openAddingToFolderModal = (): void => openAddToFolderDialog(this);
}
