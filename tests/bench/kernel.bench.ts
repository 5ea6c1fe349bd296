import { type BufferGeometry, Raycaster, Vector3 } from 'three';
import { describe } from 'vitest';
import '../../kernel/threekv';
import { completeTopology, rebuildFromTopology } from '../../kernel/geometry/drawn/completion';
import { extractFromVerticesAndFaces } from '../../kernel/geometry/drawn/renderBuffers';
import { weldForeignTriangles } from '../../kernel/geometry/drawn/triangleSoup';
import { Geometry } from '../../kernel/geometry/geometry';
import { Mesh } from '../../kernel/geometry/mesh';
import { ObjectPacker } from '../../kernel/geometry/packages/objectPacker';
import { objectSerializer } from '../../kernel/geometry/packages/objectSerializer';
import { rebuildFromExtractedGeometryDataForUndoRedo } from '../../kernel/geometry/packages/rebuildGeometry';
import { UndoRedoGeometryPacker } from '../../kernel/geometry/packages/undoGeometryPacker';
import { bench, figure } from './figures';
import { aimAtMillion, MODEL_SIZES, makeTriangleSoup } from './models';

async function importModel(soup: BufferGeometry): Promise<Geometry> {
  const geometry = new Geometry();
  await weldForeignTriangles(geometry, soup);
  return geometry;
}

async function makeMesh(soup: BufferGeometry): Promise<Mesh> {
  const geometry = await importModel(soup);
  await rebuildFromTopology(geometry);
  return new Mesh(geometry);
}

/** How long the page would stand still at the worst moment of some work. */
async function measureLongestTurn(work: () => Promise<unknown>): Promise<number> {
  let [last, longest, isDone] = [performance.now(), 0, false];
  const tick = () => {
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
    if (!isDone) setImmediate(tick);
  };
  setImmediate(tick);
  await work();
  isDone = true;
  return Math.max(longest, performance.now() - last);
}

async function openFile(file: Blob): Promise<void> {
  const loaded = await objectSerializer.deserializeObjectPackage(file);
  if (loaded) new ObjectPacker().takeOver(loaded);
}

for (const size of MODEL_SIZES) {
  describe(`a solid of ${size} triangles`, async () => {
    const soup = makeTriangleSoup(size);
    const mesh = await makeMesh(soup);
    const { geometry } = mesh;
    const pack = async () => objectSerializer.serializeObjectPackage(await new ObjectPacker().pack(mesh));
    const file = await pack();
    const record = new UndoRedoGeometryPacker().pack(mesh);
    const ray = new Raycaster(new Vector3(0, 0, 100), new Vector3(0.01, 0.003, -1).normalize());
    ray.intersectObject(mesh);

    const passes: [name: string, pass: () => Promise<unknown>, aim?: number][] = [
      ['weld a triangle soup', () => importModel(soup), 2000],
      ['build the edge table', () => geometry.populateEdges(), 3000],
      ['build the render buffers', () => extractFromVerticesAndFaces(geometry), 2000],
      ['renew rings and normals', () => completeTopology(geometry)],
      ['open from a file', () => openFile(file)],
      ['rebuild from an undo record', () => rebuildFromExtractedGeometryDataForUndoRedo(record)],
    ];
    for (const [name, pass, aim] of passes) {
      bench(name, pass, { aim: aim && aimAtMillion(size, aim) });
      figure(`${name}, longest turn`, () => measureLongestTurn(pass), aimAtMillion(size, 50));
    }
    bench('pack into a file', pack);
    bench(`take an undo record of ${(record.blob.size / 1e6).toFixed(1)} MB`, () =>
      new UndoRedoGeometryPacker().pack(mesh),
    );
    bench('hit with a ray', () => ray.intersectObject(mesh), { aim: 1 });
  });
}
