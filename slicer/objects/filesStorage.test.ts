import 'fake-indexeddb/auto';
import { forceCloseDatabase } from 'fake-indexeddb';
import { expect, test, vi } from 'vitest';
import { filesStorage } from './filesStorage';

test('a full disk is named, and once there is room again the files are taken', async () => {
  const database = await filesStorage.open();
  // Its types ask for the class in place of a database.
  Reflect.apply(forceCloseDatabase, undefined, [database]);
  await new Promise((resolve) => setTimeout(resolve));
  const open = vi.spyOn(indexedDB, 'open').mockImplementationOnce(() => {
    const request = { error: new DOMException('', 'QuotaExceededError'), onerror: () => {} };
    queueMicrotask(() => request.onerror());
    return request as unknown as IDBOpenDBRequest;
  });
  await expect(filesStorage.ls()).rejects.toThrow('The disk is full.');
  open.mockRestore();
  await filesStorage.write({ id: 'gear', files: {}, error: null });
  expect(await filesStorage.ls()).toEqual(['gear']);
});
