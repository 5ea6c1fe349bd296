import { isRecord } from '../../../kernel/base/isRecord';
import { Services } from '../../core/services';
import { discardNoRemixObjects, type MarketplaceSettings } from './marketplaceRecords';
import { type MarketplaceRequest, MarketplaceRequestError, parseJson, sendRequest } from './marketplaceRequests';

/** The marketplace's answer to a sign-in, as it came. */
export interface MarketplaceToken {
  access_token: string;
  token_type: string;
  /** Seconds from when it was saved. */
  expires_in: number;
  refresh_token: string;
}

export interface MarketplaceUploadRequest {
  name: string;
  description: string;
  tags: string;
  files: { filename: string; bytes: number }[];
}

export type MarketplaceUser = Record<string, unknown>;
export type QueryParameters = Readonly<Record<string, string | number>>;

const ACCEPT = { Accept: 'application/json' };
const LOADING = 'Load data from MMF';

const toQuery = (parameters: QueryParameters = {}) =>
  Object.entries(parameters)
    .map(([name, value]) => `&${name}=${encodeURIComponent(value)}`)
    .join('');
const keyQuery = (key?: string) => (key ? `&key=${key}` : '');

/** A token that doesn't say how long it lasts is renewed before its first use. */
function readToken(value: unknown): MarketplaceToken | undefined {
  if (!isRecord(value) || typeof value.access_token !== 'string') return undefined;
  const { access_token, token_type, expires_in, refresh_token } = value;
  return {
    ...value,
    access_token,
    token_type: String(token_type ?? 'Bearer'),
    expires_in: Number(expires_in) || 0,
    refresh_token: String(refresh_token ?? ''),
  };
}

const unwrap = (answer: unknown): unknown => (isRecord(answer) && 'details' in answer ? answer.details : answer);

export const tokenKeyOf = (userId: string): string => `authTokenObject_${userId}`;
const timeKeyOf = (userId: string) => `tokenSaveTime_${userId}`;

/** The marketplace's web interface, and the session that one user of the editor has there. */
export class MyMiniFactoryApi {
  readonly apiUrl: string;
  readonly userId: string;
  readonly apiKey: string;
  authTokenObject: MarketplaceToken | undefined;
  tokenSaveTime: number | undefined;
  currentUser: MarketplaceUser | undefined;
  readonly #root: string;

  constructor(apiUrl: string, userId: string, { apiRoot, apiKey }: MarketplaceSettings) {
    this.apiUrl = apiUrl;
    this.userId = userId;
    this.apiKey = apiKey;
    this.#root = apiRoot;
    this.authTokenObject = readToken(parseJson(localStorage.getItem(tokenKeyOf(userId)) ?? ''));
    if (this.authTokenObject) this.tokenSaveTime = Number(localStorage.getItem(timeKeyOf(userId)));
  }

  getCurrentUserInfo = (): MarketplaceUser | undefined => this.currentUser;
  setCurrentUserInfo(user: MarketplaceUser): void {
    this.currentUser = user;
  }

  saveAuthToken(token: MarketplaceToken): void {
    this.authTokenObject = token;
    this.tokenSaveTime = Date.now();
    // The time first: other windows read both as soon as the token changes.
    localStorage.setItem(timeKeyOf(this.userId), String(this.tokenSaveTime));
    localStorage.setItem(tokenKeyOf(this.userId), JSON.stringify(token));
  }

  haveAuthToken = (): boolean => this.authTokenObject !== undefined;
  getAuthTokenObject = (): MarketplaceToken | undefined => this.authTokenObject;
  isAuthTokenExpired(): boolean {
    return Date.now() >= (this.tokenSaveTime ?? 0) + 1000 * (this.authTokenObject?.expires_in ?? 0);
  }

  removeMyminiFactorySession(): void {
    this.authTokenObject = undefined;
    this.tokenSaveTime = undefined;
    this.currentUser = undefined;
    localStorage.removeItem(tokenKeyOf(this.userId));
    localStorage.removeItem(timeKeyOf(this.userId));
  }

