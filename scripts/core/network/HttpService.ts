/*
 * Sends the requests of the editor with fetch and gives back decoded answers or one kind of error.
 * The public methods only describe a request and settle its options; nearly all of them end in
 * makeAjaxRequest, which adds headers, repeats failed attempts and throws what makeError builds.
 * Below it, send turns every outcome into an Answer record, including a missing connection, so the
 * loop has a single thing to decide on. Beacons take a separate way without answer or repetition.
 * A service keeps its usage id, a request counter and the chosen beacon sender, while the parsed
 * page address lies on the global object.
 */
import { bodyOf, type FileContent } from '../../../kernel/base/fileBytes';
import { isRecord } from '../../../kernel/base/isRecord';
import { delay } from '../delay';
import { Corvane } from '../root';
import { type ServiceMap, Services } from '../services';
import { hideTokens } from './hideTokens';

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
  dataType?: 'json' | 'text' | 'binary' | 'file';
  withCredentials?: boolean;
}

/** How every failed request fails; the fields of a decoded error answer are copied onto it. */
export interface HttpRequestError extends Error {
  code: unknown;
  statusCode: unknown;
  statusText: string;
  requestSentFrom: string;
  actionDetails: string;
  /** Whether the message is the service's own, and not a technical one. */
  isExplained: boolean;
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
  /** For many files: a small one costs the page much less than as a Blob. */
  downloadFile(url: string, options?: HttpRequestOptions): Promise<FileContent>;
  putJSON(url: string, data: unknown, options?: HttpRequestOptions): Promise<unknown>;
  postJSON(url: string, data?: unknown, options?: HttpRequestOptions): Promise<unknown>;
  makeDeleteRequest(url: string, options?: HttpRequestOptions): Promise<unknown>;
  uploadBlob(url: string, blob: FileContent | undefined, options?: HttpRequestOptions): Promise<unknown>;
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

declare module '../services' {
  interface ServiceMap {
    HttpService: HttpService;
  }
}

declare module '../root' {
  interface RootMembers {
    Http: HttpService;
  }
}

declare global {
  var parsedLocation: ParsedLocation;
}

/**
 * Counts the repeats, so there are eleven attempts at most. The wait before repeat n is 30 + 50 *
 * n milliseconds: 80 before the first, 530 before the tenth, 3050 in all.
 */
const MAX_RETRIES = 10;
const RETRY_INTERVAL = 30;
const RETRY_INTERVAL_INCREMENT = 50;
/** Asking again would give the same answer. */
const FINAL_STATUSES = new Set([400, 403, 404, 409, 501]);
/** Some services answer 200 and put the failure into the body. */
const FAILURES_IN_BODY = new Set<unknown>([403, 404, 500]);
/** Of a larger file the page takes only what it needs at a time; in bytes. */
const SMALL_FILE = 100_000;
/**
 * Marks a value written by binarizeValue; parseQuery decodes what follows the mark.
 */
const BINARIZED = 'binarized-';
const JSON_CONTENT = 'application/json; charset=utf-8';

interface FailedAnswer {
  success: false;
  status: number;
  statusText: string;
  body: string;
  /** The status that a successful answer names in its body. */
  overridingStatus?: number;
}
type Answer = { success: true; value: unknown } | FailedAnswer;
type AnswerRecord = Record<string, unknown>;

function parseOr(text: string, instead: unknown): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return instead;
  }
}

/** Turns an error answer into a record, whatever the service wrote. */
function readErrorDetails(body: string, status: number): AnswerRecord {
  if (!body) return {};
  // A body that is not JSON becomes the message itself, so a plain "no such thing" later counts as
  // the service's own explanation.
  const details = parseOr(body, { message: body, statusCode: status });
  if (typeof details === 'string') return { responseText: details };
  if (typeof details === 'number' || typeof details === 'boolean') return { responseFlag: details };
  return isRecord(details) ? details : {};
}

function findStatusCode(details: AnswerRecord, status: number): unknown {
  const code = isRecord(details['error']) ? details['error']['code'] : undefined;
  // The most specific code wins: {"error":{"code":7}} in a 500 answer gives 7, and an empty body
  // leaves the HTTP status.
  return code ?? details['status'] ?? details['statusCode'] ?? status;
}

const isDownload = ({ dataType }: HttpRequest): boolean => dataType === 'binary' || dataType === 'file';

const ask = (request: HttpRequest): Promise<Response> =>
  fetch(request.url, {
    method: request.method ?? 'GET',
    headers: request.headers,
    body: request.body,
    credentials: request.withCredentials ? 'include' : 'same-origin',
  });

