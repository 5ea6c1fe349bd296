import { SphereGeometry } from 'three';
import { describe } from 'vitest';
import { bevelEdges } from '../../kernel/algorithms/bevel/bevelEdges';
import { Resolution } from '../../kernel/algorithms/resolution';
import { runAtOnce } from '../../kernel/base/slices';
import { Mesh } from '../../kernel/geometry/mesh';
import { packTriangles } from '../../libs/native/geometry';
import { chamfer, fillet, subdivide as subdivideLines } from '../../libs/profiles_cpp/corners';
import { simplify as simplifyLines } from '../../libs/profiles_cpp/simplify';
import { InputMessage } from '../../libs/qeec/messages';
import { simplify, startSimplifier } from '../../libs/qeec/simplify';
import { subdivide } from '../../libs/subdivision/subdivide';
import { remesh } from '../../libs/tessellation/remesh';
import { makeCellCube, makeGeometry } from '../kernel/meshes';
import { trianglesOf } from '../kernel/solids';
import { bench } from './figures';
import { makeTriangleSoup } from './models';

describe('edges', async () => {
  const cube = await makeCellCube(1);
  const copies = [...Array(1250).keys()];
  const cubes = await makeGeometry(
    copies.flatMap((copy) => [...cube.getVertices()].map((value, at) => (at % 3 ? value : value + copy * 200))),
    copies.flatMap((copy) => [...cube.getFaces()].map((vertex) => vertex + copy * 8)),
  );
  const settings = {
    sizeWithin: () => 10,
    level: 4,
    profileOffset: 0.5,
    profileWeight: 0.5,
    nonManifold: false,
    fillPolygons: true,
    fillEdges: true,
    fillCorners: true,
  };
  bench('round 12 edges', () => runAtOnce(bevelEdges(cube, undefined, settings)), { aim: 20 });
  bench('round 15,000 edges', () => runAtOnce(bevelEdges(cubes, undefined, settings)), { aim: 2000 });
});

describe('surfaces', async () => {
  await startSimplifier();
  const soup = packTriangles(makeTriangleSoup(1_000_000));
  const thin = (preserveTopology: boolean) =>
    simplify(
      { ...InputMessage.empty(), mesh: soup, targetSimplices: 100_000, normalCheck: true, preserveTopology },
      () => {},
    );
  bench('thin a million triangles to a tenth', () => thin(false), { aim: 6000 });
  bench('the same, keeping every hole', () => thin(true), { aim: 25_000 });

  const { positions, triangles } = trianglesOf(new SphereGeometry(50, 320, 160));
  const amount = triangles.length / 3;
  const sphere = {
    vertices: positions,
    faces: Int32Array.from(triangles),
    selected: new Int32Array(amount).fill(1),
    material: new Int32Array(amount),
  };
  bench('make 100,000 triangles even', () => remesh(sphere, 0.95, 100), { aim: 3000 });

  const cells = await makeCellCube(9);
  const quads = { vertices: cells.getVertices(), quads: cells.getFaces() };
  const options = { mode: 0, steps: 5, selected: new Uint32Array(0), triangulate: false, linear: false };
  bench('subdivide to 500,000 faces', () => subdivide({ ...quads, ...options }), { aim: 2000 });

  const fine = new Mesh(await makeCellCube(290), []);
  const takeNeedlessVertices = async () => {
    const resolution = new Resolution();
    resolution.init([new Mesh(fine.geometry.topologyClone(), [])], 0);
    await resolution.applyResolution();
  };
  bench('take needless vertices from half a million quads', takeNeedlessVertices, { aim: 8000 });
});

describe('a sketch of 50,000 edges', () => {
  const amount = 50_000;
  const lines = {
    vertices: Float32Array.from(
      { length: amount * 3 },
      (_, at) =>
        [Math.cos, Math.sin, () => 0][at % 3]((Math.floor(at / 3) / amount) * 2 * Math.PI) *
        (1000 + (Math.floor(at / 3) % 2)),
    ),
    edges: Uint32Array.from({ length: amount * 2 }, (_, at) => Math.floor((at + 1) / 2) % amount),
    selected: Uint32Array.from({ length: amount }, (_, at) => at),
  };
  bench('chamfer', () => chamfer(lines, 0.1), { aim: 500 });
  bench('fillet', () => fillet(lines, 0.1, 1, 4), { aim: 500 });
  bench('subdivide', () => subdivideLines(lines, 1), { aim: 500 });
  bench('simplify', () => simplifyLines(lines, 0.2, 0), { aim: 500 });
});
