import type { IncomingMessage } from 'node:http';
import type { RequestHandler } from 'express';

/** The address under which the editor and the slicer run; its pages may call from there. */
const EDITOR_ORIGIN = 'http://localhost:57901';
const ALLOWED_HEADERS = 'Authorization, Content-Type, X-Retry-Context-Id, x-session-id, Access-Control-Allow-Origin';

const ownHosts = (port: number) => [`localhost:${port}`, `127.0.0.1:${port}`, `[::1]:${port}`];

const answerOnly =
  (isWelcome: (request: IncomingMessage) => boolean): RequestHandler =>
  (request, response, next) => {
    if (isWelcome(request)) next();
    else response.status(403).json({ message: 'This address answers only pages of this computer.' });
  };

/** Answers only under this computer's own names: a foreign name that leads here is a page trying to read along. */
export function refuseForeignHosts(port: number): RequestHandler {
  const hosts = new Set(ownHosts(port));
  return answerOnly(({ headers: { host = '' } }) => hosts.has(host));
}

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

/**
 * Only this computer's own pages and programs get an answer: a foreign page or a rebound name does not. Where the
 * editor runs under this same address, a page at the desktop program's is a foreign one.
 */
export function refuseForeigners(port: number, hasEditor: boolean): RequestHandler[] {
  const editors = hasEditor ? [] : [EDITOR_ORIGIN];
  const origins = new Set([...ownHosts(port).map((host) => `http://${host}`), ...editors, '*']);
  const refuseForeignPages = answerOnly(({ headers: { origin } }) => origin === undefined || origins.has(origin));
  return [refuseForeignHosts(port), refuseForeignPages, allowOrigins(editors)];
}
