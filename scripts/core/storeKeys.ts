import { Services } from './services';

/** Some browsers share keys between the stores of a database; there each store marks its own. */
const keysAreShared = () => Services.siteLoader.peekForIndexedDbSupportAspect('globally-shared-keys');

export function encodeKey(store: string, key: IDBValidKey): IDBValidKey {
  if (key === undefined || key === null || !keysAreShared()) return key;
  if (typeof key === 'string') return key.indexOf('/') > 0 ? key : `${store}/string/${key}`;
  if (typeof key === 'number') return `${store}/number/${key}`;
  return `${store}/json/${JSON.stringify(key)}`;
}

export function decodeKey(store: string, key: IDBValidKey): IDBValidKey {
  if (typeof key !== 'string' || !keysAreShared()) return key;
  const [owner, kind, text, ...more] = key.split('/');
  if (owner !== store || text === undefined || more.length > 0) return key;
  if (kind === 'number') return Number.parseInt(text, 10);
  if (kind === 'string') return text;
  return kind === 'json' ? JSON.parse(text) : key;
}
