import { describe } from 'vitest';
import '../../kernel/threekv';
import { crossAlongEdge, insertCrossings } from '../../kernel/details/crossings';
import { findEdges } from '../../kernel/details/edgeMemory';
import { prepareEdgeLoopData, withoutRepeatedStep } from '../../kernel/details/edgeWalks';
import { buildGeometry } from '../../kernel/details/meshArrays';
import { applyTypedValue } from '../../kernel/details/typedValues';
import { Mesh } from '../../kernel/geometry/mesh';
import { edgeIdsOfFace } from '../../kernel/geometry/meshElements';
import { makeCellCube } from '../kernel/meshes';
import { bench } from './figures';
import { aimAtMillion } from './models';

const OFFSET = { alpha: 0.15, isPercentage: false };

/** By the cells along each edge of a cube: some 10,000, 100,000 and 1,000,000 triangles. */
describe.each([
  [10_000, 29, 100],
  [100_000, 91, 500],
  [1_000_000, 289, 3000],
])('details of a solid of %i triangles', async (triangles, cells, strokeAim) => {
  const cube = await makeCellCube(cells);
  cube.computeVertexEdgeRings(true);
  const [edge] = edgeIdsOfFace(cube, Math.floor(cells * cells * 2.5 + cells / 2));
  const [face] = cube.facesFromEdges([edge]);
  const findLoop = () => withoutRepeatedStep(prepareEdgeLoopData(cube, edge, face, OFFSET, true));
  const insert = () => {
    const loop = findLoop().map(({ edgeId, faceId }) => crossAlongEdge(cube, faceId, edgeId, OFFSET));
    return insertCrossings(cube, loop);
  };
  const { arrays, placed } = insert();
  const mesh = new Mesh(await buildGeometry(arrays, cube));

  bench('a hover that shows a loop', findLoop, { aim: aimAtMillion(triangles, 30) });
  bench('a stroke, from the release to the new geometry', () => buildGeometry(insert().arrays, cube), {
    aim: strokeAim,
  });
  bench(
    'a typed value',
    () => applyTypedValue(mesh, { targets: [{ kind: 'length', vertexData: placed[0] }] }, 0.2, false),
    {
      aim: aimAtMillion(triangles, 200),
    },
  );
  bench('picked edges found again', () => findEdges(mesh, Float64Array.of(0, 0, 0, 1, 0, 0)));
});
