import type { RequestHandler } from 'express';

/** The address under which the editor and the slicer run; its pages may call from there. */
const EDITOR_ORIGIN = 'http://localhost:57901';
const ALLOWED_HEADERS = 'Authorization, Content-Type, X-Retry-Context-Id, x-session-id, Access-Control-Allow-Origin';

/** Only this computer's own pages and programs get an answer: a foreign page or a rebound name does not. */
export function refuseForeigners(port: number): RequestHandler {
  const hosts = new Set([`localhost:${port}`, `127.0.0.1:${port}`, `[::1]:${port}`]);
  const origins = new Set([...[...hosts].map((host) => `http://${host}`), EDITOR_ORIGIN, '*']);
  return (request, response, next) => {
    const { host = '', origin } = request.headers;
    if (!hosts.has(host) || (origin !== undefined && !origins.has(origin))) {
      response.status(403).json({ message: 'This address answers only pages of this computer.' });
      return;
    }
    if (origin === EDITOR_ORIGIN) {
      response.set({
        'Access-Control-Allow-Origin': EDITOR_ORIGIN,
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