  /** By way of our own services, which add the program's secret. */
  async getAuthToken(url: string): Promise<MarketplaceToken> {
    const operation = 'Getting auth token';
    const options = { auth: Services.authClient };
    const answer = await Services.HttpService.postJSON(
      `${this.apiUrl}/my-mini-factory`,
      { type: 'post', url },
      options,
    ).catch((error) => {
      const outcome = { status: Number(error.statusCode), responseText: JSON.stringify({ error: error.error }) };
      throw new MarketplaceRequestError(operation, outcome, 'error');
    });
    const token = readToken(unwrap(answer));
    if (!token) throw new MarketplaceRequestError(operation, { status: 200, responseText: '' }, 'parsererror');
    return token;
  }

  async getUserDetails(): Promise<MarketplaceUser> {
    const user = await this.#load('/api/v2/user');
    return isRecord(user) ? user : {};
  }
  getObjectList(list: string, parameters?: QueryParameters): Promise<unknown> {
    const user = encodeURIComponent(String(this.currentUser?.['username']));
    return this.#load(`/api/v2/users/${user}/${list}?cache=12${toQuery(parameters)}`);
  }
  getCategoryList = (parameters?: QueryParameters): Promise<unknown> =>
    this.#load(`/api/v2/categories?cache=12${toQuery(parameters)}`);
  getCategoryObjectsByCategoryId = async (id: unknown): Promise<unknown> =>
    discardNoRemixObjects(await this.#load(`/api/v2/categories/${encodeURIComponent(String(id))}`));
  getObjectByObjectId = (id: unknown): Promise<unknown> =>
    this.#load(`/api/v2/objects/${encodeURIComponent(String(id))}`);
  getObjectByObjectIdAndAuthToken = (id: unknown): Promise<unknown> =>
    this.#load(`/api/v2/objects/${encodeURIComponent(String(id))}?key=${this.apiKey}`);
  getObjectsByPopularity = (key?: string): Promise<unknown> => this.#search('sort=popularity', {}, key);
  searchObjectByCategory = (id: unknown, parameters?: QueryParameters, key?: string): Promise<unknown> =>
    this.#search(`cat=${encodeURIComponent(String(id))}`, parameters, key);
  searchObject = (keyword: string, parameters?: QueryParameters, key?: string): Promise<unknown> =>
    this.#search(`q=${encodeURIComponent(keyword)}`, parameters, key);

  async createUploadObjectRequest(request: MarketplaceUploadRequest): Promise<unknown> {
    const url = `${this.#root}/api/v2/object`;
    return this.#ask('Upload operation to MMF', {
      method: 'POST',
      url,
      headers: this.#signedHeaders(),
      body: JSON.stringify(request),
    });
  }

  /** Anything but a "created" means that the file isn't there. */
  async uploadObjectBinaryString(uploadId: string, content: Blob): Promise<unknown> {
    const operation = 'Upload operation to MMF';
    const url = `${this.#root}/api/v2/file?upload_id=${encodeURIComponent(uploadId)}`;
    const outcome = await sendRequest(operation, {
      method: 'POST',
      url,
      headers: this.#signedHeaders(),
      body: content,
    });
    if (outcome.status !== 201) throw new MarketplaceRequestError(operation, outcome, 'error');
    return parseJson(outcome.responseText);
  }

  sendDirectRequest = (url: string, headers = this.#defaultHeaders()): Promise<unknown> =>
    this.#ask(LOADING, { url, headers });

  #load = (path: string): Promise<unknown> => this.sendDirectRequest(this.#root + path);

  /** With the program's key, the user's token stays here. */
  async #search(what: string, parameters?: QueryParameters, key?: string): Promise<unknown> {
    const url = `${this.#root}/api/v2/search?${what}${toQuery(parameters)}${keyQuery(key)}`;
    return discardNoRemixObjects(await this.sendDirectRequest(url, key ? ACCEPT : undefined));
  }

  async #ask(operation: string, request: MarketplaceRequest): Promise<unknown> {
    const outcome = await sendRequest(operation, request);
    const answer = parseJson(outcome.responseText);
    if (answer === undefined) throw new MarketplaceRequestError(operation, outcome, 'parsererror');
    return unwrap(answer);
  }

  #defaultHeaders(): Record<string, string> {
    return this.authTokenObject ? this.#signedHeaders() : ACCEPT;
  }

  #signedHeaders(): Record<string, string> {
    if (!this.authTokenObject) throw new Error('Nobody is signed in to the marketplace.');
    const { token_type, access_token } = this.authTokenObject;
    return { ...ACCEPT, Authorization: `${token_type} ${access_token}` };
  }
}
