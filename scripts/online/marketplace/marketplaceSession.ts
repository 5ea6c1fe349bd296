/*
 * Keeps the settings, the client of the present user and a renewal under way, and hands out access
 * tokens that haven't expired. Settings come first, since a client can't be built without them,
 * and the token is then read from the client. An expired token is exchanged through one shared
 * renewal, and a failed one may end the stored sign-in. A change of user, or of the stored token
 * in another tab, leads to a new client, so callers ask for the client again after waiting.
 */
import { isRecord } from '../../../kernel/base/isRecord';
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import { type MarketplaceToken, type MarketplaceUser, MyMiniFactoryApi, tokenKeyOf } from './marketplaceApi';
import type { MarketplaceSettings } from './marketplaceRecords';

/** Other parts of the editor know the missing sign-in by this text. */
export const NOT_LOGGED_IN = 'not logged in my mini factory';

/**
 * The text stands both as the message and as "error", the member in which a
 * MarketplaceRequestError keeps its reason.
 */
const makeNotLoggedIn = () => Object.assign(new Error(NOT_LOGGED_IN), { error: NOT_LOGGED_IN });

/**
 * Both roots are required, while a missing key becomes an empty string. It throws before anything
 * is kept, so the next call asks again.
 */
function readSettings(answer: unknown): MarketplaceSettings {
  const { apiRoot, signInRoot, apiKey } = isRecord(answer) && isRecord(answer.marketplace) ? answer.marketplace : {};
  if (!apiRoot || !signInRoot) throw new Error(text('marketplace/notSetUp'));
  return { apiRoot: String(apiRoot), signInRoot: String(signInRoot), apiKey: String(apiKey ?? '') };
}

/**
 * Values go in as they are, so the caller encodes them first. "/a/{id}" with id "7" gives "/a/7",
 * and a name without a value leaves nothing in its place.
 */
export function fillAddress(template: string, values: Readonly<Record<string, string>>): string {
  return template.replace(/\{(\w+)\}/g, (_, name: string) => values[name] ?? '');
}

/** The client of the present user, with a token that is good. */
export class MarketplaceSession {
  #settings: MarketplaceSettings | undefined;
  #client: MyMiniFactoryApi | undefined;
  /** A refresh token is good once, so all who need a new one wait for the same. */
  #renewal: Promise<MarketplaceToken> | undefined;

  constructor() {
    // The browser sends this event to the other pages of the same origin, not to the one that
    // wrote, so saving a token here doesn't drop the client.
    addEventListener('storage', ({ key }) => {
      if (this.#client && key === tokenKeyOf(this.#client.userId)) this.#client = undefined;
    });
  }

  /** Asked anew until there is a marketplace, so that a page may stay open while it is set up. */
  async getSettings(): Promise<MarketplaceSettings> {
    const address = Services.referencesManager.resolvePrefixedUrl('~api/outside-services');
    this.#settings ??= readSettings(
      await Services.HttpService.getJSON(address, { auth: Services.authClient, useRetry: false }),
    );
    return this.#settings;
  }

  async getClient(): Promise<MyMiniFactoryApi> {
    const settings = await this.getSettings();
    const userId = Services.securityContext.tryGetUserId() ?? '';
    // Without a client the left side is undefined, which differs from every user id, so the first
    // call builds one too.
    if (this.#client?.userId !== userId) {
      const { apiUrl } = Services.referencesManager.getReferences();
      this.#client = new MyMiniFactoryApi(apiUrl.replace(/\/$/, ''), userId, settings);
    }
    return this.#client;
  }

  async ensureAccessToken(): Promise<MarketplaceToken> {
    const client = await this.getClient();
    const token = client.getAuthTokenObject();
    if (!token) throw makeNotLoggedIn();
    if (!client.isAuthTokenExpired()) return token;
    // Cleared on success and on failure alike, so the next expiry starts a renewal of its own.
    this.#renewal ??= this.#renew(client, token).finally(() => {
      this.#renewal = undefined;
    });
    return this.#renewal;
  }

  async #renew(client: MyMiniFactoryApi, { refresh_token }: MarketplaceToken): Promise<MarketplaceToken> {
    const { signInRoot } = await this.getSettings();
    const template = '/v1/oauth/tokens?grant_type=refresh_token&refresh_token={refresh_token}';
    try {
      const address = fillAddress(template, { refresh_token: encodeURIComponent(refresh_token) });
      const token = await client.getAuthToken(signInRoot + address);
      client.saveAuthToken(token);
      return token;
    } catch (error) {
      // The client is fetched again because a storage event may have dropped it while the request
      // was under way.
      const current = await this.getClient();
      if (current.haveAuthToken() && !current.isAuthTokenExpired()) throw error;
      current.removeMyminiFactorySession();
      throw makeNotLoggedIn();
    }
  }

  async getUserDetails(): Promise<MarketplaceUser> {
    // Comes before the look at the known details, so that they aren't given out once the sign-in
    // is gone.
    await this.ensureAccessToken();
    const client = await this.getClient();
    const known = client.getCurrentUserInfo();
    if (known) return known;
    const user = await client.getUserDetails();
    client.setCurrentUserInfo(user);
    return user;
  }
}
