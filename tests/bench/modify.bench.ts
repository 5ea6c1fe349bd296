import { SphereGeometry } from 'three';
import { bench, describe } from 'vitest';
import { bevelEdges } from '../../kernel/algorithms/bevel/bevelEdges';
import { Resolution } from '../../kernel/algorithms/resolution';
import { runAtOnce } from '../../kernel/base/slices';
import { Mesh } from '../../kernel/geometry/mesh';
import { packTriangles } from '../../libs/native/geometry';
import {
  chamfer,
  fillet,
  simplify as simplifyLines,
  subdivide as subdivideLines,
} from '../../libs/profiles_cpp/corners';
import { InputMessage } from '../../libs/qeec/messages';
import { simplify, startSimplifier } from '../../libs/qeec/simplify';
import { subdivide } from '../../libs/subdivision/subdivide';
import { remesh } from '../../libs/tessellation/remesh';
import { makeCellCube, makeGeometry } from '../kernel/meshes';
import { trianglesOf } from '../kernel/solids';
import { makeTriangleSoup } from './models';

const ONCE = { iterations: 2, time: 0, warmupIterations: 1, warmupTime: 0 };

const measure = (name: string, work: () => unknown) => bench(name, async () => void (await work()), ONCE);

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
  measure('round 12 edges', () => runAtOnce(bevelEdges(cube, undefined, settings)));
  measure('round 15,000 edges', () => runAtOnce(bevelEdges(cubes, undefined, settings)));
});

describe('surfaces', async () => {
  await startSimplifier();
  const soup = packTriangles(makeTriangleSoup(1_000_000));
  const thin = (preserveTopology: boolean) =>
    simplify(
      { ...InputMessage.empty(), mesh: soup, targetSimplices: 100_000, normalCheck: true, preserveTopology },
      () => {},
    );
  measure('thin a million triangles to a tenth', () => thin(false));
  measure('the same, keeping every hole', () => thin(true));

  const { positions, triangles } = trianglesOf(new SphereGeometry(50, 320, 160));
  const amount = triangles.length / 3;
  const sphere = {
    vertices: positions,
    faces: Int32Array.from(triangles),
    selected: new Int32Array(amount).fill(1),
    material: new Int32Array(amount),
  };
  measure('make 100,000 triangles even', () => remesh(sphere, 0.95, 100));

  const cells = await makeCellCube(9);
  const quads = { vertices: cells.getVertices(), quads: cells.getFaces() };
  const options = { mode: 0, steps: 5, selected: new Uint32Array(0), triangulate: false, linear: false };
  measure('subdivide to 500,000 faces', () => subdivide({ ...quads, ...options }));

  const fine = new Mesh(await makeCellCube(290), []);
  measure('take needless vertices from half a million quads', async () => {
    const resolution = new Resolution();
    resolution.init([new Mesh(fine.geometry.topologyClone(), [])], 0);
    await resolution.applyResolution();
  });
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
  measure('chamfer', () => chamfer(lines, 0.1));
  measure('fillet', () => fillet(lines, 0.1, 1, 4));
  measure('subdivide', () => subdivideLines(lines, 1));
  measure('simplify', () => simplifyLines(lines, 0.2));
});
