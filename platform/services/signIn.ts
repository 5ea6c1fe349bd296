import type { Request, Response } from 'express';
import { Router } from 'express';
import { AccountError, type Accounts, type User } from './accounts';
import { createDesktopSignIn } from './desktopSignIn';
import { readText } from './outsideValues';
import type { SecurityRecord, Sessions } from './sessions';

/** The session token a request carries: as a cookie from pages, as a bearer token from scripts and the shell. */
function readToken(request: Request, cookieName: string): string | undefined {
  const bearer = /^Bearer (\w+)$/.exec(request.headers.authorization ?? '')?.[1];
  if (bearer) return bearer;
  const cookies = (request.headers.cookie ?? '').split('; ').map((cookie) => cookie.split('='));
  return cookies.find(([name]) => name === cookieName)?.[1];
}

/** Signs users in and tells who is behind a request. The cookie's name holds the port: runs side by side keep apart. */
export function createSignIn(accounts: Accounts, sessions: Sessions, port: number) {
  const cookieName = `corvane_session_${port}`;

  /** Who is not to be remembered gets a cookie that ends with the browser. */
  async function begin(user: User, response: Response, remember = true): Promise<SecurityRecord> {
    const security = await sessions.begin(user);
    response.cookie(cookieName, security.apiToken.access_token, {
      httpOnly: true,
      sameSite: 'lax',
      expires: remember ? new Date(security.apiToken.exp * 1000) : undefined,
    });
    return security;
  }

  const findSecurity = (request: Request) => sessions.find(readToken(request, cookieName));

  async function endSession(request: Request, response: Response): Promise<void> {
    const token = readToken(request, cookieName);
    if (token) await sessions.end(token);
    response.clearCookie(cookieName).json({});
  }

  const router = Router();
  router.use('/desktop', createDesktopSignIn(sessions, findSecurity));
  router.post('/register', async ({ body }, response) => {
    try {
      const user = await accounts.register(readText(body?.username), readText(body?.email), readText(body?.password));
      response.json(await begin(user, response));
    } catch (error) {
      if (!(error instanceof AccountError)) throw error;
      response.status(400).json({ message: error.message });
    }
  });
  router.post('/password-login', async ({ body }, response) => {
    const user = await accounts.checkPassword(readText(body?.nameOrEmail), readText(body?.password));
    if (user) response.json(await begin(user, response, body.rememberMe !== false));
    else response.status(403).json({ message: 'The name or the password is not right. Please try again.' });
  });
  router.post('/local-login', async (_request, response) => {
    response.json(await begin(await accounts.ensureLocal(), response));
  });
  router.post('/logout', endSession);
  // A 401 would be retried for seconds before the sign-in form shows.
  router.get('/me', async (request, response) => {
    const security = await findSecurity(request);
    if (security) response.json(security);
    else response.status(403).json({ message: 'Nobody is signed in.' });
  });
  return { router, findSecurity, endSession };
}