/** The browser writes large files to the disk, and fails where that has little room: memory takes them more slowly. */
async function readBlob(response: Response, request: HttpRequest): Promise<Blob> {
  try {
    return await response.blob();
  } catch {
    // The body of the first answer is used up by the failed attempt, so the file is requested
    // anew. If that fails as well, send turns the error into a failure with status 0.
    const again = await ask(request);
    if (!again.ok) throw new Error(`The file could not be read again: ${again.status}`);
    return new Blob([await again.arrayBuffer()], { type: again.headers.get('content-type') ?? '' });
  }
}

async function readFile(response: Response, request: HttpRequest): Promise<FileContent> {
  // Without a content-length the size counts as infinite, and the file is read as a Blob. A file
  // of exactly 100,000 bytes is still read into memory.
  const size = Number(response.headers.get('content-length') ?? Number.POSITIVE_INFINITY);
  if (size > SMALL_FILE) return readBlob(response, request);
  const bytes = new Uint8Array(await response.arrayBuffer());
  return { bytes, type: response.headers.get('content-type') ?? '', size: bytes.length };
}

async function readAnswer(response: Response, request: HttpRequest): Promise<Answer> {
  const { status, statusText } = response;
  if (isDownload(request)) {
    if (!response.ok) return { success: false, status, statusText, body: '' };
    // The body of a failed download is not read, so its error can only quote the status text.
    return { success: true, value: await (request.dataType === 'file' ? readFile : readBlob)(response, request) };
  }
  const body = await response.text();
  if (!response.ok) return { success: false, status, statusText, body };
  // The content type may be "application/json" or a kind such as "application/problem+json". A
  // request for JSON is parsed whatever the header says, and text that does not parse is returned
  // as text.
  const isJson = request.dataType === 'json' || /[/+]json\b/.test(response.headers.get('content-type') ?? '');
  const value = isJson ? parseOr(body, body) : body;
  // Compares numbers only: {"statusCode":404} is a failure, {"statusCode":"404"} is a value. The
  // answer's own status is kept beside the overriding one, and the error message shows both.
  if (request.dataType === 'json' && isRecord(value) && FAILURES_IN_BODY.has(value['statusCode'])) {
    return { success: false, status, statusText, body, overridingStatus: Number(value['statusCode']) };
  }
  // The test is on the body and not on the value, so that a JSON 0 or false comes through; only an
  // empty body gives null.
  return { success: true, value: body ? value : null };
}

async function send(request: HttpRequest): Promise<Answer> {
  try {
    // The await inside the try is needed: a promise returned directly would reject outside it.
    // Status 0 stands for having no usable answer and is not among the final statuses, so it may
    // be repeated.
    return await readAnswer(await ask(request), request);
  } catch {
    return { success: false, status: 0, statusText: '', body: '' };
  }
}

function makeError(request: HttpRequest, answer: FailedAnswer, sentFrom: string) {
  const { status, statusText, overridingStatus } = answer;
  const method = (request.method ?? 'GET').toUpperCase();
  const isFile = isDownload(request);
  const expected = isFile ? 'blob' : 'undefined';
  const details = isFile
    ? { statusCode: status, statusText, message: statusText }
    : readErrorDetails(answer.body, status);
  // The address goes through hideTokens before it enters the message and actionDetails, because
  // errors are reported.
  const url = hideTokens(request.url);
  const message = `Unable to process API request: ${method} to ${url} expecting ${expected} due status error (${status}) ${overridingStatus ? `(${overridingStatus})` : ''}`;
  // The decoded fields are copied first and the fixed ones over them, so an answer cannot replace
  // requestSentFrom or actionDetails with fields of its own. Only a message found in the details
  // makes the error explained; otherwise the technical one stays.
  return Object.assign(new Error(message), details, {
    message: details['message'] ? String(details['message']) : message,
    isExplained: Boolean(details['message']),
    code: details['code'] ?? status,
    statusCode: findStatusCode(details, status),
    statusText,
    requestSentFrom: sentFrom,
    actionDetails: `${method}${request.dataType ? `${request.dataType} ` : ''}${url}`,
  }) satisfies HttpRequestError;
}

function parseQuery(query: string): Map<string, string> {
  const parameters = new Map<string, string>();
  // A piece without "=" is skipped, and a repeated name keeps its last value: "?b=x&b=y&c" gives
  // just b with "y". Values are cut at the first "=", so the padding at the end of an encoded
  // value survives.
  for (const piece of query.split(/[?&]+/)) {
    const equals = piece.indexOf('=');
    if (equals < 0) continue;
    const value = piece.slice(equals + 1);
    parameters.set(
      piece.slice(0, equals),
      value.startsWith(BINARIZED) ? decodeBinarized(value.slice(BINARIZED.length)) : value,
    );
  }
  return parameters;
}

