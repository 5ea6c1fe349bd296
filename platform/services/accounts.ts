/*
 * Keeps user accounts in two stores: one holds the accounts by id, the other leads from a hashed
 * user name or e-mail address to that id. Registering fills both, and a sign-in goes through the
 * names to the account and compares password hashes. The local account is written without a name
 * or password, so it is reached by its id alone.
 */
import { createHash, randomBytes, randomUUID, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';
import { RecordStore } from './recordStore';

const derive = promisify<string, Buffer, number, Buffer>(scrypt);

export interface User {
  id: string;
  username: string;
  _email: string;
  name: string;
  firstName: string;
  lastName: string;
  role: string;
  avatarFileId?: string;
  welcomeMessageSeen?: true;
}

interface Account {
  user: User;
  /**
   * Missing for the local account, which checkPassword therefore turns down.
   */
  password?: { salt: string; hash: string };
}

/** The account of whoever starts without signing up: one for this installation. */
const LOCAL_ACCOUNT = 'local';

export class AccountError extends Error {}

/**
 * "Ann " and "ann" count as the same name, both when registering and when signing in.
 */
const normalize = (nameOrEmail: string) => nameOrEmail.trim().toLowerCase();
const lookupId = (nameOrEmail: string) => createHash('sha256').update(normalize(nameOrEmail)).digest('hex');

/**
 * Each call draws a new salt, so equal passwords get different hashes. The salt must be stored
 * with the hash, or the hash could not be derived again.
 */
async function hashPassword(password: string) {
  const salt = randomBytes(16);
  return { salt: salt.toString('hex'), hash: (await derive(password, salt, 64)).toString('hex') };
}

function makeUser(id: string, username: string, email: string): User {
  return { id, username, _email: email, name: username, firstName: username, lastName: '', role: 'user' };
}

/** Who may sign in, found by user name or e-mail address. */
export class Accounts {
  readonly #accounts: RecordStore<Account>;
  readonly #names: RecordStore<{ id: string }>;
  /**
   * The end of the queue: settles once the latest registration has succeeded or failed.
   */
  #registrations: Promise<unknown> = Promise.resolve();

  constructor(dataFolder: string) {
    this.#accounts = new RecordStore(dataFolder, 'accounts');
    this.#names = new RecordStore(dataFolder, 'account-names');
  }

  /** One after another: two that ask for the same name at once must not both get it. */
  register(username: string, email: string, password: string): Promise<User> {
    const registered = this.#registrations.then(() => this.#register(username, email, password));
    // The queue goes on after a failure, which would otherwise reject all later registrations. The
    // caller still gets the error through the promise returned.
    this.#registrations = registered.catch(() => {});
    return registered;
  }

  async #register(username: string, email: string, password: string): Promise<User> {
    if (!username.trim() || !password) throw new AccountError('Please enter a user name and a password.');
    // An empty e-mail address is left out; otherwise the first account without one would block all
    // others without one.
    const names = [username, email].filter(Boolean).map(lookupId);
    if (names.some((name) => this.#names.has(name)))
      throw new AccountError('This name or e-mail address has an account already. Sign in instead.');
    const user = makeUser(randomUUID(), username.trim(), email.trim());
    // The account comes before its names, so that a stored name never leads to an account that is
    // yet to be written.
    await this.#accounts.write(user.id, { user, password: await hashPassword(password) });
    for (const name of names) await this.#names.write(name, { id: user.id });
    return user;
  }

  async checkPassword(nameOrEmail: string, password: string): Promise<User | undefined> {
    const name = await this.#names.read(lookupId(nameOrEmail));
    const account = name && (await this.#accounts.read(name.id));
    if (!account?.password) return undefined;
    const expected = Buffer.from(account.password.hash, 'hex');
    // Derived to the length of the stored hash, as timingSafeEqual throws when the lengths differ.
    const given = await derive(password, Buffer.from(account.password.salt, 'hex'), expected.length);
    return timingSafeEqual(given, expected) ? account.user : undefined;
  }

  async find(id: string): Promise<User | undefined> {
    return (await this.#accounts.read(id))?.user;
  }

  async markWelcomeSeen(id: string): Promise<void> {
    const account = await this.#accounts.read(id);
    if (!account) return;
    account.user.welcomeMessageSeen = true;
    // Writes the whole record as it was read, so the password stays in it.
    await this.#accounts.write(id, account);
  }

  async ensureLocal(): Promise<User> {
    // An account that exists is returned as stored, which keeps its welcomeMessageSeen across
    // calls.
    const known = await this.find(LOCAL_ACCOUNT);
    if (known) return known;
    const user = makeUser(LOCAL_ACCOUNT, 'Maker', '');
    await this.#accounts.write(LOCAL_ACCOUNT, { user });
    return user;
  }
}
