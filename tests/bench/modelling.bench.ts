import { CylinderGeometry, SphereGeometry } from 'three';
import { afterAll, beforeAll, describe } from 'vitest';
import { Remesh } from '../../kernel/algorithms/remesh';
import { heal } from '../../kernel/base/solids/healing';
import { makeSoupMesh } from '../kernel/meshes';
import { cubeSolid, traced, trianglesOf } from '../kernel/solids';
import { addSolids, startAfresh, type TestSolid } from '../modellingHands';
import { type OpenEditor, openEditor } from '../openEditor';
import { bench } from './figures';

let editor: OpenEditor;
beforeAll(async () => {
  editor = await openEditor();
  await editor.page.evaluate(() => Corvane.Services.viewportService.stopAnimation());
});
afterAll(() => editor.close());

const sphere = (triangles: number, x = 0): TestSolid => {
  const segments = Math.round(Math.sqrt(triangles));
  return { name: 'Sphere', ...trianglesOf(new SphereGeometry(50, segments, segments / 2).translate(x, 51, 2)) };
};
const cubes = (amount: number): TestSolid[] =>
  Array.from({ length: amount }, (_, at) => ({ name: 'Cube', ...cubeSolid(at * 10 - 150, 0, 0) }));

/** The solids are there and selected before the clock starts. */
function benchOn(name: string, aim: number, makeSolids: () => TestSolid[], work: () => Promise<unknown>): void {
  const prepare = async () => {
    await startAfresh(editor.page);
    await addSolids(editor.page, ...makeSolids());
  };
  bench(name, work, { aim, prepare });
}

const combine = (operation: 'union' | 'difference') => () =>
  editor.page.evaluate((operation) => {
    const { CSGService, threejsService } = Corvane.Services;
    const objects = threejsService.getSelectedObjects().filter((object) => object instanceof THREEkv.Mesh);
    return CSGService.performExtendedBooleanOperation(operation, objects, { [objects[1].uuid]: true }, false);
  }, operation);

const previewMagic = (id: string, values: Record<string, number>) => () =>
  editor.page.evaluate(
    async ([id, values]) => {
      const { toolsAPI, magicFixMeshService } = Corvane.Services;
      if (!toolsAPI.complexTransform.chosen()) await toolsAPI.Toolkit.activate(id);
      const panel = toolsAPI.getSidebarClient();
      while (!panel?.hasContent()) await new Promise((resolve) => setTimeout(resolve));
      for (const [name, value] of Object.entries(values)) {
        Object.assign(Reflect.get(panel.model ?? {}, name), { value }).valueChanged();
      }
      await magicFixMeshService.currentSession()?.preview();
    },
    [id, values] as const,
  );

describe('booleans, from the objects to the mesh of the preview', () => {
  const drill = { name: 'Drill', ...trianglesOf(new CylinderGeometry(10, 10, 300, 24)) };
  benchOn('two cubes', 500, () => cubes(2), combine('union'));
  benchOn('twenty steps', 5000, () => cubes(21), combine('union'));
  benchOn('two spheres of 100,000 triangles', 3000, () => [sphere(1e5), sphere(1e5, 30)], combine('union'));
  benchOn('a million triangles minus a cylinder', 15_000, () => [sphere(1e6), drill], combine('difference'));
});

describe('repair of 100,000 triangles', async () => {
  const { positions, triangles } = sphere(1e5);
  const mesh = await makeSoupMesh(new SphereGeometry(50, 316, 158));
  const progress = { updateInfiniteProgress() {}, markAsCanceled() {} };
  const stage = '';
  const texts = {
    canceled: stage,
    preparingMeshes: stage,
    voxelizingMeshes: stage,
    floodFill: stage,
    computingSurfaces: stage,
    creatingMeshes: stage,
  };
  bench('healing', () => heal(traced({ positions, triangles: triangles.slice(3) })), { aim: 1000 });
  for (const [RESOLUTION, aim] of [[90, 3000], [250]]) {
    bench(`Remesh at ${RESOLUTION}`, () => Object.assign(Remesh, { RESOLUTION }).remesh(mesh, progress, texts), {
      aim,
    });
  }
  for (const [detailLevel, aim] of [
    [50, 5000],
    [100, 15_000],
  ]) {
    benchOn(`Magic Fix at ${detailLevel}`, aim, () => [sphere(1e5)], previewMagic('magicFix', { detailLevel }));
  }
  benchOn('Magic Blocks at 7', 3000, () => [sphere(1e5)], previewMagic('magicBlocks', { depth: 7 }));
});

describe('copies', () => {
  const copy = () =>
    editor.page.evaluate(async () => {
      const { copyOffsetService } = Corvane.Services;
      await copyOffsetService.openCopyOffsetPanel();
      copyOffsetService.setCopyOffsetData({
        macro: { steps: [{ operation: 'move', x: 1, y: 0, z: 0, removed: false }], amountOfCopies: 100 },
      });
      await copyOffsetService.multipleCopies();
    });
  benchOn('100 of a cube', 3000, () => cubes(1), copy);
});

describe('extrusion, 140,000 faces', () => {
  const open = async () => {
    await editor.page.evaluate(() => Corvane.Services.toolsAPI.Toolkit.activate('extrusion'));
    await editor.page.waitForSelector('.extrusion-panel');
  };
  benchOn('opening', 1000, () => [sphere(1.4e5)], open);
  const prepare = async () => {
    await startAfresh(editor.page);
    await addSolids(editor.page, sphere(1.4e5));
    await open();
  };
  const step = () =>
    editor.page.evaluate(() => Corvane.Services.regionTransformationService.updateInteractiveExtrusion(1));
  const save = () => editor.page.evaluate(() => Corvane.Services.toolsAPI.complexTransform.trySaveChanges());
  bench('a step of the drag', step, { aim: 100, prepare });
  bench('saving', save, { aim: 3000, prepare });
});
