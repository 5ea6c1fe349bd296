/** Whoever holds the access token of requests; usually `authClient`. */
export interface AuthSource {
  /** The current access token, or an empty text. */
  tryGetAccessToken(): string;
}

export interface HttpRequestOptions {
  auth?: AuthSource;
  /** Whether failed attempts are repeated; on for reading, off for everything else unless given. */
  useRetry?: boolean;
  /** Names the request over all its attempts; made up when missing. */
  operationId?: string;
  isDownload?: boolean;
  crossDomain?: boolean;
  useAntiCacheTag?: boolean;
}

/** One request in full, for `makeAjaxRequest`. */
export interface HttpRequest {
  url: string;
  method?: string;
  headers?: Record<string, string>;
  body?: BodyInit | null;
  dataType?: 'json' | 'text' | 'binary';
  withCredentials?: boolean;
}

/** How every failed request fails; the fields of a decoded error answer are copied onto it. */
export interface HttpRequestError extends Error {
  code: unknown;
  statusCode: unknown;
  statusText: string;
  requestSentFrom: string;
  actionDetails: string;
  [field: string]: unknown;
}

export interface ParsedLocation {
  protocol: string;
  hostName: string;
  host: string;
  pathname: string;
  hash: string;
  queryString: string;
  parsedQueryString: ReadonlyMap<string, string>;
}

/** The editor's one way to speak HTTP. Answers are outside input: check them before use. */
export interface HttpService {
  get(url: string, options?: HttpRequestOptions): Promise<unknown>;
  getJSON(url: string, options?: HttpRequestOptions): Promise<unknown>;
  downloadBlob(url: string, options?: HttpRequestOptions): Promise<Blob>;
  putJSON(url: string, data: unknown, options?: HttpRequestOptions): Promise<unknown>;
  postJSON(url: string, data?: unknown, options?: HttpRequestOptions): Promise<unknown>;
  makeDeleteRequest(url: string, options?: HttpRequestOptions): Promise<unknown>;
  uploadBlob(url: string, blob: Blob | undefined, options?: HttpRequestOptions): Promise<unknown>;
  postFormData(url: string, form: FormData, options?: HttpRequestOptions): Promise<unknown>;
  /** Sends and forgets; leaves even while the page closes. */
  sendJSONBeacon(url: string, data?: unknown, auth?: AuthSource): void;
  /** A parameter of the given address, or of the page's own; null when it is absent. */
  getParameterByName(name: string, url?: string): string | null;
  binarizeValue(text: string): string;
  setAppUsageId(usageId: string | undefined): void;
  generateRequestId(): string;
  makeAjaxRequest(request: HttpRequest, options?: HttpRequestOptions): Promise<unknown>;
}

declare module './services' {
  interface ServiceMap {
    HttpService: HttpService;
  }
}

declare module './root' {
  interface RootMembers {
    Http: HttpService;
  }
}

declare global {
  var parsedLocation: ParsedLocation;
}
