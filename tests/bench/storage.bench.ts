import { mkdtempSync, rmSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import express from 'express';
import { afterAll, beforeAll, describe } from 'vitest';
import { createContentService } from '../../platform/services/content/contentApi';
import { ContentStore } from '../../platform/services/content/contentStore';
import { nodeDisk } from '../../platform/services/content/disk';
import { Transactions } from '../../platform/services/content/transactions';
import { bench } from './figures';

const PROJECTS = 1000;
const OBJECTS = 500;

const folder = mkdtempSync(path.join(tmpdir(), 'content-bench-'));
afterAll(() => rmSync(folder, { recursive: true }));

/** Nothing here has to survive a power cut. */
const disk = { ...nodeDisk, flush: () => {}, flushMeanwhile: async () => {} };
const store = new ContentStore(folder, disk);
const transactions = new Transactions(store);
const matrix = Array.from({ length: 16 }, (_, at) => at / 3);
const objects = Object.fromEntries(
  Array.from({ length: OBJECTS }, (_, at) => [`object-${at}`, { uuid: `object-${at}`, name: `Object ${at}`, matrix }]),
);
let last = '';
for (let number = 0; number < PROJECTS; number++) {
  const { transactionId, targetId } = transactions.start('create', 'project', 'new', { name: `P ${number}`, objects });
  transactions.commit(transactionId);
  last = targetId;
}
// What is still on its way to the disk would hold up the flushes of the service.
nodeDisk.flush(folder);

describe(`content of ${PROJECTS} projects with ${OBJECTS} objects each`, () => {
  bench('list them', () => store.listItems('project'), { aim: 200 });
  bench('open one', () => store.getItem('project', last));
});

describe('the service while bodies of 100 MB arrive one after the other', () => {
  const service = createContentService({
    findFolder: () => path.join(folder, 'ann'),
    findAccount: async () => ({ id: 'ann' }),
  });
  const server = express().use(service).listen(0, '127.0.0.1');
  const ask = async (route: string, body?: BodyInit) => {
    const { port } = server.address() as AddressInfo;
    const headers = { Authorization: 'Bearer ann', 'Content-Type': 'application/json' };
    const response = await fetch(`http://127.0.0.1:${port}/content/${route}`, {
      headers,
      ...(body !== undefined && { method: 'POST', body }),
    });
    return response.json();
  };
  let sending: Promise<void> | undefined;
  let isOver = false;
  const sendFiles = async () => {
    // A plain array would be copied at once, by the thread that the service runs on.
    const file = new Blob([new Uint8Array(100_000_000)]);
    const { transactionId } = await ask('personal/create/project/new', '{"objects":{}}');
    while (!isOver) await ask(`transactions/${transactionId}/upload/objectGeometry/cube`, file);
  };
  beforeAll(() => {
    sending = sendFiles();
  });
  afterAll(async () => {
    isOver = true;
    await sending;
    server.closeAllConnections();
    server.close();
  });
  bench('count the projects', () => ask('personal/project/count'), { aim: 50 });
});
