import { createServer } from 'node:http';
import type { RequestHandler } from 'express';

/** Answers only under this computer's own names: a foreign name that leads here is a page trying to read along. */
export function refuseForeignHosts(port: number): RequestHandler {
  const hosts = new Set([`localhost:${port}`, `127.0.0.1:${port}`, `[::1]:${port}`]);
  return (request, response, next) => {
    if (hosts.has(request.headers.host ?? '')) next();
    else response.status(403).json({ message: 'This address answers only pages of this computer.' });
  };
}

const ALLOWED_HEADERS = 'Authorization, Content-Type, X-Retry-Context-Id, x-session-id, Access-Control-Allow-Origin';

/** Lets pages of these origins read the answers, with credentials. */
export function allowOrigins(origins: readonly string[]): RequestHandler {
  return (request, response, next) => {
    const { origin } = request.headers;
    if (origin && origins.includes(origin)) {
      response.set({
        'Access-Control-Allow-Origin': origin,
        'Access-Control-Allow-Credentials': 'true',
        'Access-Control-Allow-Headers': ALLOWED_HEADERS,
        'Access-Control-Allow-Methods': 'GET, POST, PUT, PATCH, DELETE',
        Vary: 'Origin',
      });
    }
    if (request.method === 'OPTIONS') response.sendStatus(204);
    else next();
  };
}

type Listener = Parameters<typeof createServer>[1];

/** Listens on both loopback addresses: which one "localhost" means differs between computers. */
export async function listenOnLoopback(listener: Listener, port: number): Promise<() => Promise<void>> {
  const servers = [createServer(listener), createServer(listener)] as const;
  const listen = (server: (typeof servers)[number], host: string) =>
    new Promise<void>((resolve, reject) => {
      server.once('error', reject);
      server.listen(port, host, resolve);
    });
  await listen(servers[0], '127.0.0.1');
  await listen(servers[1], '::1').catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'EADDRNOTAVAIL' || error.code === 'EAFNOSUPPORT') return;
    servers[0].close();
    throw error;
  });
  return async () => {
    for (const server of servers) {
      server.closeAllConnections();
      server.close();
    }
  };
}
