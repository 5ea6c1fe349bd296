import { mkdtemp, readdir, rm } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import express from 'express';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { createServices } from '../services';

const PICTURE = 'data:image/png;base64,iVBORw0KGgo=';
const OBJECT = {
  data: {
    name: '<script>alert(1)</script>',
    description: 'A & B',
    tags: ['gear'],
    imageUrl: PICTURE,
    matrix: Array.from({ length: 16 }, (_, at) => at),
  },
};

let dataFolder: string;
let server: Server;
let root: string;

async function start(): Promise<void> {
  const app = express();
  server = createServer(app).listen(0, '127.0.0.1');
  await new Promise((resolve) => server.once('listening', resolve));
  const { port } = server.address() as AddressInfo;
  app.use(createServices({ dataFolder, port, hasEditor: true }).router);
  root = `http://127.0.0.1:${port}`;
}

beforeAll(async () => {
  dataFolder = await mkdtemp(path.join(tmpdir(), 'corvane-sharing-'));
  await start();
});
afterAll(async () => {
  server.close();
  await rm(dataFolder, { recursive: true });
});

async function signUp(username: string) {
  const answer = await fetch(`${root}/auth/register`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ username, email: `${username}@example.com`, password: 'secret' }),
  });
  const { apiToken } = await answer.json();
  return (method: string, address: string, body?: unknown) =>
    fetch(`${root}/api/editor/${address}`, {
      method,
      headers: {
        Authorization: `Bearer ${apiToken.access_token}`,
        ...(typeof body === 'object' && { 'Content-Type': 'application/json' }),
      },
      body: typeof body === 'object' ? JSON.stringify(body) : (body as string | undefined),
    });
}

test('an object is read by everybody with its link, changed by its owner only, and outlives a restart', async () => {
  const [ann, bob] = [await signUp('ann'), await signUp('bob')];
  const { id } = await (await ann('POST', 'shared-objects', OBJECT)).json();
  expect(id).toMatch(/^sharedObjects\.[\da-f]{32}$/);
  expect((await bob('GET', `api/shared-objects/${id}`)).status).toBe(404);
  expect((await bob('POST', `shared-objects/${id}/uploadObjectFile`, 'mine')).status).toBe(404);
  expect((await ann('POST', `shared-objects/${id}/uploadObjectFile`, 'bytes')).status).toBe(200);
  server.close();
  await start();
  expect(await (await bob('GET', `api/shared-objects/${id}`)).json()).toEqual({
    id,
    name: OBJECT.data.name,
    matrix: OBJECT.data.matrix,
  });
  const file = await bob('GET', `shared-objects/${id}/file`);
  expect([await file.text(), file.headers.get('content-type'), file.headers.get('x-content-type-options')]).toEqual([
    'bytes',
    'application/octet-stream',
    'nosniff',
  ]);

  const page = await fetch(`${root}/shared-objects/${id.split('.')[1]}`);
  const html = await page.text();
  expect(html).toContain('&lt;script&gt;alert(1)&lt;/script&gt;');
  expect(html).not.toContain('<script>');
  expect(html).toContain(`/app/?object=${id}`);

  expect((await bob('DELETE', `shared-objects/${id}`)).status).toBe(404);
  expect((await ann('DELETE', `shared-objects/${id}`)).status).toBe(200);
  expect((await bob('GET', `shared-objects/${id}/file`)).status).toBe(404);
  expect(await readdir(path.join(dataFolder, 'shared-files'))).toEqual([]);
});

test('a tutorial is published with its own files only', async () => {
  const [cyd, dan] = [await signUp('cyd'), await signUp('dan')];
  const texts = { name: 'Lesson', description: '', tags: [], difficulty: 'beginner', usedTools: { bend: 'Bend' } };
  const create = async (user: typeof cyd) =>
    (await (await user('POST', 'shared-items/createItem', { data: { ...texts, stepAmount: 3, version: 2 } })).json())
      .id;
  const [id, other] = [await create(cyd), await create(dan)];
  const picture = await (await cyd('PUT', `my-tutorials/${id}/reference-image`, { referenceImage: PICTURE })).json();
  const foreign = await (await dan('POST', `my-tutorials/${other}/object`, 'object')).json();
  const upload = { data: '{"steps":[]}', image: 'iVBORw0KGgo=', tutorialId: id };
  const updatePackage = await (await cyd('POST', 'shared-items/uploadTutorial', upload)).json();
  const patch = (fileName: string) =>
    cyd('PATCH', `shared-items/${id}`, { updatePackage: { ...updatePackage, fileName } });
  expect((await patch(foreign)).status).toBe(400);
  expect((await dan('GET', `shared-items/importItem/${id}`)).status).toBe(404);
  expect((await patch(updatePackage.fileName)).status).toBe(200);
  const record = await (await dan('GET', `shared-items/importItem/${id}`)).json();
  expect(record).toEqual({ name: 'Lesson', fileName: updatePackage.fileName, version: 2 });
  expect(await (await dan('GET', `shared-items/downloadTutorial/${record.fileName}`)).json()).toEqual({ steps: [] });
  const shown = await dan('GET', `shared-items/tutorials/reference-image/${picture}`);
  expect(Buffer.from(await shown.arrayBuffer()).toString('base64')).toBe(PICTURE.split(',')[1]);
  expect((await dan('GET', `shared-items/tutorials/objects/${foreign}`)).status).toBe(404);
  expect((await dan('DELETE', `my-tutorials/${id}`)).status).toBe(404);
});

test.each([
  ['a matrix of 15 numbers', { ...OBJECT.data, matrix: OBJECT.data.matrix.slice(1) }],
  ['a picture that is none', { ...OBJECT.data, imageUrl: 'javascript:alert(1)' }],
  ['a name that is no text', { ...OBJECT.data, name: {} }],
])('refuses %s', async (_, data) => {
  const eve = await signUp(`eve${Math.random()}`);
  expect((await eve('POST', 'shared-objects', { data })).status).toBe(400);
});

test('nothing is answered without a token', async () => {
  for (const address of [
    'shared-objects/a/file',
    'api/shared-objects/a',
    'shared-items/importItem/a',
    'my-tutorials/a',
  ])
    expect((await fetch(`${root}/api/editor/${address}`)).status).toBe(401);
});
