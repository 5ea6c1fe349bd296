import { Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import express, { Router } from 'express';
import type { User } from './accounts';
import { type MarketplaceSettings, readOutsideSettings } from './outsideSettings';
import { createUserCheck } from './userCheck';

const CLIENT_ID = 'corvane';
const TOKENS = '/v1/oauth/tokens';
/** What is sent in the ways in which users sign in; others would give out tokens of the program itself. */
const SIGN_INS: Partial<Record<string, readonly string[]>> = {
  authorization_code: ['code', 'state', 'redirect_uri'],
  refresh_token: ['refresh_token'],
};
/** So long may the marketplace stay silent. */
const PATIENCE = 30_000;
const MOST_REDIRECTS = 5;

const fail = (status: number, message: string): never => {
  throw Object.assign(new Error(message), { status });
};

const originOf = (address: string): string | undefined => (URL.canParse(address) ? new URL(address).origin : undefined);

/** Aborts the request when nothing has come for a while; to be told of every sign of life. */
function watchSilence(): { signal: AbortSignal; hear(): void; stop(): void } {
  const controller = new AbortController();
  const timer = setTimeout(() => controller.abort(), PATIENCE);
  return { signal: controller.signal, hear: () => void timer.refresh(), stop: () => clearTimeout(timer) };
}

/** Passes everything on, and tells of each piece. */
const tell = (hear: () => void) =>
  new Transform({
    transform(chunk, _encoding, done) {
      hear();
      done(null, chunk);
    },
  });

/** Asks for tokens in the program's name. The query of the address travels as a form, which no log keeps. */
async function requestToken({ signInRoot, clientSecret }: MarketplaceSettings, address: unknown): Promise<Response> {
  const url = typeof address === 'string' && URL.canParse(address) ? new URL(address) : undefined;
  if (url?.origin !== originOf(signInRoot) || url?.pathname !== TOKENS) return fail(403, 'Only tokens are relayed.');
  const [grant = '', ...others] = url.searchParams.getAll('grant_type');
  const fields = Object.hasOwn(SIGN_INS, grant) && others.length === 0 ? SIGN_INS[grant] : undefined;
  if (!fields) return fail(403, 'Only tokens of users are relayed.');
  const sent = [...url.searchParams].filter(([name]) => fields.includes(name));
  const account = Buffer.from(`${CLIENT_ID}:${clientSecret}`).toString('base64');
  return fetch(url.origin + url.pathname, {
    method: 'POST',
    headers: { Accept: 'application/json', Authorization: `Basic ${account}` },
    body: new URLSearchParams([['grant_type', grant], ...sent]),
    redirect: 'manual',
    signal: AbortSignal.timeout(PATIENCE),
  });
}

/** Follows redirects by hand: each step has to stay with the marketplace, and only its interface gets the token. */
async function fetchFile(
  { apiRoot, downloadRoots = [] }: MarketplaceSettings,
  address: string,
  token: string,
  signal: AbortSignal,
): Promise<Response> {
  const allowed = [apiRoot, ...downloadRoots].map(originOf);
  let url = address;
  for (let redirects = 0; redirects <= MOST_REDIRECTS; redirects++) {
    const origin = originOf(url);
    if (!origin || !allowed.includes(origin)) return fail(403, 'Files come only from the marketplace.');
    const headers = origin === originOf(apiRoot) ? { Authorization: `Bearer ${token}` } : undefined;
    const reply = await fetch(url, { headers, redirect: 'manual', signal });
    const next = reply.status >= 300 && reply.status < 400 ? reply.headers.get('location') : null;
    if (next === null) return reply;
    await reply.body?.cancel();
    if (!URL.canParse(next, url)) break;
    url = new URL(next, url).href;
  }
  return fail(404, 'The marketplace sends this file round in circles.');
}

/**
 * What the editor can't ask the marketplace itself: tokens need the program's secret, and files may not be read by
 * pages of other addresses.
 */
export function createMarketplace(dataFolder: string, findUser: (token: string) => Promise<User | undefined>): Router {
  const router = Router();
  const json = express.json({ limit: '100kb' });
  const readSettings = async () =>
    (await readOutsideSettings(dataFolder)).marketplace ?? fail(404, 'No marketplace is set up.');
  router.use(['/outside-services', '/my-mini-factory', '/getStlFileFromMmf'], createUserCheck(findUser));

  router.get('/outside-services', async (_request, response) => {
    const { marketplace, mail } = await readOutsideSettings(dataFolder);
    const { apiRoot, signInRoot, apiKey } = marketplace ?? {};
    response.json({
      ...(marketplace && { marketplace: { apiRoot, signInRoot, apiKey } }),
      ...(mail && { hasMail: true }),
    });
  });

  router.post('/my-mini-factory', json, async ({ body }, response) => {
    const reply = await requestToken(await readSettings(), body?.url);
    const answer: unknown = await reply.json().catch(() => undefined);
    const isAnswer = reply.status < 300 || reply.status >= 400;
    if (answer === undefined || !isAnswer) fail(502, 'The marketplace gave no answer that can be used.');
    response.status(reply.status).json(answer);
  });

  router.post('/getStlFileFromMmf', json, async ({ body }, response) => {
    const settings = await readSettings();
    const silence = watchSilence();
    try {
      const file = await fetchFile(settings, String(body?.url), String(body?.authToken), silence.signal);
      if (!file.ok || !file.body) return fail(file.status >= 500 ? 502 : 404, 'The marketplace has no such file.');
      response.set({ 'Content-Type': 'application/octet-stream', 'X-Content-Type-Options': 'nosniff' });
      await pipeline(file.body, tell(silence.hear), response);
    } catch (error) {
      // Asked again, it would most likely stay silent as long.
      if (silence.signal.aborted && !response.headersSent) fail(404, 'The marketplace does not answer.');
      throw error;
    } finally {
      silence.stop();
    }
  });
  return router;
}
