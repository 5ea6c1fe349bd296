import { mkdtempSync, rmSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { Worker } from 'node:worker_threads';
import express from 'express';
import { afterAll, beforeAll, describe } from 'vitest';
import { createContentService } from '../../platform/services/content/contentApi';
import { ContentStore } from '../../platform/services/content/contentStore';
import { nodeDisk } from '../../platform/services/content/disk';
import { Transactions } from '../../platform/services/content/transactions';
import { bench } from './figures';

/** Runs on a thread of its own: preparing such bodies would hold up the service. */
const SENDER = `
  const { address, headers } = require('node:worker_threads').workerData;
  const body = new Uint8Array(100_000_000);
  const send = () => fetch(address, { method: 'POST', headers, body }).then((answer) => answer.text()).then(send);
  send();`;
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
  const headers = { Authorization: 'Bearer ann', 'Content-Type': 'application/json' };
  const addressOf = (route: string) => `http://127.0.0.1:${(server.address() as AddressInfo).port}/content/${route}`;
  let sender: Worker | undefined;
  beforeAll(async () => {
    const address = addressOf('personal/create/project/new');
    const { transactionId } = await (await fetch(address, { method: 'POST', headers, body: '{"objects":{}}' })).json();
    const workerData = { address: addressOf(`transactions/${transactionId}/upload/objectGeometry/cube`), headers };
    sender = new Worker(SENDER, { eval: true, workerData });
  });
  afterAll(async () => {
    await sender?.terminate();
    server.closeAllConnections();
    server.close();
  });
  const count = async () => (await fetch(addressOf('personal/project/count'), { headers })).json();
  bench('count the projects', count, { aim: 50 });
});
