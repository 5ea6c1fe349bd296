/*
 * Runs an Express server on a free local port that answers sign-in, search, upload and download
 * requests from memory. A client gets a code from the authorize route, trades it for an access and
 * a refresh token, and sends the access token as a Bearer header. Codes and tokens live inside
 * startMarketplace and are gone with it, while objects, uploads, files and logged requests sit on
 * the returned object, where a test can read or change them as the server runs.
 */
import { randomBytes } from 'node:crypto';
import type { Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import express, { type Request, type Response } from 'express';

const API_KEY = '6b1c2f3e-0d4a-4c59-9a8e-1f2d3c4b5a69';
const SECRET = 'the program + its secret';

export interface MarketplaceEntry {
  id: number;
  name: string;
  description?: string;
  licenses?: { type: string; value: unknown }[];
  files?: { total_count: number; items: { filename: string; download_url: string }[] };
  [member: string]: unknown;
}

/**
 * `request` is the announcement as it was posted, and `files` fills up afterwards, one post per
 * file. Contents are kept by filename, so two files of the same name would share one entry.
 */
export interface MarketplaceUpload {
  request: { name: string; description: string; tags: string; files: { filename: string; bytes: number }[] };
  files: Map<string, Buffer>;
}

/** A marketplace for tests that takes nothing but what the real one would. */
export interface MarketplaceStandIn {
  /** As the operator enters them. */
  settings: { apiRoot: string; signInRoot: string; apiKey: string; clientSecret: string; downloadRoots: string[] };
  /** Every request: its method, its address and its headers. */
  requests: { method: string; url: string; headers: Request['headers'] }[];
  objects: MarketplaceEntry[];
  uploads: MarketplaceUpload[];
  /** By the name under which it can be downloaded. */
  stlFiles: Map<string, Uint8Array>;
  /** Seconds that new tokens are good for. */
  tokenLife: number;
  /** Refuses to renew any session. */
  endSessions(): void;
  addObject(name: string, more?: Partial<MarketplaceEntry>): MarketplaceEntry;
  close(): Promise<void>;
}

const REMIX = [
  { type: 'remix', value: true },
  { type: 'commercial-use', value: false },
];

export async function startMarketplace(): Promise<MarketplaceStandIn> {
  const codes = new Map<string, { state: string; redirect: string }>();
  const accessTokens = new Map<string, number>();
  const refreshTokens = new Set<string>();
  const app = express().disable('x-powered-by');
  // Port 0 lets the system pick a free one, which is known once the server listens, so the address
  // is read after this. Routes can still be added then, as the caller has no address yet.
  const server: Server = await new Promise((resolve) => {
    const listening = app.listen(0, '127.0.0.1', () => resolve(listening));
  });
  const root = `http://localhost:${(server.address() as AddressInfo).port}`;
  const standIn: MarketplaceStandIn = {
    settings: { apiRoot: root, signInRoot: root, apiKey: API_KEY, clientSecret: SECRET, downloadRoots: [] },
    requests: [],
    objects: [],
    uploads: [],
    stlFiles: new Map(),
    tokenLife: 3600,
    endSessions: () => refreshTokens.clear(),
    // The first object gets id 1, the next 2. Members in `more` come last and replace the
    // defaults, the id included.
    addObject(name, more) {
      const id = standIn.objects.length + 1;
      const object = { id, name, designer: { name: 'Ann' }, licenses: REMIX, ...more };
      standIn.objects.push(object);
      return object;
    },
    close: () =>
      new Promise((resolve) => {
        // Closing waits for open connections to end, so they are cut right after; a kept-alive one
        // could otherwise hold up the promise.
        server.close(() => resolve());
        server.closeAllConnections();
      }),
  };

  const refuse = (response: Response, status: number, error: string) => response.status(status).json({ error });
  // The map holds the time in milliseconds at which a token expires. A missing or malformed header
  // or an unknown token ends up as 0, which is not later than now, so the request counts as signed
  // out.
  const isSignedIn = ({ headers }: Request) =>
    (accessTokens.get(/^Bearer (\w+)$/.exec(headers.authorization ?? '')?.[1] ?? '') ?? 0) > Date.now();
  // Pages count from 1: page 2 with 20 per page starts at index 20. The total is that of the whole
  // list, and a page past the end is empty.
  const listPage = ({ query }: Request, all: readonly unknown[]) => {
    const size = Number(query['per_page'] ?? 20);
    const start = (Number(query['page'] ?? 1) - 1) * size;
    return { total_count: all.length, items: all.slice(start, start + size) };
  };

  // Stands before the routes so that refused requests are logged too. Browsers ask with OPTIONS
  // before they send an Authorization header across origins, and that question carries no token,
  // so it is answered here.
  app.use((request, response, next) => {
    standIn.requests.push({ method: request.method, url: request.originalUrl, headers: request.headers });
    response.set({ 'Access-Control-Allow-Origin': '*', 'Access-Control-Allow-Headers': 'Authorization, Accept' });
    if (request.method === 'OPTIONS') response.sendStatus(204);
    else next();
  });

  app.get('/web/authorize', ({ query }, response) => {
    const { client_id, redirect_uri, state, response_type } = query;
    if (client_id !== 'corvane' || response_type !== 'code' || !state) return void refuse(response, 400, 'bad_request');
    // Characters that a careless client would corrupt.
    const code = `${randomBytes(6).toString('hex')}+&=`;
    // The token request has to repeat the same state and redirect address, so both are kept with
    // the code.
    codes.set(code, { state: String(state), redirect: String(redirect_uri) });
    const target = new URL(String(redirect_uri));
    target.searchParams.set('code', code);
    target.searchParams.set('state', String(state));
    response.redirect(target.href);
  });

  app.post('/v1/oauth/tokens', express.urlencoded(), ({ headers, query, body }, response) => {
    const account = Buffer.from(headers.authorization?.replace('Basic ', '') ?? '', 'base64').toString();
    if (account !== `corvane:${SECRET}`) return void refuse(response, 401, 'invalid_client');
    // Many services read this name as the usual one.
    if (Object.keys(query).length > 0 || body['grant.type']) return void refuse(response, 400, 'invalid_request');
    if (body.grant_type === 'refresh_token') {
      // Deleting tells whether the token was known and uses it up in one go, so each refresh token
      // works once and the answer below brings its successor.
      if (!refreshTokens.delete(body.refresh_token)) return void refuse(response, 400, 'invalid_grant');
    } else {
      const known = codes.get(body.code);
      // Removed before the comparison, so a code is spent even by a failed try.
      codes.delete(body.code);
      const isRight = known?.state === body.state && known?.redirect === body.redirect_uri;
      if (!isRight) return void refuse(response, 400, 'invalid_grant');
    }
    const access_token = randomBytes(8).toString('hex');
    const refresh_token = `${randomBytes(8).toString('hex')}+&`;
    accessTokens.set(access_token, Date.now() + standIn.tokenLife * 1000);
    refreshTokens.add(refresh_token);
    response.json({ access_token, refresh_token, token_type: 'Bearer', expires_in: standIn.tokenLife });
  });

  // Express runs handlers in the order they are added, so this guards the API routes below. The
  // key alone is enough here, which is why the two upload routes check for a signed-in user again.
  app.use('/api/v2', (request, response, next) => {
    if (request.query['key'] === API_KEY || isSignedIn(request)) next();
    else refuse(response, 401, 'invalid_grant');
  });
  app.get('/api/v2/search', (request, response) => {
    const words = String(request.query['q'] ?? '').toLowerCase();
    response.json(
      listPage(
        request,
        standIn.objects.filter(({ name }) => name.toLowerCase().includes(words)),
      ),
    );
  });
  app.get('/api/v2/user', (_request, response) => void response.json({ username: 'ann b', name: 'Ann' }));
  app.get('/api/v2/users/:name/:list', (request, response) => void response.json(listPage(request, standIn.objects)));
  app.get('/api/v2/categories', (request, response) => {
    response.json(listPage(request, [{ id: 7, name: 'Tools', children: { total_count: 0, items: [] } }]));
  });
  app.get('/api/v2/categories/:id', ({ params }, response) => {
    response.json({ id: Number(params.id), name: 'Category', children: { total_count: 0, items: [] } });
  });
  app.get('/api/v2/objects/:id', ({ params }, response) => {
    const object = standIn.objects.find(({ id }) => id === Number(params.id));
    if (object) response.json(object);
    else refuse(response, 404, 'not_found');
  });
  app.post('/api/v2/object', express.json({ type: () => true }), (request, response) => {
    if (!isSignedIn(request)) return void refuse(response, 401, 'invalid_grant');
    // push returns the new length, so one less is the index of this upload. The second file of the
    // first upload gets the id "0-1", which the file route splits again to find its entry.
    const upload = standIn.uploads.push({ request: request.body, files: new Map() }) - 1;
    const files = standIn.uploads[upload].request.files.map(({ filename }, at) => ({
      filename,
      upload_id: `${upload}-${at}`,
    }));
    response.json({ details: { files } });
  });
  app.post('/api/v2/file', express.raw({ type: () => true, limit: '500mb' }), (request, response) => {
    const [upload, at] = String(request.query['upload_id']).split('-').map(Number);
    const entry = standIn.uploads[upload];
    if (!isSignedIn(request) || !entry) return void refuse(response, 401, 'invalid_grant');
    entry.files.set(entry.request.files[at].filename, request.body);
    response.status(201).json({ success: true });
  });
  app.get('/download/:name', (request, response) => {
    const file = standIn.stlFiles.get(request.params.name);
    if (!isSignedIn(request)) refuse(response, 401, 'invalid_grant');
    else if (file) response.send(Buffer.from(file));
    else refuse(response, 404, 'not_found');
  });
  return standIn;
}
