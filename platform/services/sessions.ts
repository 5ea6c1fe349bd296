import { createHash, randomBytes } from 'node:crypto';
import type { Accounts, User } from './accounts';
import { RecordStore } from './recordStore';

const LIFETIME = 30 * 24 * 3600 * 1000;

interface Session {
  userId: string;
  sessionID: string;
  expires: number;
}

/** What the editor and the shell receive about a signed-in user. */
export interface SecurityRecord {
  user: User;
  apiToken: { access_token: string; exp: number };
  isActive: true;
  sessionID: string;
  desktopSession: string;
}

const hash = (token: string) => createHash('sha256').update(token).digest('hex');

/** Sessions are kept under the hashes of their tokens: the folder gives nobody a way in. */
export class Sessions {
  readonly #accounts: Accounts;
  readonly #sessions: RecordStore<Session>;

  constructor(dataFolder: string, accounts: Accounts) {
    this.#accounts = accounts;
    this.#sessions = new RecordStore(dataFolder, 'sessions');
  }

  async begin(user: User): Promise<SecurityRecord> {
    const token = randomBytes(32).toString('hex');
    const session = { userId: user.id, sessionID: randomBytes(16).toString('hex'), expires: Date.now() + LIFETIME };
    await this.#sessions.write(hash(token), session);
    return this.#describe(token, session, user);
  }

  async find(token: string | undefined): Promise<SecurityRecord | undefined> {
    const session = token && (await this.#sessions.read(hash(token)));
    if (!session || session.expires < Date.now()) return undefined;
    const user = await this.#accounts.find(session.userId);
    return user && this.#describe(token, session, user);
  }

  /** As `find`, and the session lasts its full time again; on a full disk it keeps the time it has. */
  async renew(token: string): Promise<SecurityRecord | undefined> {
    const session = token && (await this.#sessions.read(hash(token)));
    if (!session || !(await this.find(token))) return undefined;
    await this.#sessions.write(hash(token), { ...session, expires: Date.now() + LIFETIME }).catch(console.error);
    return this.find(token);
  }

  async end(token: string): Promise<void> {
    await this.#sessions.delete(hash(token));
  }

  #describe(token: string, session: Session, user: User): SecurityRecord {
    return {
      user,
      apiToken: { access_token: token, exp: Math.floor(session.expires / 1000) },
      isActive: true,
      sessionID: session.sessionID,
      desktopSession: token,
    };
  }
}
