import { Color } from 'three';
import { describe } from 'vitest';
import '../../kernel/threekv';
import { DrawingEdge, DrawingVertex } from '../../kernel/drawing/drawingEdge';
import { SweepGeometry } from '../../kernel/drawing/sweepGeometry';
import { Geometry } from '../../kernel/geometry/geometry';
import { Mesh } from '../../kernel/geometry/mesh';
import { PhongMaterial } from '../../kernel/materials/meshMaterials';
import { extrudeWholeMeshManifold } from '../../kernel/mesh/layers/thickness';
import { SphereGeometry } from '../../kernel/shapes/sphere';
import { joinObjects } from '../../scripts/edit/objectJoining';
import '../../scripts/scene/objects/objectAttributesService';
import { makeProfile, type Point, ring } from '../kernel/profiles';
import { makeCubeObject, prepareGeometry } from '../kernel/quadCube';
import { bench } from './figures';
import { aimAtMillion, MODEL_SIZES, makeTriangleSoup } from './models';

for (const size of MODEL_SIZES) {
  describe(`a painted solid of ${size} triangles`, async () => {
    const geometry = new Geometry();
    geometry.convertFromBufferGeometry(makeTriangleSoup(size));
    await geometry.mergeVerticesAndPopulateFaces();
    const mesh = new Mesh(await prepareGeometry(geometry), new PhongMaterial());
    const stripes = [0xff0000, 0x00ff00, 0x0000ff].map((hex) => new Color(hex));
    const colors = geometry.getColors();
    for (let corner = 0; corner < colors.length / 3; corner++) {
      stripes[Math.floor(corner / 3) % 3].toArray(colors, corner * 3);
    }
    bench('turn painted colours into materials', () => mesh.convertColorAttributeIntoMaterials());
    bench('give it a thickness', () => extrudeWholeMeshManifold(geometry, { thickness: 1 }), {
      aim: aimAtMillion(size, 8000),
    });
  });
}

describe('shapes and sketches', () => {
  const circle = Array.from(
    { length: 10_000 },
    (_, at): Point => [Math.cos(at / 1592) * 100, 0, Math.sin(at / 1592) * 100],
  );
  const sketch = makeProfile(circle, ring(10_000));
  bench('make the ball of the shapes panel', () => new SphereGeometry(50, 32, 16));
  bench('draw a sketch of 10,000 lines', () => sketch.drawGeometry());
  bench('move its vertices', () => sketch.updateRenderingBuffers());
  bench('find the 400 regions of 42 crossing lines', () => {
    const graph = new SweepGeometry();
    for (let at = 0; at <= 20; at++) {
      for (const [x1, y1, x2, y2] of [
        [at, 0, at, 20],
        [0, at, 20, at],
      ]) {
        const from = graph.addVertex(new DrawingVertex(x1, y1));
        graph.addEdge(new DrawingEdge(from, graph.addVertex(new DrawingVertex(x2, y2))));
        if (graph.edges.length > 1) graph.intersectLastEdge();
      }
    }
    graph.extractPrimitives();
  });
});

describe('200 cubes', async () => {
  const cube = await makeCubeObject(new PhongMaterial());
  const cubes = [cube, ...Array.from({ length: 199 }, () => cube.clone())];
  const progress = { aborting: false, signal: new AbortController().signal, beginStage: () => {}, report: () => {} };
  bench('group them', () => joinObjects(cubes, { welds: false }, progress), { aim: 2000 });
});
