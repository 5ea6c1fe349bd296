import { OFFFileFormat } from '../../../../kernel/uv/offFileFormat';
import { Unwrapper } from '../../../../libs/unwrap/client';
import { Services } from '../../../core/services';
import type { EditedObjects } from './editedObjects';
import { cornersOf, type IslandSet } from './islandSet';
import type { SeamRecords } from './seamRecords';

const WORKER = '~currentDeployment/libs/unwrap/unwrap';
const LEAST_MARGIN = 0.01;

async function withUnwrapper<Result>(work: (worker: Unwrapper) => Promise<Result>): Promise<Result> {
  const worker = new Unwrapper(Services.siteLoader.resolveDeploymentUrl(WORKER));
  try {
    return await work(worker);
  } finally {
    worker.terminate();
  }
}

/** Cuts the faces of each island at the seams and lays them flat. */
export function unwrapIslands(islands: IslandSet, seams: SeamRecords): Promise<void> {
  return withUnwrapper(async (worker) => {
    for (const { faceIds, relatedObjectUUID } of islands.faceGroups) {
      const seamEdges = seams.records[relatedObjectUUID]?.seamEdgeIds ?? [];
      const island = islands.previews.length;
      const { OFFFile, selection } = OFFFileFormat.convertMesh(islands.meshOf(island), faceIds, seamEdges);
      const output = await worker.ask({ type: 'main', input: OFFFile, selection });
      const result = OFFFileFormat.parseOutputResult(output);
      const isBuilt = islands.add((preview, { color }, mesh) =>
        preview.setFromUnwrapOutput(mesh, faceIds, result, color),
      );
      if (!isBuilt) throw new Error(`The island ${island} came back without some of its faces.`);
    }
  });
}

/** Writes coordinates with which the visible islands lie close together and fill the texture. */
export async function packIslands(islands: IslandSet, edited: EditedObjects, margin: number): Promise<void> {
  const listCorners = (island: number) => {
    const mesh = islands.meshOf(island);
    return islands.faceGroups[island].faceIds.flatMap((face) => cornersOf(mesh, face));
  };
  const describe = (island: number) => {
    const uvs = islands.meshOf(island).geometry.getFaceUVs() ?? [];
    return { points: listCorners(island).map((at) => ({ x: uvs[at], y: uvs[at + 1] })) };
  };
  const visible = islands.listVisible();
  const input = JSON.stringify({
    islands: [...islands.faceGroups.keys()].map((island) => (visible.includes(island) ? describe(island) : null)),
    margin: margin < LEAST_MARGIN ? LEAST_MARGIN : margin / 10,
  });
  const output: { islands: { points: { x: number; y: number }[] }[] } = JSON.parse(
    await withUnwrapper((worker) => worker.ask({ type: 'pack', input })),
  );
  const points = visible.flatMap((island) => output.islands[island].points);
  const [lowX, sizeX] = measure(points.map(({ x }) => x));
  const [lowY, sizeY] = measure(points.map(({ y }) => y));
  for (const island of visible) {
    const mesh = islands.meshOf(island);
    const uvs = edited.editFaceUVs(mesh);
    for (const [place, at] of listCorners(island).entries()) {
      const { x, y } = output.islands[island].points[place];
      uvs[at] = (x - lowX) / sizeX;
      uvs[at + 1] = (y - lowY) / sizeY;
    }
    mesh.geometry.drawFaceUVs(islands.faceGroups[island].faceIds);
  }
}

/** The least value, and how far the others reach above it; 1 when they don't. */
function measure(values: readonly number[]): [low: number, size: number] {
  let [low, high] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  for (const value of values) {
    low = Math.min(low, value);
    high = Math.max(high, value);
  }
  return [low, high - low || 1];
}