/** A damaged address must not stop the editor: the text then counts as it stands. */
function decodeBinarized(text: string): string {
  try {
    return atob(text);
  } catch {
    return text;
  }
}

function parseLocation({ protocol, hostname, host, pathname, hash, search }: Location): ParsedLocation {
  return {
    protocol,
    hostName: hostname,
    host,
    pathname,
    hash,
    queryString: search,
    parsedQueryString: parseQuery(search),
  };
}

function findParameter(name: string, url: string): string | null {
  // Escapes the name, so that the dot in "a.b" does not match just any character.
  const literal = name.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
  // The first match counts, and its value ends at "&" or "#". In "page?q&x=1" the name q has no
  // value group, which gives an empty text and not null.
  const found = new RegExp(`[?&]${literal}(=([^&#]*)|&|#|$)`).exec(url);
  if (!found) return null;
  return decodeURIComponent((found[2] ?? '').replaceAll('+', ' '));
}

/** An address with "//" or a file ending may lie on another origin, so it gets credentials and must answer JSON. */
function looksCrossDomain(url: string): boolean {
  return url.includes('//') || url.indexOf('.') > 0;
}

function applyCrossDomainRule(url: string, options: HttpRequestOptions): boolean {
  // A value given by the caller wins. The result is also written back into the options object,
  // which is why options must exist before this is called.
  options.crossDomain ??= looksCrossDomain(url);
  return options.crossDomain;
}

type BeaconSender = (url: string, body: Blob) => void;

function chooseBeaconSender(): BeaconSender {
  // A fetch with keepalive may outlive the page that started it.
  if ('keepalive' in Request.prototype) {
    console.info('Using fetch-based send-beacon impl');
    return (url, body) => {
      // This failure arrives after sendBeacon has returned, where the try in sendJSONBeacon cannot
      // catch it, so it needs its own handler.
      fetch(url, { method: 'POST', headers: { 'Content-Type': body.type }, body, keepalive: true }).catch((error) => {
        if (!Corvane.checkIsLocalRun()) return;
        // The message and stack of an Error are not enumerable and would be lost in the spread
        // below, so they are copied by name.
        const { message, stack } = error;
        console.error({ ...error, message, asyncError: true, codeLocation: stack });
      });
    };
  }
  if (typeof navigator.sendBeacon === 'function') {
    console.info('Using navigator-based send-beacon impl');
    return (url, body) => void navigator.sendBeacon(url, body);
  }
  console.info('Using XHR send-beacon impl');
  return (url, body) => {
    const request = new XMLHttpRequest();
    // Only a request that holds the page up is sure to leave before the page is gone.
    request.open('POST', url, false);
    request.withCredentials = true;
    request.setRequestHeader('Accept', '*/*');
    request.setRequestHeader('Content-Type', body.type);
    request.send(body);
  };
}

