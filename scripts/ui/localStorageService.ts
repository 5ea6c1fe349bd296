import { Services } from '../core/services';
import { StorageCache } from './storageCache';

type Stored = (value: unknown) => void;
type Failed = (error: unknown, key: string, value?: unknown) => void;

const ITEMS = 'corvane_websql_db';
const POPOVERS = 'corvane_popoverstate_db';
const COMPONENTS = 'corvane_popoverstate_db_components';

/** Small states of the interface, kept from one run of the editor to the next. */
interface LocalStorageService {
  readonly storageImplementation: StorageCache;
  /** While true, nothing is written. */
  disableStorage: boolean;
  setItemByDbName(database: string, key: string, value: unknown, done?: Stored, failed?: Failed): void;
  /** Answers the value, or hands it to the callback. */
  getItemByDbName(database: string, key: string, callback?: Stored, failed?: Failed): unknown;
  removeItemByDbName(database: string, key: string, callback?: () => void, failed?: Failed): void;
  setItem(key: string, value: unknown, done?: Stored, failed?: Failed): void;
  getItem(key: string, callback?: Stored, failed?: Failed): unknown;
  setPopoverState(key: string, value: unknown, done?: Stored, failed?: Failed): void;
  getPopoverState(key: string, callback?: Stored, failed?: Failed): unknown;
  setComponentState(key: string, value: unknown, done?: Stored, failed?: Failed): void;
  getComponentState(key: string, callback?: Stored, failed?: Failed): unknown;
  getAvailableSpace(): number;
  getPopoverInfoKeys(): string[];
}

declare module '../core/services' {
  interface ServiceMap {
    localStorageService: LocalStorageService;
  }
}

const nameOf = (database: string, key: string) => (database ? `${database}_${key}` : key);

function createLocalStorage(): LocalStorageService {
  const cache = new StorageCache('popoverInfoDb');
  const service: LocalStorageService = {
    storageImplementation: cache,
    disableStorage: false,
    setItemByDbName(database, key, value, done, failed) {
      if (service.disableStorage) return;
      try {
        cache.put(nameOf(database, key), value);
        done?.(value);
      } catch (error) {
        failed?.(error, key, value);
      }
    },
    getItemByDbName(database, key, callback, failed) {
      try {
        const value = cache.get(nameOf(database, key));
        if (!callback) return value;
        callback(value);
      } catch (error) {
        globalThis.reportAppError(error);
        failed?.(error, key);
      }
      return undefined;
    },
    removeItemByDbName(database, key, callback, failed) {
      try {
        cache.remove(nameOf(database, key));
        callback?.();
      } catch (error) {
        globalThis.reportAppError(error);
        failed?.(error, key);
      }
    },
    setItem: (...args) => service.setItemByDbName(ITEMS, ...args),
    getItem: (...args) => service.getItemByDbName(ITEMS, ...args),
    setPopoverState: (...args) => service.setItemByDbName(POPOVERS, ...args),
    getPopoverState: (...args) => service.getItemByDbName(POPOVERS, ...args),
    setComponentState: (...args) => service.setItemByDbName(COMPONENTS, ...args),
    getComponentState: (...args) => service.getItemByDbName(COMPONENTS, ...args),
    getAvailableSpace: () => cache.getAvailableSpace(),
    getPopoverInfoKeys: () => cache.keys().filter((key) => !key.includes('component') && !key.includes(ITEMS)),
  };
  return service;
}

Services.addFactory('localStorageService', createLocalStorage);
