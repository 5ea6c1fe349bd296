import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import express from 'express';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type MarketplaceStandIn, startMarketplace } from '../../tests/marketplace';
import { createMarketplace } from './marketplace';

let marketplace: MarketplaceStandIn;
let folder: string;
let server: Server;
let root: string;
/** A server of this computer that nobody may reach through the relays. */
let bystander: Server;
let bystanderUrl: string;
const visits: string[] = [];

const listen = (one: Server) =>
  new Promise<string>((resolve) => {
    one.listen(0, '127.0.0.1', () => resolve(`http://localhost:${(one.address() as AddressInfo).port}`));
  });

beforeAll(async () => {
  marketplace = await startMarketplace();
  folder = await mkdtemp(path.join(tmpdir(), 'market-'));
  const findUser = async (token: string) => (token === 'editor' ? ({ id: 'u' } as never) : undefined);
  const app = express().use(createMarketplace(folder, findUser));
  app.use(((error, _request, response, _next) => {
    response.status(error.status ?? 500).json({ message: error.message });
  }) satisfies express.ErrorRequestHandler);
  server = createServer(app);
  root = await listen(server);
  bystander = createServer(({ url = '' }, response) => {
    visits.push(url);
    response.end('secret');
  });
  bystanderUrl = await listen(bystander);
});
afterAll(async () => {
  await marketplace.close();
  server.close();
  bystander.close();
  await rm(folder, { recursive: true, force: true });
});

const ask = (route: string, body?: object, token = 'editor') =>
  fetch(`${root}/${route}`, {
    method: body ? 'POST' : 'GET',
    headers: { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' },
    ...(body && { body: JSON.stringify(body) }),
  });

const writeSettings = () =>
  writeFile(path.join(folder, 'outside-services.json'), JSON.stringify({ marketplace: marketplace.settings }));

async function getCode(): Promise<string> {
  const redirect = encodeURIComponent('http://localhost/back');
  const address = `${marketplace.settings.signInRoot}/web/authorize?client_id=corvane&response_type=code&state=s&redirect_uri=${redirect}`;
  const { headers } = await fetch(address, { redirect: 'manual' });
  return new URL(headers.get('location') ?? '').searchParams.get('code') ?? '';
}

const exchange = async (code: string) => {
  const query = `grant_type=authorization_code&code=${encodeURIComponent(code)}&state=s&redirect_uri=http://localhost/back`;
  const url = `${marketplace.settings.signInRoot}/v1/oauth/tokens?${query}&grant.type=client_credentials`;
  return ask('my-mini-factory', { type: 'post', url });
};

test('without settings nothing leaves, and strangers get nothing', async () => {
  expect(await (await ask('outside-services')).json()).toEqual({});
  expect((await ask('my-mini-factory', { url: marketplace.settings.signInRoot })).status).toBe(404);
  await writeSettings();
  const { apiRoot, signInRoot, apiKey } = marketplace.settings;
  expect(await (await ask('outside-services')).json()).toEqual({ marketplace: { apiRoot, signInRoot, apiKey } });
  for (const route of ['outside-services', 'my-mini-factory', 'getStlFileFromMmf']) {
    expect((await ask(route, route === 'outside-services' ? undefined : {}, 'stranger')).status).toBe(401);
  }
  expect(marketplace.requests).toEqual([]);
});

test('codes become tokens once, and a refusal keeps its status and reason', async () => {
  const code = await getCode();
  const token = await (await exchange(code)).json();
  expect(token).toMatchObject({ token_type: 'Bearer', access_token: expect.any(String) });
  const again = await exchange(code);
  expect([again.status, (await again.json()).error]).toEqual([400, 'invalid_grant']);
});

test('the relays reach the marketplace only, also by a redirect', async () => {
  const { access_token: authToken } = await (await exchange(await getCode())).json();
  const { apiRoot } = marketplace.settings;
  marketplace.stlFiles.set('a.stl', Buffer.from('solid a'));
  const file = await ask('getStlFileFromMmf', { url: `${apiRoot}/download/a.stl`, authToken });
  expect(await file.text()).toBe('solid a');

  // Signs up a second address of the marketplace, which sends on to the bystander.
  const sender = createServer((_request, response) => response.writeHead(302, { Location: bystanderUrl }).end());
  const senderUrl = await listen(sender);
  marketplace.settings.downloadRoots.push(senderUrl);
  await writeSettings();
  const statuses = [];
  for (const url of [
    bystanderUrl,
    `${apiRoot}.example.com/a.stl`,
    `${apiRoot}@localhost/a`,
    senderUrl,
    'file:///etc',
  ]) {
    statuses.push((await ask('getStlFileFromMmf', { url, authToken })).status);
  }
  const tokens = `${marketplace.settings.signInRoot}/v1/oauth/tokens`;
  for (const url of [
    `${bystanderUrl}/v1/oauth/tokens`,
    `${apiRoot}/v1/oauth/tokens/../../api/v2/user`,
    `${tokens}?grant_type=client_credentials`,
    `${tokens}?grant_type=refresh_token&grant_type=password`,
  ]) {
    statuses.push((await ask('my-mini-factory', { type: 'post', url })).status);
  }
  sender.close();
  expect(statuses).toEqual(Array(9).fill(403));
  expect(visits).toEqual([]);
});
