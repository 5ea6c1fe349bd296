import { describe } from 'vitest';
import '../../kernel/threekv';
import { finishSculpted, makeDynamic, readSculptedMesh } from '../../kernel/sculpt/sculptedMesh';
import { SphereGeometry } from '../../kernel/shapes/sphere';
import { prepare } from '../kernel/meshes';
import { pointerAt, SculptStudio } from '../kernel/sculptStudio';
import { bench } from './figures';

const makeBall = async (triangles: number) => {
  const segments = Math.round(Math.sqrt(triangles) / 2) * 2;
  return prepare(await new SphereGeometry(50, segments, segments / 2));
};

/** Each call is one stamp of a stroke that goes to and fro. */
function stampsOf(studio: SculptStudio, radius: number, options = {}): () => void {
  let stamps = 0;
  return () => {
    const brush = studio.choose('BRUSH', { _radius: studio.pixelsOf(radius), _intensity: 0.02 }, options);
    if (stamps === 0) studio.app.onDeviceDown(pointerAt([0, 0]));
    const step = brush._lockPosition ? brush._radius + stamps / 10 : (stamps % 2 === 0 ? 0.16 : 0) * brush._radius;
    stamps++;
    studio.app.onDeviceMove(pointerAt([step, 0]));
  };
}

describe('sculpting a million triangles', async () => {
  const geometry = await makeBall(1_000_000);
  const studio = new SculptStudio(geometry);
  const { app, mesh } = studio;
  bench('a hover', () => app.onDeviceMove(pointerAt([Math.random() * 50, 13])), { aim: 1 });
  bench('a stamp over 2,000 vertices', stampsOf(studio, 9.5), { aim: 4 });
  bench('a step in lock mode over 2,000 vertices', stampsOf(studio, 9.5, { _lockPosition: true }), { aim: 12 });
  bench('a stamp over 40,000 vertices', stampsOf(studio, 41, { _lockPosition: false }), { aim: 50 });
  bench(
    'a press, a small stamp and the release',
    () => {
      studio.choose('BRUSH', { _radius: 20 });
      studio.stroke([0, 0], [4, 0]);
    },
    { aim: 100 },
  );
  bench('inverting the mask', () => app.runAsStroke(app._sculpt.getTool('MASKING'), (brush) => brush.invert()), {
    aim: 500,
  });
  bench('Smooth All', () => app.runAsStroke(app._sculpt.getTool('SMOOTH'), (brush) => brush.smoothAll(0.2)), {
    aim: 2000,
  });
  bench('the sculpting data of the opening', () => geometry.initSculptingData(), { aim: 4000 });
  bench('Apply', () => finishSculpted(geometry, mesh.getMaterialParameters()), { aim: 4000, once: true });
});

describe('dynamic topology at 200,000 triangles', async () => {
  const studio = new SculptStudio(await makeBall(200_000));
  makeDynamic(studio.geometry);
  let x = -100;
  const stamp = () => {
    studio.choose('BRUSH', { _radius: 6 });
    if (x === -100) studio.app.onDeviceDown(pointerAt([x, 0]));
    studio.app.onDeviceMove(pointerAt([++x, 0]));
  };
  bench('a stamp', stamp, { aim: 10 });
  bench('the copy at press and release', () => structuredClone(readSculptedMesh(studio.geometry)), { aim: 100 });
});
