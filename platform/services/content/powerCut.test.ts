import path from 'node:path';
import { Readable } from 'node:stream';
import { expect, test } from 'vitest';
import { ContentStore } from './contentStore';
import type { Disk } from './disk';
import { FileStore } from './fileStore';
import { readMetadata } from './metadata';
import { Transactions } from './transactions';

type Operation = ['write', string, Buffer] | ['flush', string] | ['rename', string, string] | ['remove', string];

/** A disk in memory that remembers what was done with it and forgets, in a power cut, what was not flushed. */
class MemoryDisk implements Disk {
  readonly files = new Map<string, { bytes: Buffer; flushed: boolean }>();
  readonly operations: Operation[] = [];
  /** In bytes. A new name takes some of it, too, and its folder keeps that. */
  room = Number.POSITIVE_INFINITY;

  static after(operations: readonly Operation[]): MemoryDisk {
    const disk = new MemoryDisk();
    for (const operation of operations) disk.#do(operation);
    for (const file of disk.files.values()) if (!file.flushed) file.bytes = Buffer.alloc(0);
    return disk;
  }

  #do(operation: Operation) {
    this.operations.push(operation);
    const [kind, name, argument] = operation;
    const file = this.files.get(name);
    const needed = kind === 'write' ? argument.length : kind === 'rename' && !this.files.has(argument) ? 100 : 0;
    if (needed > this.room) throw Object.assign(new Error('no space left'), { code: 'ENOSPC' });
    this.room += (kind === 'remove' && file ? file.bytes.length : 0) - needed;
    if (kind === 'write') this.files.set(name, { bytes: argument, flushed: false });
    if (kind === 'flush' && file) file.flushed = true;
    if (kind === 'remove') this.files.delete(name);
    if (kind === 'rename') {
      if (!file) throw new Error(`${name} is missing.`);
      this.files.set(argument, file);
      this.files.delete(name);
    }
  }

  makeFolder() {}
  list = (folder: string) =>
    [...this.files.keys()].filter((name) => path.dirname(name) === folder).map((name) => path.basename(name));
  exists = (file: string) => this.files.has(file);
  read(file: string) {
    const found = this.files.get(file);
    if (!found) throw Object.assign(new Error(`${file} is missing.`), { code: 'ENOENT' });
    return found.bytes;
  }
  size = (file: string) => this.read(file).length;
  write = (file: string, content: string | Uint8Array) => this.#do(['write', file, Buffer.from(content)]);
  flush = (file: string) => this.#do(['flush', file]);
  flushMeanwhile = async (file: string) => this.flush(file);
  rename = (from: string, to: string) => this.#do(['rename', from, to]);
  remove = (file: string) => this.#do(['remove', file]);
  async receive(file: string, body: Readable) {
    const bytes = Buffer.concat(await body.toArray());
    this.write(file, bytes);
    this.flush(file);
    return bytes.length;
  }
}

const silent = { info: () => {}, error: () => {} };

test('a document is the old or the new one wherever the power is cut', () => {
  const disk = new MemoryDisk();
  const store = new FileStore('/store', disk, silent);
  store.writeJSON('project.a', { name: 'old' });
  const before = disk.operations.length;
  store.writeJSON('project.a', { name: 'new' });
  const seen = new Set<string>();
  for (let done = before; done <= disk.operations.length; done++) {
    const survivor = new FileStore('/store', MemoryDisk.after(disk.operations.slice(0, done)), silent);
    seen.add(JSON.stringify(survivor.readJSON('project.a')));
  }
  expect([...seen]).toEqual(['{"name":"old"}', '{"name":"new"}']);
});

test('a commit is done whole or not at all wherever the power is cut', async () => {
  const disk = new MemoryDisk();
  const store = new ContentStore('/store', disk, silent);
  const transactions = new Transactions(store);
  const save = async (id: string | undefined, name: string) => {
    const object = { uuid: 'cube', name, matrix: [1], overrideGeometryVersions: true };
    const updated = id && store.getItem('project', id).updated;
    const metadata = readMetadata({ name, updated, objects: { cube: object } });
    const started = transactions.start(id ? 'update' : 'create', 'project', id ?? 'new', metadata);
    const body = () => Readable.from([Buffer.from(name)]);
    await transactions.upload(started.transactionId, 'objectGeometry', 'cube', 'text/plain', body());
    await transactions.upload(started.transactionId, 'preview', 'LQ', 'image/png', body());
    transactions.updateMetadata(started.transactionId, metadata);
    return started;
  };
  const { transactionId, targetId } = await save(undefined, 'old');
  transactions.commit(transactionId);
  const second = await save(targetId, 'new');
  const before = disk.operations.length;
  const answer = transactions.commit(second.transactionId);

  const seen = new Set<string>();
  for (let done = before; done <= disk.operations.length; done++) {
    const survivor = new ContentStore('/store', MemoryDisk.after(disk.operations.slice(0, done)), silent);
    const restarted = new Transactions(survivor);
    const item = survivor.getItem('project', targetId);
    const geometry = survivor.files.filePath(survivor.findGeometry('project', item, 'cube'));
    const preview = survivor.files.filePath(`related.${targetId}.preview.%4c%51`);
    const [entry] = survivor.listItems('project');
    const read = (file: string) => survivor.files.disk.read(file).toString();
    seen.add([item.name, item.objects['cube']?.['name'], entry?.name, read(geometry), read(preview)].join());
    if (item.name === 'new') expect(restarted.commit(second.transactionId)).toEqual(answer);
    else expect(restarted.commit(second.transactionId).updated > item.updated).toBe(true);
    expect(survivor.getItem('project', targetId).name).toBe('new');
  }
  expect([...seen]).toEqual(['old,old,old,old,old', 'new,new,new,new,new']);
});

test('a commit that finds no room is not begun, however little is missing', async () => {
  const disk = new MemoryDisk();
  const transactions = new Transactions(new ContentStore('/store', disk, silent));
  for (let room = 0; room < 10_000; room += 200) {
    disk.room = Number.POSITIVE_INFINITY;
    const { transactionId, targetId } = transactions.start('create', 'project', 'new', { objects: {} });
    await transactions.upload(transactionId, 'objectGeometry', 'cube', 'text/plain', Readable.from([Buffer.from('x')]));
    disk.room = room;
    expect(() => transactions.commit(transactionId)).toThrow('no space left');
    expect([room, disk.list('/store').filter((name) => name.includes(targetId))]).toEqual([room, []]);
  }
});