export function createHttpService(
  globals: typeof globalThis,
  browserDetector: Pick<ServiceMap['browserDetector'], 'addAntiCacheTagToUrl'>,
): HttpService {
  const userMark = globals.pageContext?.security?.user?.id ? 'me' : 'anon';
  // Parsed once, at creation. getParameterByName reads from here and so does not notice later
  // changes of the page's address.
  globals.parsedLocation = parseLocation(globals.location);
  let usageId = '';
  let requestsCount = 0;
  let sendBeacon: BeaconSender | undefined;

  const service: HttpService = {
    generateRequestId() {
      const random = [...crypto.getRandomValues(new Uint32Array(4))].map((number) => number.toString(36)).join('');
      const count = (++requestsCount).toString(36);
      // The parts are random digits, the user mark, the usage id, the time and a running count,
      // the last two in base 36. The count keeps ids of one service apart even within the same
      // millisecond.
      return [random, userMark, usageId || 'usage_not_set', Date.now().toString(36), count].join('_');
    },

    async makeAjaxRequest(request, options = {}) {
      // Its stack is only read, which takes long, when the request fails.
      const caller = new Error('Caller Stack for HTTP error');
      const headers = { ...request.headers };
      const token = options.auth?.tryGetAccessToken();
      // The token is read once, before the first attempt, and all repeats send the same one. An
      // empty token leaves the header out.
      if (token) headers['Authorization'] = `Bearer ${token}`;
      // Set outside the loop, so that every attempt carries the same id and can be recognised as
      // the same request.
      if (options.useRetry) headers['X-Retry-Context-Id'] = options.operationId ?? service.generateRequestId();
      // The headers are a copy, so the caller's object stays untouched. isDownload overrides any
      // dataType of the request.
      const prepared: HttpRequest = { ...request, headers, ...(options.isDownload && { dataType: 'binary' }) };

      for (let retries = 0; ; ) {
        const answer = await send(prepared);
        if (answer.success) return answer.value;
        if (
          !options.useRetry ||
          retries >= MAX_RETRIES ||
          FINAL_STATUSES.has(answer.overridingStatus ?? answer.status)
        ) {
          throw makeError(prepared, answer, caller.stack ?? '');
        }
        retries++;
        await delay(RETRY_INTERVAL + RETRY_INTERVAL_INCREMENT * retries);
      }
    },

    get(url, options = {}) {
      options.useRetry ??= true;
      return service.makeAjaxRequest({ url }, options);
    },

    getJSON(url, options = {}) {
      options.useRetry ??= true;
      // Both conditions together demand that ".json" occurs once, at the very end: "data/x.json"
      // gets the tag, "x.json?v=1" does not.
      const isJsonFile = url.endsWith('.json') && url.indexOf('.json') === url.length - 5;
      const address = options.useAntiCacheTag || isJsonFile ? browserDetector.addAntiCacheTagToUrl(url) : url;
      // The rule judges the address without its tag. On the same origin no dataType is set, so
      // JSON is recognised by the content type alone and failures inside a successful body are not
      // looked for.
      if (!applyCrossDomainRule(url, options)) return service.makeAjaxRequest({ url: address }, options);
      return service.makeAjaxRequest({ url: address, dataType: 'json', withCredentials: true }, options);
    },

    async downloadBlob(url, { useRetry = false, auth } = {}) {
      return (await service.makeAjaxRequest({ url }, { useRetry, auth, isDownload: true })) as Blob;
    },

    async downloadFile(url, { useRetry = false, auth } = {}) {
      return (await service.makeAjaxRequest({ url, dataType: 'file' }, { useRetry, auth })) as FileContent;
    },

    putJSON(url, data, options = {}) {
      applyCrossDomainRule(url, options);
      // A string is taken to be finished JSON and sent as it is, whereas postJSON stringifies
      // strings too.
      const body = typeof data === 'string' ? data : JSON.stringify(data);
      const headers = { 'Content-Type': JSON_CONTENT };
      return service.makeAjaxRequest(
        { url, method: 'PUT', body, headers, dataType: 'json', withCredentials: true },
        options,
      );
    },

    postJSON(url, data, options = {}) {
      const withCredentials = applyCrossDomainRule(url, options);
      const body = data === undefined || data === null ? null : JSON.stringify(data);
      const headers = { 'Content-Type': JSON_CONTENT };
      return service.makeAjaxRequest({ url, method: 'POST', body, headers, withCredentials }, options);
    },

    makeDeleteRequest: (url, options) => service.makeAjaxRequest({ url, method: 'DELETE' }, options),

    uploadBlob(url, blob, options) {
      if (!blob) globalThis.reportAppError(`No blob was provided for uploadBlob to ${url}`);
      else if (!blob.type) globalThis.reportAppError(`Blob does not have content type for uploadBlob to ${url}`);
      // Content without a type goes out as "application/octet-stream", and missing content as a
      // request with a null body.
      const headers = { 'content-type': blob?.type || 'application/octet-stream' };
      const body = blob ? bodyOf(blob) : null;
      return service.makeAjaxRequest({ url, method: 'POST', body, headers }, options);
    },

    postFormData: (url, form, options) => service.makeAjaxRequest({ url, method: 'POST', body: form }, options),

    sendJSONBeacon(url, data, auth) {
      // The token travels inside the body because navigator.sendBeacon offers no way to set
      // headers. All three senders get the same Blob, in which a marker line naming the real
      // content type comes before the JSON.
      const payload = auth
        ? { isProtectedPackage: true, authorization: `Bearer ${auth.tryGetAccessToken()}`, data }
        : (data ?? {});
      const body = new Blob([`BEACON-TYPE: application/json\r\n${JSON.stringify(payload)}`], { type: 'text/plain' });
      // Chosen at the first beacon and kept, so the browser is examined and the choice logged only
      // once.
      sendBeacon ??= chooseBeaconSender();
      try {
        sendBeacon(url, body);
      } catch (error) {
        console.debug('A beacon could not be sent', error);
      }
    },

    getParameterByName(name, url) {
      if (url !== undefined) return findParameter(name, url);
      return globals.parsedLocation.parsedQueryString.get(name) ?? null;
    },

    binarizeValue: (text) => BINARIZED + btoa(text),

    setAppUsageId(id) {
      // Applies to ids generated from now on; undefined brings back "usage_not_set".
      usageId = id ?? '';
    },
  };
  return service;
}

// The two names supply globals and browserDetector, in the order in which createHttpService takes
// them.
Services.addFactory('HttpService', ['globals', 'browserDetector', createHttpService]);
