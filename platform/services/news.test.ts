import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import express from 'express';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { createServices } from './services';

const app = express();
let dataFolder: string;
let server: Server;
let root: string;

beforeAll(async () => {
  dataFolder = await mkdtemp(path.join(tmpdir(), 'corvane-news-'));
  server = createServer(app).listen(0, '127.0.0.1');
  await new Promise((resolve) => server.once('listening', resolve));
  const { port } = server.address() as AddressInfo;
  root = `http://127.0.0.1:${port}`;
  app.post('/send.json', express.urlencoded({ extended: true }), ({ body }, response) => {
    sent.push(body);
    response.json([]);
  });
  app.use(createServices({ dataFolder, port }).router);
});
afterAll(async () => {
  server.close();
  await rm(dataFolder, { recursive: true });
});

const sent: unknown[] = [];

async function signUp(username: string) {
  const body = JSON.stringify({ username, email: `${username}@example.com`, password: 'secret' });
  const headers = { 'Content-Type': 'application/json' };
  const answer = await fetch(`${root}/auth/register`, { method: 'POST', headers, body });
  const Authorization = `Bearer ${(await answer.json()).apiToken.access_token}`;
  return (method: string, address: string, data?: unknown) =>
    fetch(`${root}/api/editor/${address}`, {
      method,
      headers: { ...headers, Authorization },
      ...(data !== undefined && { body: JSON.stringify(data) }),
    });
}

test('each account gets the news that it has not seen, oldest first', async () => {
  const folder = path.join(dataFolder, 'notifications');
  await mkdir(folder);
  await writeFile(path.join(folder, 'b.json'), '{"created":"2026-01-01","message":"Old"}');
  await writeFile(path.join(folder, 'a.json'), '{"created":"2026-02-01","message":"New"}');
  await writeFile(path.join(folder, 'c.json'), '{"created":');
  const [ann, ben] = [await signUp('ann'), await signUp('ben')];
  const read = async (user: typeof ann) =>
    (await (await user('GET', 'notification/user')).json()).map(({ id }: { id: string }) => id);
  expect(await read(ann)).toEqual(['b', 'a']);
  await ann('POST', 'notification-seen/b', {});
  expect(await read(ann)).toEqual(['a']);
  await ann('GET', 'notification/user-mark-all');
  expect([await read(ann), await read(ben)]).toEqual([[], ['b', 'a']]);
  expect((await fetch(`${root}/api/editor/notification/user`)).status).toBe(401);
});

test('mail goes out with the key of the operator, and to nobody else', async () => {
  const cyd = await signUp('cyd');
  const message = { subject: 'Hello', html: '<b>You</b>' };
  expect((await cyd('POST', 'mail', message)).status).toBe(204);
  expect(sent).toEqual([]);
  const mail = { url: `${root}/send.json`, apiKey: 'key', senderMailAddress: 'a@x', receiverMailAddress: ['b@x'] };
  await writeFile(path.join(dataFolder, 'outside-services.json'), JSON.stringify({ mail }));
  // So much the page may know.
  expect(await (await cyd('GET', 'outside-services')).json()).toEqual({ hasMail: true });
  for (const receiver of ['victim@example.com', 'cyd@example.com']) {
    expect((await cyd('POST', 'mail', { ...message, receiver })).status).toBe(403);
  }
  expect((await cyd('POST', 'mail', { ...message, receiver: 'b@x' })).status).toBe(204);
  const to = [{ email: 'b@x', name: 'Corvane', type: 'to' }];
  const letter = { html: '<b>You</b>', subject: 'Hello', from_email: 'a@x', from_name: 'Corvane', to };
  expect(sent).toEqual([{ key: 'key', message: letter }]);
});

test('a letter keeps all its files, whatever they are called', async () => {
  const form = new FormData();
  form.append('message', 'It broke');
  for (const content of ['one', 'two']) form.append('file[]', new Blob([content]), '../a.txt');
  expect((await fetch(`${root}/api/editor/contactUs`, { method: 'POST', body: form })).status).toBe(200);
  const folder = path.join(dataFolder, 'messages');
  const names = (await readdir(folder)).sort();
  const contents = await Promise.all(names.map((name) => readFile(path.join(folder, name), 'utf8')));
  expect(contents.slice(0, 2)).toEqual(['one', 'two']);
  expect(JSON.parse(contents[2])).toMatchObject({ message: 'It broke', attachments: [{}, {}] });
});
