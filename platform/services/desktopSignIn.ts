/*
 * Carries a sign-in from the browser over to the desktop program. `/make-code` begins a session
 * for the signed-in user and answers with a link that holds its token and a short code that stands
 * for it. `/use-token` redeems the token and `/use-code` the code; both renew the session and
 * answer with its security record. Codes wait in this router's memory, so only the process that
 * made one can redeem it.
 */
import { createHash, randomInt } from 'node:crypto';
import { type Request, type Response, Router } from 'express';
import { readText } from './outsideValues';
import type { SecurityRecord, Sessions } from './sessions';

/** Without letters and digits that look alike. */
const CODE_LETTERS = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789';
const CODE_LENGTH = 10;
const CODE_LIFETIME = 10 * 60 * 1000;

const hash = (code: string) => createHash('sha256').update(code).digest('hex');
/**
 * `randomInt` leaves out its upper bound, so the index runs from 0 to 31 and fits the 32 letters.
 */
const makeCode = () => Array.from({ length: CODE_LENGTH }, () => CODE_LETTERS[randomInt(CODE_LETTERS.length)]).join('');

/** The ways by which a sign-in in the browser reaches the desktop program: a link with a session, or a short code. */
export function createDesktopSignIn(
  sessions: Sessions,
  findSecurity: (request: Request) => Promise<SecurityRecord | undefined>,
): Router {
  /** By the hashes of the codes. Good once, and for minutes only, so they need not survive a restart. */
  const codes = new Map<string, { token: string; expires: number }>();
  const router = Router();

  // The token must belong to the named user: a session that is not found and one of another user
  // get the same refusal.
  async function renew(token: string, userId: string, refusal: number, response: Response): Promise<void> {
    const security = await sessions.renew(token);
    if (security?.user.id === userId) response.json(security);
    else response.status(refusal).json({ message: 'This sign-in is no longer valid. Please sign in again.' });
  }

  router.post('/use-token', ({ body }, response) =>
    renew(readText(body?.desktopSession), readText(body?.userId), 403, response),
  );
  router.post('/use-token/:session/:user', ({ params }, response) => renew(params.session, params.user, 404, response));

  router.post('/make-code', async (request, response) => {
    const security = await findSecurity(request);
    if (!security) {
      response.status(403).json({ message: 'Please sign in first.' });
      return;
    }
    const desktop = await sessions.begin(security.user);
    const code = makeCode();
    codes.set(hash(code), { token: desktop.desktopSession, expires: Date.now() + CODE_LIFETIME });
    response.json({ code, link: `corvane://${desktop.desktopSession}/${encodeURIComponent(security.user.id)}` });
  });

  router.post('/use-code', async ({ body }, response) => {
    // Codes hold capitals and digits only, so " abcd234567 " typed by hand hashes like
    // "ABCD234567".
    const code = hash(readText(body?.activationCode).trim().toUpperCase());
    const known = codes.get(code);
    // Deleted before the wait for `renew`, so a second request with the same code finds nothing.
    codes.delete(code);
    const security = known && known.expires > Date.now() ? await sessions.renew(known.token) : undefined;
    if (security) response.json(security);
    else response.status(403).json({ message: 'This code is not valid, or too old. Please ask for a new one.' });
  });
  return router;
}
