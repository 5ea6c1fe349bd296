import { BoxGeometry, TorusKnotGeometry } from 'three';
import { afterAll, bench, describe } from 'vitest';
import { writePly } from '../../scripts/render/plyExporter';
import { lines, RunningBackend } from '../renderHands';

const ONCE = { iterations: 1, time: 0, warmupIterations: 0, warmupTime: 0 };
const backend = await RunningBackend.start(Number(process.env['CORVANE_RENDER_THREADS'] ?? 0));
afterAll(() => backend.stop());

const measure = (name: string, work: () => unknown) => bench(name, async () => void (await work()), ONCE);
const makeKnot = (triangles: number) => new TorusKnotGeometry(70, 22, triangles / 100, 50).translate(0, 0, 60);
const aim = (x: number) => lines('scene.camera', { 'lookat.orig': [x, -400, 350], 'lookat.target': [0, 0, 40] });
const dir = [0, -0.866, 0.5];
const stage =
  aim(200) +
  lines('scene.lights.sun', { type: 'sun', dir }) +
  lines('scene.lights.sky', { type: 'sky2', dir }) +
  (await backend.place('plate', new BoxGeometry(700, 700, 10).translate(0, 0, -5), { kd: [0.93, 0.93, 0.93] }));
const PREVIEW = { width: 400, height: 300, halt: 0.1 };

async function awaitFirstPicture(): Promise<void> {
  while ((await backend.fetchFilm()).pixels.at(-1) === 0);
}

for (const size of [100_000, 1_000_000]) {
  describe(`rendering a knot of ${size} triangles under sun and sky`, () => {
    const knot = makeKnot(size).toNonIndexed();
    let scene = '';
    measure('write its PLY', () => writePly(knot));
    measure('send it and get the first picture of a preview', async () => {
      scene = stage + (await backend.place('knot', knot, { kd: [0.7, 0.7, 0.7] }));
      await backend.create(scene, PREVIEW);
      await awaitFirstPicture();
    });
    measure('a new picture after a camera move', async () => {
      await backend.send('POST', '/update/scene', JSON.stringify([{ action: 'Parse', config: aim(220) }]));
      await awaitFirstPicture();
    });
    const finish = async (film: typeof PREVIEW) => {
      await backend.create(scene, film);
      await backend.finish(100);
    };
    measure('finish a preview', () => finish(PREVIEW));
    if (size > 100_000) return;
    measure('4.9 million paths', () => finish({ width: 640, height: 480, halt: 1 }));
    measure('finish 1280x960', () => finish({ width: 1280, height: 960, halt: 0.03 }));
    measure('16 samples at 1600x1200', () => finish({ width: 1600, height: 1200, halt: 1 }));
    measure('denoise 1600x1200', () => backend.fetchFilm(1));
  });
}
