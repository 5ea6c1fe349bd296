import { type BufferGeometry, Raycaster, Vector3 } from 'three';
import { bench, describe } from 'vitest';
import '../../kernel/threekv';
import { completeTopology, rebuildFromTopology } from '../../kernel/geometry/completion';
import { Geometry } from '../../kernel/geometry/geometry';
import { Mesh } from '../../kernel/geometry/mesh';
import { ObjectPacker } from '../../kernel/geometry/packages/objectPacker';
import { objectSerializer } from '../../kernel/geometry/packages/objectSerializer';
import { rebuildFromExtractedGeometryDataForUndoRedo } from '../../kernel/geometry/packages/rebuildGeometry';
import { UndoRedoGeometryPacker } from '../../kernel/geometry/packages/undoGeometryPacker';
import { extractFromVerticesAndFaces } from '../../kernel/geometry/renderBuffers';
import { weldForeignTriangles } from '../../kernel/geometry/triangleSoup';
import { MODEL_SIZES, makeTriangleSoup } from './models';

const ONCE = { iterations: 2, time: 0, warmupIterations: 1, warmupTime: 0 };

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

async function reportTurns(size: number, soup: BufferGeometry, mesh: Mesh, file: Blob): Promise<void> {
  const record = new UndoRedoGeometryPacker().pack(mesh);
  const passes: Record<string, () => Promise<unknown>> = {
    'weld a triangle soup': () => importModel(soup),
    'build the render buffers': () => extractFromVerticesAndFaces(mesh.geometry),
    'renew rings and normals': () => completeTopology(mesh.geometry),
    'build the edge table': () => mesh.geometry.populateEdges(),
    'open from a file': () => openFile(file),
    'rebuild from an undo record': () => rebuildFromExtractedGeometryDataForUndoRedo(record),
  };
  console.log(`${size} triangles: undo record ${(record.blob.size / 1e6).toFixed(1)} MB, longest turn in ms`);
  for (const [name, pass] of Object.entries(passes)) {
    console.log(`  ${name}: ${(await measureLongestTurn(pass)).toFixed()}`);
  }
}

for (const size of MODEL_SIZES) {
  describe(`a solid of ${size} triangles`, async () => {
    const soup = makeTriangleSoup(size);
    const mesh = await makeMesh(soup);
    const file = await objectSerializer.serializeObjectPackage(await new ObjectPacker().pack(mesh));
    const ray = new Raycaster(new Vector3(0, 0, 100), new Vector3(0.01, 0.003, -1).normalize());
    ray.intersectObject(mesh);
    await reportTurns(size, soup, mesh, file);

    const measure = (name: string, work: () => unknown) => bench(name, async () => void (await work()), ONCE);
    measure('weld a triangle soup', () => importModel(soup));
    measure('build the edge table', () => mesh.geometry.populateEdges());
    measure('build the render buffers', () => extractFromVerticesAndFaces(mesh.geometry));
    measure('pack into a file', async () =>
      objectSerializer.serializeObjectPackage(await new ObjectPacker().pack(mesh)),
    );
    measure('open from a file', () => openFile(file));
    measure('take an undo record', () => new UndoRedoGeometryPacker().pack(mesh));
    bench('hit with a ray', () => void ray.intersectObject(mesh), { time: 100 });
  });
}
