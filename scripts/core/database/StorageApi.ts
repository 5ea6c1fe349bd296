import { isRecord } from '../../../kernel/base/isRecord';
import type { AuthSource } from '../network/HttpService';

const HttpRequestType = { GET: 'GET', POST: 'POST', PUT: 'PUT', DELETE: 'DELETE' } as const;
type Method = keyof typeof HttpRequestType;
type Reply = Record<string, unknown> | unknown[] | null;

interface StorageRequest {
  url: string;
  method?: Method;
  data?: unknown;
}

declare global {
  var StorageApi: typeof StorageApiClient;
  var HttpRequestType: Record<Method, Method>;
}

const JSON_CONTENT = 'application/json; charset=utf-8';

function readFailure(text: string): Record<string, unknown> {
  try {
    const reply: unknown = JSON.parse(text);
    if (isRecord(reply)) {
      const { error, status } = reply;
      return { ...reply, code: isRecord(error) ? error['code'] : status };
    }
  } catch {
    // A reply that nobody can read says only that the service failed.
  }
  return { error: { code: 500 }, code: 500 };
}

/** Undefined when the reply is no JSON. */
function readSuccess(text: string): Reply | undefined {
  try {
    const reply: Reply = text ? JSON.parse(text) : null;
    return isRecord(reply) ? { ...reply, code: 200 } : reply;
  } catch {
    return undefined;
  }
}

/** A small client of the maker's cloud storage. Addresses are complete; the root only says that there is one. */
class StorageApiClient {
  readonly apiUrl: string;
  readonly authClient: AuthSource | undefined;

  constructor(apiUrl: string, authClient?: AuthSource) {
    if (!apiUrl) throw new Error('API url not specified in meta tag named STORAGE-API:ROOT-URL !');
    this.apiUrl = apiUrl;
    this.authClient = authClient;
  }

  createGetRequest = (url: string, data?: unknown) => this.createRequest({ url, data, requestType: 'GET' });
  createPostRequest = (url: string, data?: unknown) => this.createRequest({ url, data, requestType: 'POST' });
  createPutRequest = (url: string, data?: unknown) => this.createRequest({ url, data, requestType: 'PUT' });
  createDeleteRequest = (url: string, data?: unknown) => this.createRequest({ url, data, requestType: 'DELETE' });

  async createRequest({ url, data, requestType }: StorageRequest & { requestType: Method }): Promise<Reply> {
    const reply = await this.callStorageApi({ url, method: requestType, data });
    if (Array.isArray(reply) || String(reply?.['code']) === '200') return reply;
    throw reply;
  }

  async callStorageApi({ url, method, data }: StorageRequest, callback?: (reply: Reply) => void): Promise<Reply> {
    const verb = method ?? (data ? 'POST' : 'GET');
    const response = await fetch(url, {
      method: verb,
      credentials: 'include',
      headers: {
        Accept: JSON_CONTENT,
        'Content-Type': JSON_CONTENT,
        'Access-Control-Allow-Origin': '*',
        ...(this.authClient && { Authorization: `Bearer ${this.authClient.tryGetAccessToken()}` }),
      },
      // Browsers refuse to read with a body.
      body: data && verb !== 'GET' ? JSON.stringify(data) : null,
    }).catch(() => undefined);
    const text = (await response?.text().catch(() => '')) ?? '';
    const accepted = response?.ok ? readSuccess(text) : undefined;
    const reply = accepted === undefined ? readFailure(text) : accepted;
    try {
      callback?.(reply);
    } catch (error) {
      globalThis.reportAppError(error);
    }
    if (accepted === undefined) throw reply;
    return accepted;
  }
}

globalThis.StorageApi = StorageApiClient;
globalThis.HttpRequestType = HttpRequestType;
