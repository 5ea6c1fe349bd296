import { runActivity } from './activity/storageActivity';
import type { NamedItemRecord, StorageActivity } from './contentStorage';
import type { ContentStorageEntry } from './contentStorageEntry';
import type { NamedDataItem, NamedDataItemsCollection } from './defaultStorageService';
import { DataItemToken, KnownSecurityScopes, KnownStorageIdentifiers, type StorageId } from './storedContent';

export interface NamedItemsHost {
  visibleEntries(): ContentStorageEntry[];
  entryOf(storage: StorageId): ContentStorageEntry;
  openActivity(): StorageActivity;
  defaultNameOf(itemType: string): string;
}

type ItemFields = Pick<NamedItemRecord, 'id' | 'key' | 'name'> & { content?: Record<string, unknown> };

const sameItem = (token: DataItemToken) => (item: NamedDataItem) => item.token.equals(token);

const byName = (one: NamedDataItem, other: NamedDataItem) =>
  one.name.localeCompare(other.name) || String(one.key).localeCompare(String(other.key));

export function createNamedItemsCollection(
  host: NamedItemsHost,
  contentScopeToken: string,
  itemsTypeId: string,
): NamedDataItemsCollection {
  let items: NamedDataItem[] | undefined;
  let loading: Promise<NamedDataItem[]> | undefined;

  const makeItem = (storage: StorageId, { id, name, key, content = {} }: ItemFields): NamedDataItem => ({
    storage,
    id,
    scope: contentScopeToken,
    name,
    key,
    content,
    token: new DataItemToken(storage, KnownSecurityScopes.Personal, id),
  });

  function replaceItem(item: NamedDataItem): void {
    if (!items) return;
    items = [...items.filter((other) => !other.token.equals(item.token)), item].sort(byName);
  }

  const perform = <Result>(operation: (activity: StorageActivity) => Promise<Result>) =>
    runActivity(host.openActivity(), operation);

  const implementationOf = (storage: StorageId) => host.entryOf(storage).implementation;

  const collection: NamedDataItemsCollection = {
    contentScopeToken,
    itemsTypeId,
    isItemsLoaded: () => items !== undefined,
    async getItems() {
      if (items) return items;
      loading ??= collection.loadItems(itemsTypeId).finally(() => {
        loading = undefined;
      });
      items = await loading;
      return items;
    },
    async getItemByToken(token) {
      const found = (await collection.getItems()).find(sameItem(token));
      if (!found) throw new Error('No such item');
      return found;
    },
    async loadItems(itemType = itemsTypeId) {
      const loaded: NamedDataItem[] = [];
      for (const { id, implementation } of host.visibleEntries()) {
        const records = await implementation.getToolOrComponentNamedItemsList(contentScopeToken, itemType);
        loaded.push(...records.map((record) => makeItem(id, record)));
      }
      return loaded.sort(byName);
    },
    async addNewItem(
      content = {},
      name = host.defaultNameOf(itemsTypeId),
      storage: StorageId = KnownStorageIdentifiers.Cloud,
    ) {
      const request = { key: Date.now(), name, scope: contentScopeToken, content };
      const record = await perform((activity) =>
        implementationOf(storage).addToolOrComponentNamedItem(request, activity),
      );
      const item = makeItem(storage, record);
      replaceItem(item);
      return item;
    },
    async updateItemByToken(token, content, newName = '') {
      const item = await collection.getItemByToken(token);
      const name = newName.trim() || item.name;
      const { id, key } = item;
      const request = { id, key, scope: contentScopeToken, content, name, newName: name };
      await perform((activity) =>
        implementationOf(token.storage).updateToolOrComponentNamedItemContent(request, activity),
      );
      const updated = makeItem(token.storage, { id, key, name, content: structuredClone(content) });
      Object.assign(item, { name, content: updated.content });
      replaceItem(updated);
      return updated;
    },
    async renameItemByToken(token, newName) {
      const item = await collection.getItemByToken(token);
      const name = newName.trim();
      if (!name || name === item.name) return item;
      const request = { scope: contentScopeToken, id: item.id, newName: name };
      try {
        await perform((activity) => implementationOf(token.storage).renameToolOrComponentNamedItem(request, activity));
      } catch {
        return undefined;
      }
      item.name = name;
      items?.sort(byName);
      return item;
    },
    async deleteItemByToken(token) {
      const request = { contentScopeId: contentScopeToken, id: token.id };
      await perform((activity) =>
        implementationOf(token.storage).deleteToolOrComponentNamedItemById(request, activity),
      );
      items = items?.filter((item) => !item.token.equals(token));
    },
    async reloadItemByToken(token) {
      const record = await implementationOf(token.storage).loadToolOrComponentNamedItemById(
        token.id,
        contentScopeToken,
      );
      if (!record) throw new Error('No such item');
      if (record.scope !== contentScopeToken) throw new Error('Item not found in the collection being examined');
      const item = makeItem(token.storage, { ...record, id: token.id });
      replaceItem(item);
      return item;
    },
  };
  return collection;
}
