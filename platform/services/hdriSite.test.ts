/*
 * Runs the site and its proxy on one local server and checks which addresses the proxy passes on.
 */
import express from 'express';
import { expect, test } from 'vitest';
import { findFreePort, listenOnLoopback } from '../../src/servers/localServer';
import { createHdriSite } from './hdriSite';

test("the proxy fetches the site's own maps and nothing else", async () => {
  const port = await findFreePort();
  const site = `http://localhost:${port}`;
  // `/secret` does answer, so a 403 for it comes from the proxy.
  const app = express().get(['/downloads/hdri/known.json', '/secret'], (_request, response) => void response.json(1));
  const stop = await listenOnLoopback(app.use(createHdriSite(site)), port);
  const statusOf = async (url: string) => (await fetch(`${site}/api/fetch?url=${encodeURIComponent(url)}`)).status;
  // The third address resolves to `/secret`; in the last, `localhost` and the port turn into user
  // name and password before the host `evil.test`.
  const urls = [
    '/downloads/hdri/known.json',
    '/downloads/hdri/none',
    '/downloads/hdri/../../secret',
    '@evil.test/downloads/hdri/',
  ];
  expect(await Promise.all(urls.map((url) => statusOf(site + url)))).toEqual([200, 404, 403, 403]);
  await stop();
});
