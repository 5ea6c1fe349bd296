import { Matrix4, Vector3 } from 'three';
import { describe } from 'vitest';
import { rebuildFromTopology } from '../../kernel/geometry/drawn/completion';
import { weldForeignTriangles } from '../../kernel/geometry/drawn/triangleSoup';
import { Geometry } from '../../kernel/geometry/geometry';
import { Mesh } from '../../kernel/geometry/mesh';
import { ProfilePlane } from '../../kernel/geometry/sketch/profileElements';
import { createRegionParameters } from '../../kernel/gizmos/regionParameters';
import { findNonManifoldEdgePaths } from '../../kernel/profile/borders/meshBorders';
import { createPolygonArray } from '../../kernel/profile/borders/meshPolygons';
import { cutIntersectingEdges } from '../../kernel/profile/crossings/edgeNetwork';
import { checkLastPrimitiveIntersection } from '../../kernel/profile/crossings/lastPrimitive';
import { cutUsingProfile } from '../../kernel/profile/cut/cutUsingProfile';
import { findMinimalCyclesInProfile } from '../../kernel/profile/cycles/faceWalk';
import { findMinimalCyclesInProfileShortestPath } from '../../kernel/profile/cycles/jointWalk';
import { checkIfCoplanar } from '../../kernel/profile/fill/flatProfile';
import { triangulateProfile } from '../../kernel/profile/fill/profileFill';
import { type Point2, triangulateLoops } from '../../kernel/profile/fill/triangulate';
import { appendEdge, appendVertex } from '../../kernel/profile/profileBuilder';
import { createTransforms } from '../../scripts/transform/reshape/pathTransforms';
import { buildPathsProfile, planPath, splitIntoPaths } from '../../scripts/transform/reshape/reshapePaths';
import { makeCellCube } from '../kernel/meshes';
import { makeGridProfile, makeProfile, type Point, ring } from '../kernel/profiles';
import { makeRandom } from '../kernel/random';
import { bench } from './figures';
import { makeTriangleSoup } from './models';

const random = makeRandom(1);

/** Teeth of fifty points each round the middle of the cube's top. */
const makeGear = (points: number, radius: number) =>
  Array.from({ length: points }, (_, at): Point => {
    const [angle, reach] = [(at / points) * 2 * Math.PI, radius * (1 + 0.05 * Math.sin((at / 25) * Math.PI))];
    return [50 + reach * Math.cos(angle), 100, 50 + reach * Math.sin(angle)];
  });

function makeStrokes(amount: number) {
  const ends = Array.from({ length: amount }, (): Point[] => {
    const [x, z] = [random() * 700, random() * 700];
    return [
      [x, 0, z],
      [x + random() * 20 - 10, 0, z + random() * 20 - 10],
    ];
  });
  return makeProfile(
    ends.flat(),
    ends.map((_, at) => [at * 2, at * 2 + 1]),
  );
}

function fill(profile: ReturnType<typeof makeProfile>): void {
  const plane = new ProfilePlane(false);
  checkIfCoplanar(profile, plane);
  triangulateProfile(profile, [plane]);
}

/** The top of a cube of 100,000 triangles, held as a circle. */
async function holdTop() {
  const cube = await makeCellCube(92);
  const top = Array.from({ length: 92 * 92 }, (_, cell) => 3 * 92 * 92 + cell);
  const region = { ...createRegionParameters(), _mesh: new Mesh(cube), _selectedFaceIds: top };
  const paths = splitIntoPaths(buildPathsProfile(cube, region, new Vector3(0, -1, 0)));
  planPath(paths[0], cube);
  return createTransforms('circle', cube, paths, 4)[0];
}

describe('outlines', async () => {
  const crossed = makeStrokes(20_000);
  await cutIntersectingEdges(crossed);
  const gear = makeGear(100_000, 300);
  const [longRing, halfRing] = [makeProfile(gear, ring(100_000)), makeProfile(makeGear(50_000, 300), ring(50_000))];
  const [cells, manyCells] = [makeGridProfile(100), makeGridProfile(158)];
  const model = new Geometry();
  await weldForeignTriangles(model, makeTriangleSoup(1_000_000));
  await rebuildFromTopology(model);
  const cube = { geometry: await makeCellCube(130), matrix: new Matrix4() };
  const sketch = makeProfile(makeGear(1000, 40), ring(1000));
  const circle = await holdTop();

  const cases: [name: string, aim: number, work: () => unknown][] = [
    ['cut 20,000 edges where they cross', 2000, () => cutIntersectingEdges(makeStrokes(20_000))],
    ['paths of 100,000 edges', 300, () => findNonManifoldEdgePaths(longRing)],
    ['cycles of 100 × 100 cells, face walk', 2000, () => findMinimalCyclesInProfile(cells)],
    ['cycles of 100 × 100 cells, from joints', 2000, () => findMinimalCyclesInProfileShortestPath(cells)],
    ['fill a gear of 50,000 edges', 3000, () => fill(halfRing)],
    ['fill a grid of 50,000 edges', 3000, () => fill(manyCells)],
    ['triangulate a gear of 100,000 points', 1000, () => triangulateLoops([gear.map(([x, , z]): Point2 => [x, z])])],
    ['polygons of 1 million triangles', 2000, () => createPolygonArray(model)],
    ['a step of a Reshape drag on 100,000 triangles', 16, () => circle.transform()],
    ['cut 1,000 edges into 100,000 polygons', 5000, () => cutUsingProfile(cube, cube, sketch, new Geometry(), {})],
  ];
  for (const [name, aim, work] of cases) bench(name, work, { aim });

  bench(
    'one more edge into 20,000',
    () => {
      const [x, z] = [random() * 650, random() * 650];
      const [a, b] = [0, 30].map((step) => appendVertex(crossed.getVertices(), { x: x + step, y: 0, z: z + step }));
      appendEdge(crossed.getEdges(), a, b);
      checkLastPrimitiveIntersection(crossed, 'edge');
    },
    { aim: 8 },
  );
});
