import { availableParallelism } from 'node:os';
import { BoxGeometry, TorusKnotGeometry } from 'three';
import { afterAll, describe } from 'vitest';
import { writePly } from '../../scripts/render/plyExporter';
import { lines, RunningBackend } from '../renderHands';
import { bench } from './figures';
import { aimAtMillion } from './models';

const backend = await RunningBackend.start(0);
afterAll(() => backend.stop());

const makeKnot = (triangles: number) => new TorusKnotGeometry(70, 22, triangles / 100, 50).translate(0, 0, 60);
const aim = (x: number) => lines('scene.camera', { 'lookat.orig': [x, -400, 350], 'lookat.target': [0, 0, 40] });
const dir = [0, -0.866, 0.5];
const stage =
  aim(200) +
  lines('scene.lights.sun', { type: 'sun', dir }) +
  lines('scene.lights.sky', { type: 'sky2', dir }) +
  (await backend.place('plate', new BoxGeometry(700, 700, 10).translate(0, 0, -5), { kd: [0.93, 0.93, 0.93] }));
/** The aims of whole pictures are meant for eight cores. */
const onAllCores = (aim: number) => (aim * 8) / availableParallelism();
const PREVIEW = { width: 400, height: 300, halt: 0.1 };

async function awaitFirstPicture(): Promise<void> {
  while ((await backend.fetchFilm()).pixels.at(-1) === 0);
}

for (const [size, firstAim, previewAim] of [
  [100_000, 1500, 4000],
  [1_000_000, 8000],
]) {
  describe(`rendering a knot of ${size} triangles under sun and sky`, () => {
    const knot = makeKnot(size).toNonIndexed();
    let scene = '';
    bench('write its PLY', () => writePly(knot), { aim: aimAtMillion(size, 500) });
    const sendAndWait = async () => {
      scene = stage + (await backend.place('knot', knot, { kd: [0.7, 0.7, 0.7] }));
      await backend.create(scene, PREVIEW);
      await awaitFirstPicture();
    };
    const moveAndWait = async () => {
      await backend.send('POST', '/update/scene', JSON.stringify([{ action: 'Parse', config: aim(220) }]));
      await awaitFirstPicture();
    };
    bench('send it and get the first picture of a preview', sendAndWait, { aim: firstAim });
    bench('a new picture after a camera move', moveAndWait, { aim: 300 });
    const finish = async (film: typeof PREVIEW) => {
      await backend.create(scene, film);
      await backend.finish(100);
    };
    bench('finish a preview', () => finish(PREVIEW), { aim: previewAim && onAllCores(previewAim) });
    if (size > 100_000) return;
    bench('4.9 million paths', () => finish({ width: 640, height: 480, halt: 1 }), { aim: onAllCores(1536) });
    bench('finish 1280x960', () => finish({ width: 1280, height: 960, halt: 0.03 }), { aim: onAllCores(30_000) });
    bench('16 samples at 1600x1200', () => finish({ width: 1600, height: 1200, halt: 1 }));
    bench('denoise 1600x1200', () => backend.fetchFilm(1), { aim: onAllCores(3000) });
  });
}
