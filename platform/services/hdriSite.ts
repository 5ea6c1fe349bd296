import { fileURLToPath } from 'node:url';
import express, { Router } from 'express';

const PLACE = '/downloads/hdri/';
/** The build writes it. */
const FOLDER = fileURLToPath(new URL(`../..${PLACE}`, import.meta.url));

/** The environment maps for the render, and a way to the catalogue of `siteUrl` for pages of another origin. */
export function createHdriSite(siteUrl: string): Router {
  const allowed = new URL(PLACE, siteUrl).href;
  const router = Router();
  router.use(PLACE, express.static(FOLDER, { index: false }));
  router.get('/api/fetch', async ({ query: { url } }, response) => {
    const address = typeof url === 'string' && URL.canParse(url) ? new URL(url).href : '';
    if (!address.startsWith(allowed)) {
      response.status(403).json({ message: `Only addresses below ${allowed} are fetched.` });
      return;
    }
    const reply = await fetch(address, { redirect: 'error' });
    response.status(reply.status).type(reply.headers.get('content-type') ?? 'application/octet-stream');
    response.set('Content-Security-Policy', 'sandbox').send(Buffer.from(await reply.arrayBuffer()));
  });
  return router;
}
