// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { cacheDeploymentMedia } from './mediaCache';

const ID = '20260326051921394';
const MANIFEST = `/app/deployments/${ID}/deployment-bundle.json`;
const OPTIONS = { isDesktopApp: false, addAntiCacheToken: (url: string) => url };

let stores: Map<string, Map<string, Response>>;
let answers: Record<string, number[]>;
let put: (address: string) => void;

beforeEach(() => {
  vi.useFakeTimers();
  document.body.innerHTML = `
    <div id="cache-progress-modal" hidden><div data-value="0"></div></div>
    <div id="cache-failure-modal" hidden><div class="ignore-caching-issue" hidden><button></button></div></div>`;
  stores = new Map([['cache_old', new Map()]]);
  answers = {};
  put = () => {};
  vi.stubGlobal('pageContext', { environment: 'production' });
  vi.stubGlobal('reportAppError', vi.fn());
  vi.stubGlobal('reportAppWarning', vi.fn());
  vi.stubGlobal('caches', {
    open: async (name: string) => {
      const store = stores.get(name) ?? new Map();
      stores.set(name, store);
      return {
        put: async (address: string, response: Response) => {
          put(address);
          store.set(address, response);
        },
      };
    },
    keys: async () => [...stores.keys()],
    delete: async (name: string) => stores.delete(name),
  });
  vi.stubGlobal('fetch', async (url: string) => {
    const status = answers[url]?.shift() ?? 200;
    const files = ['/a.png', '/b.png'].map((file) => [file, 1, 'image/png']);
    return new Response(JSON.stringify({ count: 2, files }), { status });
  });
});
afterEach(() => vi.useRealTimers());

async function fill(): Promise<boolean | undefined> {
  const filled = cacheDeploymentMedia(ID, OPTIONS);
  await vi.advanceTimersByTimeAsync(2000);
  return filled;
}
const isShown = (id: string) => document.getElementById(id)?.hidden === false;

test('copies the files, also when some come late, and drops the caches of other builds', async () => {
  answers['/a.png'] = [500, 500, 500];
  expect(await fill()).toBe(true);
  expect([...stores].map(([name, files]) => [name, [...files.keys()]])).toEqual([
    [`cache_${ID}`, [MANIFEST, '/b.png', '/a.png']],
  ]);
  expect(isShown('cache-progress-modal')).toBe(false);
});

test('a missing file ends the start at once', async () => {
  answers['/b.png'] = [404];
  expect(await fill()).toBe(false);
  expect(isShown('cache-failure-modal')).toBe(true);
  const [[error]] = vi.mocked(reportAppError).mock.calls as [[Error]];
  expect(error.message).toBe(`Required file /b.png not found in deployment ${ID}`);
});

test('on a full disk the user may go on without the cache', async () => {
  put = () => {
    throw new DOMException('full', 'QuotaExceededError');
  };
  const filled = cacheDeploymentMedia(ID, OPTIONS);
  await vi.advanceTimersByTimeAsync(100);
  const button = document.querySelector<HTMLElement>('.ignore-caching-issue:not([hidden]) button');
  button?.click();
  expect(await filled).toBeUndefined();
  expect(isShown('cache-failure-modal')).toBe(false);
});
