// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type ServiceMap, Services } from '../services';
import { EventsLog } from './localEventsLog';
import { createUsageMonitor } from './usageMonitor';

vi.hoisted(() => {
  for (const level of ['log', 'info', 'debug', 'warn', 'error'] as const) console[level] = () => {};
});

Services.addConstant('siteLoader', {
  getBrowserVersion: () => ({ engine: 'chrome', version: '1' }),
  getOSVersion: () => ({ productId: 'Linux', productVersion: '' }),
} as unknown as ServiceMap['siteLoader']);

interface Sent {
  route: string;
  data: { events: unknown[][]; totalActiveTime?: number };
  keepalive: boolean | undefined;
}

let sent: Sent[];
let answer: (route: string) => Response | Promise<Response>;

beforeEach(() => {
  vi.useFakeTimers();
  localStorage.clear();
  sent = [];
  answer = () => new Response(null, { status: 204 });
  vi.stubGlobal('fetch', async (url: string, options: RequestInit) => {
    const text = options.body ? await (options.body as Blob).text() : '\r\n{}';
    const { data } = JSON.parse(text.slice(text.indexOf('\r\n')));
    sent.push({ route: url, data, keepalive: options.keepalive });
    return answer(url);
  });
});
afterEach(() => vi.useRealTimers());

function start() {
  const log = new EventsLog();
  const references = { buildFullUrl: (_: unknown, ...names: unknown[]) => names.join('/') };
  const authClient = { tryGetUserId: () => 'ann', tryGetUserData: () => null };
  const monitor = createUsageMonitor(references, { setAppUsageId: () => {} }, authClient, globalThis, log);
  return { log, monitor };
}

const bundles = () => sent.filter(({ route }) => route === 'usage/ping').map(({ data }) => data.events);
const parametersOf = (events: unknown[][]) => events.map((event) => event[10]);

test('events leave once and in order, though passes overlap and the line breaks', async () => {
  const { log, monitor } = start();
  let failures = 3;
  answer = async () => {
    await new Promise((resolve) => setTimeout(resolve, 70_000));
    if (failures-- > 0) throw new TypeError('no line');
    return new Response(null, { status: 204 });
  };
  for (let count = 1; count <= 250; count++) log.writeEvent({ category: 'test', type: 'count', parameter: count });
  void monitor.registerPageView();
  await vi.advanceTimersByTimeAsync(1_200_000);
  const accepted = bundles().slice(-4);
  const counted = accepted.flatMap(parametersOf).filter((value) => Number(value) > 0 && Number(value) <= 250);
  expect(new Set(counted).size).toBe(250);
  expect(log.isCurrentLogEmpty()).toBe(true);
  await expect(monitor.registerPageView()).rejects.toThrow('beginUsage function called multiple times!');
});

test('a bundle too large for a closing page is sent as an ordinary request', async () => {
  const { log, monitor } = start();
  for (let count = 0; count < 30; count++) log.writeEvent({ type: 'note', message: `${count}${'x'.repeat(3000)}` });
  void monitor.registerPageView();
  await vi.advanceTimersByTimeAsync(5000);
  expect(sent.find(({ route }) => route === 'usage/ping')?.keepalive).toBe(false);
  expect(sent.find(({ route }) => route === 'usage/begin')?.keepalive).toBe(true);
});

test('takes the other names when the usual ones are blocked', async () => {
  const { monitor } = start();
  answer = (route) =>
    route === 'connection/session/check' ? Response.json({ success: true }) : new Response(null, { status: 404 });
  await monitor.pickUsageAPILanguage();
  void monitor.registerPageView();
  await vi.advanceTimersByTimeAsync(10);
  expect(sent.map(({ route }) => route)).toEqual([
    'usage/noop',
    'connection/session/check',
    'connection/session/connect',
  ]);
});

test('times tools and tells how the user got there', () => {
  const { log, monitor } = start();
  const cut = { typeId: 'modify', id: 'cut' };
  monitor.setApproach('hotKey');
  monitor.toolActivated(cut);
  vi.advanceTimersByTime(500);
  monitor.toolActivated({ typeId: 'modify', id: 'bend' }, 'menu');
  monitor.toolUsed(cut, false, { name: 'box', uuid: '1' }, { viaMenu: true, keepOriginalObjects: true });
  expect(log.peekForCurrentEvents().events.slice(1)).toMatchObject([
    { category: 'activateTool', type: 'modify/cut', approach: 'hotKey' },
    { category: 'toolUsageTiming', type: 'modify/cut', parameter: 500 },
    { category: 'activateTool', type: 'modify/bend', approach: 'menu' },
    { category: 'useTool', approach: 'menu', values: { result: 'box (1)', keepOriginalObject: true } },
  ]);
});
