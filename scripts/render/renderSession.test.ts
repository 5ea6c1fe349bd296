// @vitest-environment happy-dom
import { BoxGeometry, Mesh } from 'three';
import { beforeEach, expect, test, vi } from 'vitest';
import { Services } from '../core/services';
import { HdriCatalogue } from './hdriCatalogue';
import { RenderSession } from './renderSession';
import { worldLightingLoader } from './worldLightingLoader';

// The session waits between frames and the client between attempts to connect; with a faked clock
// the tests decide when those waits end.
vi.useFakeTimers();
const references = { rendererUrl: 'http://backend', hdriSiteUrl: 'http://site', fetchProxyUrl: 'http://proxy' };
// A session reads the address while it is being constructed, so this has to be registered before
// the first one is made.
Services.addFactory('referencesManager', () => ({ getReferences: () => references }) as never);

/** The backend: what it was asked, and what it answers. */
let requests: string[];
/**
 * With isDown the request itself fails as without a network; a failure is answered as status 500
 * with that text.
 */
let backend: { version: string; convergence: number; isDown: boolean; failure?: string; files: string[] };
/**
 * Answers whatever is not addressed to the backend; the test of the catalogue sets it.
 */
let site: (url: string, signal?: AbortSignal | null) => Promise<Response>;

beforeEach(() => {
  // A session left over from an earlier test could otherwise wake up and add its requests to the
  // new list.
  vi.clearAllTimers();
  requests = [];
  backend = { version: '1.3.0', convergence: 0, isDown: false, files: [] };
  vi.stubGlobal('fetch', async (url: string, { method, headers, signal }: RequestInit) => {
    if (!url.startsWith(references.rendererUrl)) return site(url, signal);
    const route = url.split('/renderer')[1];
    // Noted before any failure, so vain attempts count as well. The pipeline's number is appended,
    // which makes 'GET /film0' the raw picture and 'GET /film1' the denoised one; a request to the
    // bare root is left as 'POST'.
    requests.push(`${method} ${route}${Object(headers)['X-Renderer-Image-Pipeline'] ?? ''}`.trim());
    if (backend.isDown) throw new TypeError('Failed to fetch');
    if (backend.failure) return new Response(backend.failure, { status: 500 });
    const answered = { 'X-Renderer-Version': backend.version, 'X-Renderer-Convergence': String(backend.convergence) };
    return new Response(route === '/file/' ? JSON.stringify(backend.files) : '', { headers: answered });
  });
});

/** Lets the time pass, and answers the requests since the last look. */
async function pass(milliseconds = 0): Promise<string[]> {
  // Zero milliseconds are useful too: the promises that are ready get their turn.
  await vi.advanceTimersByTimeAsync(milliseconds);
  return requests.splice(0);
}

async function open(): Promise<RenderSession> {
  const session = new RenderSession();
  // Takes the connecting request off the list, so that a test sees just what it caused itself.
  await pass();
  return session;
}

test.each([
  ['1.3.7', 'ok'],
  ['1.4.0', 'ok'],
  ['1.2.9', 'error'],
  ['2.3.0', 'error'],
])('waits for a backend, and takes its version %s as %s', async (version, state) => {
  Object.assign(backend, { version, isDown: true });
  const session = new RenderSession();
  // The client goes on asking while nobody answers, and the session refuses work until it has
  // connected.
  expect(await pass(1000)).toHaveLength(3);
  expect(() => session.updateMesh(new Mesh())).toThrow('Renderer: assert failed');
  backend.isDown = false;
  await pass(500);
  expect([session.state, session.error]).toEqual([state, state === 'ok' ? undefined : 'version_mismatch']);
});

