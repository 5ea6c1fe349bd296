import { Vector3 } from 'three';
import { describe } from 'vitest';
import { BUILT_IN_FONTS } from '../../kernel/drawing/builtInFonts';
import { DrawingFonts } from '../../kernel/drawing/drawingFonts';
import { parseTypeface } from '../../kernel/drawing/typeface';
import type { Mesh } from '../../kernel/geometry/contracts';
import { toPathPoint } from '../../kernel/profile/outlines/paths';
import { appendEdge, appendVertex } from '../../kernel/profile/profileBuilder';
import { makeTypeface } from '../../tools/fonts/typefaces';
import { makeSoupMesh } from '../kernel/meshes';
import { startSketch } from '../kernel/sketching';
import { bench } from './figures';
import { makeTriangleSoup } from './models';

describe('drawing over a mesh of 900 thousand triangles', async () => {
  const mesh: Mesh = await makeSoupMesh(makeTriangleSoup(900_000));
  mesh.updateMatrixWorld(true);
  const { show, move } = startSketch();
  show(mesh);
  let x = 0;
  bench(
    'a hover',
    () => {
      x += 0.1;
      move(x % 10, 5);
    },
    { aim: 8 },
  );
});

describe('20 letters', async () => {
  const [font] = BUILT_IN_FONTS;
  DrawingFonts.addCustomFont('bench', 'Bench', parseTypeface(JSON.stringify(await makeTypeface(process.cwd(), font))));
  const mesh: Mesh = await makeSoupMesh(makeTriangleSoup(900_000));
  mesh.scale.setScalar(10);
  mesh.updateMatrixWorld(true);
  const writeText = (isOnObject: boolean) => {
    const sketch = startSketch('textDrawing', { text: 'Twenty letters, more', smoothness: 3, textAlign: 'bottom' });
    sketch.drawing._font = 'bench';
    if (isOnObject) {
      sketch.show(mesh);
      sketch.drawing.setDrawOnObject(true);
    }
    return sketch;
  };
  const { click, move } = writeText(false);
  click([-100, 0]);
  let x = 50;
  bench(
    'shown under the moving pointer',
    () => {
      x += 0.5;
      move(x, 5);
    },
    { aim: 16 },
  );
  bench(
    'wrapped onto a mesh of 900 thousand triangles',
    async () => {
      const sketch = writeText(true);
      sketch.click([-60, 0], [60, 10]);
      while (!sketch.told.some((line) => line !== 'started')) await new Promise((resolve) => setTimeout(resolve));
      if (sketch.points().length < 200) throw new Error(`Nothing was wrapped: ${sketch.told}`);
    },
    { aim: 5000 },
  );
});

describe('a sketch of 10 thousand edges', () => {
  const { click, geometry, drawing } = startSketch();
  for (let at = 0; at < 10_000; at++) {
    const place = new Vector3((at % 100) * 6 - 300, 0, Math.floor(at / 100) * 6 - 300);
    const a = appendVertex(geometry().getVertices(), place);
    appendEdge(geometry().getEdges(), a, appendVertex(geometry().getVertices(), place.setX(place.x + 3)));
  }
  drawing.target.refresh();
  let x = -310;
  bench(
    'one more line',
    () => {
      x += 0.37;
      click([x, 320], [x + 5, 330]);
    },
    { aim: 100 },
  );
});

describe('outlines of 5 thousand edges', () => {
  const outlines = Array.from({ length: 50 }, (_, at) =>
    Array.from({ length: 100 }, (_, step) => {
      const angle = (step / 50) * Math.PI;
      return toPathPoint(Math.cos(angle) * 4 + (at % 10) * 12, Math.sin(angle) * 4 + at);
    }),
  );
  bench(
    'written into a new sketch',
    () => {
      const { drawing } = startSketch();
      drawing.target.addShapes(outlines, { plane: drawing._intersectionPlane });
    },
    { aim: 1000 },
  );
});
