import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, bench, describe } from 'vitest';
import { ContentStore } from '../../platform/services/content/contentStore';
import { nodeDisk } from '../../platform/services/content/disk';
import { Transactions } from '../../platform/services/content/transactions';

const PROJECTS = 1000;
const OBJECTS = 500;

const folder = mkdtempSync(path.join(tmpdir(), 'content-bench-'));
afterAll(() => rmSync(folder, { recursive: true }));

/** Nothing here has to survive a power cut. */
const disk = { ...nodeDisk, flush: () => {} };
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

describe(`content of ${PROJECTS} projects with ${OBJECTS} objects each`, () => {
  bench('list them', () => void store.listItems('project'), { iterations: 5, time: 500 });
  bench('open one', () => void store.getItem('project', last), { iterations: 5, time: 500 });
});