test('a render is denoised half way, goes on from there, ends by itself, and starts anew with its scene', async () => {
  const session = await open();
  const shown: string[] = [];
  session.on('progress', ({ convergence }) => shown.push(convergence.toFixed(3)));
  session.create('', '');
  // Shown as -ln(0.01) / 11.5 = 0.400.
  backend.convergence = 0.99;
  expect(await pass(100)).toEqual(['POST /create', 'GET /film0']);
  session.denoise();
  // The frame that was already queued has lost its turn and asks for nothing, so the pause comes
  // first. Neither picture reports progress.
  expect([await pass(500), session.state2]).toEqual([['POST /pause', 'GET /film0', 'GET /film1'], 'denoised']);
  session.render_more();
  // This alone would show as 0.060, but the progress goes on from 0.400 and does not fall back.
  backend.convergence = 0.5;
  await pass(100);
  // -ln(0.00001) is 11.513, just above the scale, so the progress is capped at 1 and the render
  // pauses and denoises by itself.
  backend.convergence = 0.99999;
  await pass(100);
  expect([shown, session.state2]).toEqual([['0.400', '0.400', '1.000'], 'done']);
  expect(() => session.render_more()).toThrow('Renderer: assert failed');

  session.updateRender('');
  // New film settings need no further rendering: the paused picture is fetched again in both
  // forms.
  expect([await pass(), session.state2]).toEqual([['POST /update/render', 'GET /film0', 'GET /film1'], 'done']);
  backend.convergence = 0.5;
  session.updateScene([]);
  // A changed scene begins at 0, which is why 0.060 shows now.
  expect([await pass(100), shown.at(-1)]).toEqual([['POST /update/scene', 'POST /resume', 'GET /film0'], '0.060']);
  session.destructor();
  expect(await pass(1000)).toEqual(['POST /destroy']);
});

test.each([
  [{ isDown: true }, 'no_backend', undefined],
  [{ failure: 'Out of memory' }, 'renderer_exception', 'Out of memory'],
])('a failure %j drops what was queued, and a new client starts afresh', async (trouble, error, text) => {
  const session = await open();
  Object.assign(backend, trouble);
  for (const uuid of ['../a b', 'second']) session.updateMesh(Object.assign(new Mesh(new BoxGeometry()), { uuid }));
  // The second mesh is not sent after the first has failed. Dots and slashes of the id are
  // escaped, so it stays a single part of the path.
  expect(await pass()).toEqual(['PUT /file/%2E%2E%2Fa%20b.ply']);
  expect([session.state, session.error, session.renderer_exception]).toEqual(['error', error, text]);
  Object.assign(backend, { isDown: false, failure: undefined });
  session.reconstruct();
  // The failed client gets no destroy request; the one 'POST' comes from the new client
  // connecting.
  expect([await pass(), session.state, session.state2]).toEqual([['POST'], 'ok', 'idle']);
});

test('the catalogue knows what is installed, and an aborted download neither installs nor settles', async () => {
  const file = (url: string) => ({ url, size: 3 });
  const entries = {
    'sun.set': { name: 'Sunset', categories: ['sky'], tags: [], files: { '16k': file('/big'), '2k': file('/small') } },
    hall: { name: 'Hall', categories: [], tags: [], files: { '1k': file('/hall') } },
  };
  const asked: string[] = [];
  site = async (url, signal) => {
    asked.push(url);
    // Hangs until the download is aborted, and then fails.
    if (url.endsWith('/big')) await new Promise((_, reject) => signal?.addEventListener('abort', reject));
    return new Response(url.includes('data.json') ? JSON.stringify(entries) : 'exr');
  };
  backend.files = ['sun%2Eset_2k.exr', 'mesh.ply'];
  const catalogue = new HdriCatalogue(await open());
  const loadProfile = (hdri_id: string) => worldLightingLoader(catalogue, { world_lighting: 'hdri', hdri_id });
  // Before init the catalogue cannot find the map. The list of addresses checked below shows that
  // the site was not asked for it.
  await expect(loadProfile('hall_1k').when()).rejects.toThrow();
  await catalogue.init();
  expect(asked).toEqual(['http://proxy/api/fetch?url=http%3A%2F%2Fsite%2Fdownloads%2Fhdri%2Fdata.json']);
  // The name from the backend is unescaped and the mesh is left out. Resolutions go by number,
  // where plain text order would put '16k' first.
  expect(catalogue).toMatchObject({
    installed: ['sun.set_2k'],
    resolutions: ['1k', '2k', '16k'],
    categories: ['sky', 'downloaded'],
  });

  const aborted = loadProfile('sun.set_16k');
  aborted.abort();
  await loadProfile('hall_1k').when();
  catalogue.remove('sun.set_2k');
  // No upload of the 16k map appears, and its loader counts as in progress for good.
  expect(await pass()).toEqual(['GET /file/', 'PUT /file/hall_1k.exr', 'DELETE /file/sun%2Eset_2k.exr']);
  expect([aborted.inProgress(), catalogue.data.map(({ categories }) => categories)]).toEqual([
    true,
    [['downloaded'], ['sky']],
  ]);
});
