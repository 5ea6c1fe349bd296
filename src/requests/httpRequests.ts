import { loggableUrl } from '../logs/loggableUrl';
import type { LogWriter } from '../logs/logWriter';
import type { SecurityRecord } from '../signIn/securityRecord';

interface RequestOptions {
  useAuth?: boolean;
  noSession?: boolean;
  onHeader?(name: string, value: string): void;
}

interface ShellRequest extends RequestOptions {
  method: string;
  url: string;
  headers?: Record<string, string>;
  data?: unknown;
}

/** Status 0: no reply came, or it could not be read. */
export class RequestFailure extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message);
  }
}

export interface HttpRequests {
  getRequestHeaders(useAuth?: boolean, noSession?: boolean): Record<string, string>;
  getJSON(url: string, options?: RequestOptions): Promise<unknown>;
  postJSON(url: string, body: unknown, options?: RequestOptions): Promise<unknown>;
  getBuffer(url: string, options?: RequestOptions): Promise<Buffer>;
  /** Judges no status: the reply is the caller's. */
  sendRequest(request: ShellRequest): Promise<Response>;
}

const isBytes = (data: unknown): data is Uint8Array<ArrayBuffer> => data instanceof Uint8Array;

function readData({ method, url, data }: ShellRequest): { body?: BodyInit; isJson: boolean } {
  if (data === undefined || data === null) {
    if (method === 'GET' || method === 'DELETE') return { isJson: false };
    throw new Error(`Data not provided for ${method} to ${loggableUrl(url)}`);
  }
  if (isBytes(data) || typeof data === 'string' || data instanceof ReadableStream) return { body: data, isJson: false };
  if (typeof data === 'object') return { body: JSON.stringify(data), isJson: true };
  throw new Error('Unsupported variant of data');
}

export const readBufferFromResponse = async (reply: Response) => Buffer.from(await reply.arrayBuffer());

export function createHttpRequests(options: {
  fetch: typeof fetch;
  userAgent: string;
  console: LogWriter;
  findSecurity(): SecurityRecord | null | undefined;
}): HttpRequests {
  const { userAgent, console, findSecurity } = options;

  function getRequestHeaders(useAuth = true, noSession = false): Record<string, string> {
    const security = findSecurity();
    const session = noSession ? 'no-session' : security?.sessionID;
    return {
      'user-agent': userAgent,
      ...(session && { 'x-session-id': session }),
      ...(useAuth && { Authorization: `Bearer ${security?.apiToken?.access_token}` }),
    };
  }

  async function request<Result>(
    sent: ShellRequest & { body?: BodyInit },
    read: (reply: Response) => Promise<Result>,
  ): Promise<Result> {
    const { method, url, body, onHeader } = sent;
    try {
      const headers = { ...sent.headers, ...getRequestHeaders(sent.useAuth, sent.noSession) };
      const reply = await options.fetch(url, { method, headers, ...(body !== undefined && { body }) });
      if (onHeader) reply.headers.forEach((value, name) => void onHeader(name, value));
      if (reply.ok) return await read(reply);
      const message = `${method} request to ${loggableUrl(url)} failed`;
      console.error({ message, url: loggableUrl(url), method, status: reply.status });
      throw new RequestFailure(reply.status, message);
    } catch (error) {
      if (error instanceof RequestFailure) throw error;
      throw new RequestFailure(0, error instanceof Error ? error.message : String(error));
    }
  }

  return {
    getRequestHeaders,
    getJSON: (url, asked) => request({ ...asked, method: 'GET', url }, (reply) => reply.json()),
    getBuffer: (url, asked) => request({ ...asked, method: 'GET', url }, readBufferFromResponse),
    postJSON(url, data, asked) {
      const body = isBytes(data) || typeof data === 'string' ? data : JSON.stringify(data);
      const headers = { 'Content-Type': 'application/json' };
      return request({ ...asked, method: 'POST', url, headers, body }, (reply) => reply.json());
    },
    async sendRequest(sent) {
      const { body, isJson } = readData(sent);
      const headers = {
        ...(isJson && { 'Content-Type': 'application/json' }),
        ...sent.headers,
        ...getRequestHeaders(sent.useAuth, sent.noSession),
      };
      const reply = await options.fetch(sent.url, {
        method: sent.method,
        headers,
        ...(body !== undefined && { body }),
        // A body that is still on its way can't wait for the reply's.
        ...(body instanceof ReadableStream && { duplex: 'half' }),
      });
      if (sent.onHeader) reply.headers.forEach((value, name) => void sent.onHeader?.(name, value));
      return reply;
    },
  };
}
