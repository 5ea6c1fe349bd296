import type { RequestHandler, Response } from 'express';
import type { User } from './accounts';

/** The user whose token the request carries. */
export const userOf = (response: Response): User => response.locals['user'];

/** Lets only requests with the token of a signed-in user pass. */
export const createUserCheck =
  (findUser: (token: string) => Promise<User | undefined>): RequestHandler =>
  async ({ headers }, response, next) => {
    const token = /^Bearer (\w+)$/.exec(headers.authorization ?? '')?.[1];
    const user = token && (await findUser(token));
    if (!user) throw Object.assign(new Error('Sign in first.'), { status: 401 });
    response.locals['user'] = user;
    next();
  };
