import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fakeService } from '../../../tests/fakes/editorFakes';
import { reasonOf } from '../texts';
import { createHttpService } from './HttpService';

const page = (search = '') =>
  ({ location: new URL(`http://localhost/app/${search}`), pageContext: null }) as unknown as typeof globalThis;
/**
 * The tag is a fixed suffix, so a test can see in the requested address whether the service asked
 * for one.
 */
const makeService = (search?: string) =>
  createHttpService(page(search), { addAntiCacheTagToUrl: (url) => `${url}?tagged` });

const answer = (status: number, body = '', type = 'application/json') =>
  new Response(body, { status, statusText: status === 200 ? 'OK' : 'No', headers: { 'content-type': type } });
const requests = vi.fn<(url: string, options: RequestInit) => Promise<Response>>();

beforeEach(() => {
  vi.useFakeTimers();
  requests.mockReset();
  vi.stubGlobal('fetch', requests);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * The service passes its headers to fetch as a plain object, which is why they can be read by name
 * here.
 */
const headersOf = (call: number) => requests.mock.calls[call]?.[1].headers as Record<string, string>;

test('tries eleven times under one name, waiting longer each time', async () => {
  // Makes a new Response for each attempt, because the body of a Response can be read only once.
  requests.mockImplementation(async () => answer(503, '{"message":"later"}'));
  const started = Date.now();
  // The rejection is caught before the timers run; otherwise it would count as unhandled while the
  // test is still waiting for them.
  const failure = makeService()
    .get('/data?access_token=secret&q=1')
    .catch((error: unknown) => error);
  await vi.runAllTimersAsync();
  // Errors are reported: nobody must be able to sign in with one.
  const actionDetails = 'GET/data?access_token=…&q=1';
  expect(await failure).toMatchObject({ statusCode: 503, code: 503, message: 'later', actionDetails });
  expect(requests).toHaveBeenCalledTimes(11);
  // Ten waits of 80, 130, 180 and so on up to 530 milliseconds.
  expect(Date.now() - started).toBe(3050);
  expect(headersOf(10)['X-Retry-Context-Id']).toBe(headersOf(0)['X-Retry-Context-Id']);
  // The page has no user and no usage id was set, hence "anon" and "usage_not_set"; the final 1 is
  // the count of ids this service has made.
  expect(headersOf(0)['X-Retry-Context-Id']).toMatch(/_anon_usage_not_set_\w+_1$/);
});

test.each([400, 403, 404, 409, 501])('takes %i for an answer', async (status) => {
  // One shared Response is enough, since these statuses must end the attempts after the first,
  // although get repeats by default.
  requests.mockResolvedValue(answer(status, 'no such thing', 'text/plain'));
  await expect(makeService().get('/data')).rejects.toMatchObject({ statusCode: status, message: 'no such thing' });
  expect(requests).toHaveBeenCalledTimes(1);
});

test.each([
  ['JSON', answer(200, '{"a":1}'), { a: 1 }],
  ['text that should be JSON', answer(200, 'oops'), 'oops'],
  ['nothing', answer(200, ''), null],
])('reads %s', async (_, response, expected) => {
  requests.mockResolvedValue(response);
  expect(await makeService().getJSON('http://other/data', { useRetry: false })).toEqual(expected);
});

test('finds failures that a successful answer carries, and the code inside an error', async () => {
  // The answer itself is a 200, and the 404 comes from its body. It also stops the repeating that
  // getJSON turns on, so a single prepared answer suffices.
  requests.mockResolvedValueOnce(answer(200, '{"statusCode":404}'));
  await expect(makeService().getJSON('http://other/data')).rejects.toThrow('(200) (404)');
  requests.mockResolvedValueOnce(answer(500, '{"error":{"code":7},"message":"seven"}'));
  // The code inside "error" wins over the status 500 of the answer.
  await expect(makeService().postJSON('/data', {})).rejects.toMatchObject({ statusCode: 7, message: 'seven' });
});

test.each([
  ['no answer', () => Promise.reject(new TypeError('Failed to fetch')), 'messages/service/noAnswer'],
  ['an answer without a word', async () => answer(500), 'messages/service/failed'],
  ['an answer that says why', async () => answer(409, '{"message":"The name is taken"}'), 'The name is taken'],
])('tells the user why a request failed: %s', async (_, respond, reason) => {
  // Returns the key in place of a text, so the expectation can name the message that was chosen.
  fakeService('localizationService', { tryResolveTemplateString: (key) => String(key) });
  requests.mockImplementation(respond);
  const failure = await makeService()
    .postJSON('/data', {})
    .catch((error: unknown) => error);
  expect(reasonOf(failure)).toBe(reason);
});

test('reads a file into memory where the browser finds no room for it on the disk', async () => {
  const full = answer(200, 'solid');
  // Only the first answer refuses to become a Blob. The service has to ask a second time, and both
  // content and type must come from that second answer.
  full.blob = () => Promise.reject(new TypeError('Failed to fetch'));
  requests.mockResolvedValueOnce(full).mockResolvedValueOnce(answer(200, 'solid', 'model/stl'));
  const file = await makeService().downloadBlob('/files/1');
  expect([await file.text(), file.type]).toEqual(['solid', 'model/stl']);
});

test('asks with the token and the right credentials', async () => {
  requests.mockImplementation(async () => answer(200, '{}'));
  const http = makeService();
  await http.getJSON('data/x.json', { auth: { tryGetAccessToken: () => 'abc' } });
  await http.getJSON('/api/path');
  const [first, second] = requests.mock.calls;
  // A relative address with a file ending is treated like one on another origin and gets the tag
  // as a ".json" file; "/api/path" gets neither.
  expect(first).toEqual(['data/x.json?tagged', expect.objectContaining({ credentials: 'include' })]);
  expect(headersOf(0)['Authorization']).toBe('Bearer abc');
  expect(second).toEqual(['/api/path', expect.objectContaining({ credentials: 'same-origin' })]);
});

test('reads parameters of the page and of other addresses', () => {
  const http = makeService('?a=binarized-YWI=&b=x&b=y&c');
  // The value of a is decoded from its marked form, the later of two b wins, and c has no "=" and
  // so counts as absent.
  expect(['a', 'b', 'c'].map((name) => http.getParameterByName(name))).toEqual(['ab', 'y', null]);
  expect(http.getParameterByName('q', 'page?x=1&q=a+b%21')).toBe('a b!');
  // In a given address, by contrast, a name without "=" is present with an empty value.
  expect(http.getParameterByName('q', 'page?q&x=1')).toBe('');
});

test('a beacon leaves where the browser has no way of its own for it, and its failure stays unnoticed', () => {
  const [open, send] = [vi.fn(), vi.fn<(body: Blob) => void>().mockThrow(new Error('offline'))];
  const http = makeService();
  // The sender is chosen at the first beacon and not at creation, so these stubs still take effect
  // after makeService. Without keepalive and sendBeacon only XMLHttpRequest is left.
  vi.stubGlobal('Request', class {});
  vi.stubGlobal('navigator', {});
  vi.stubGlobal(
    'XMLHttpRequest',
    class {
      open = open;
      send = send;
      setRequestHeader() {}
    },
  );
  http.sendJSONBeacon('/usage/end', { at: 1 });
  expect(open).toHaveBeenCalledWith('POST', '/usage/end', false);
  expect(send.mock.calls[0]?.[0].type).toBe('text/plain');
});
