import { Matrix4 } from 'three';
import { describe } from 'vitest';
import '../../kernel/threekv';
import panelDefaults from '../../data/panel-defaults/scene.json';
import { hooks } from '../../kernel/base/hooks';
import { pickTreeOf } from '../../kernel/base/pickTree';
import { extractFromVerticesAndFaces } from '../../kernel/geometry/drawn/renderBuffers';
import { Geometry } from '../../kernel/geometry/geometry';
import { Mesh } from '../../kernel/geometry/mesh';
import { applyCopyStep } from '../../kernel/scene/copySteps';
import '../../scripts/core/eventManagerService';
import { Services } from '../../scripts/core/services';
import '../../scripts/selection/regionSelectionService';
import '../../scripts/transform/snapService';
import '../../scripts/scene/look/colorsFactory';
import '../../scripts/scene/mainService';
import '../../scripts/scene/objects/objectAttributesService';
import '../../scripts/scene/objects/objectInitializationService';
import '../../scripts/scene/threejsService';
import '../../scripts/workspace/preferencesService';
import { bench, figure } from './figures';
import { aimAtMillion, MODEL_SIZES, makeTriangleSoup } from './models';

const nothing = () => {};

// Handles are never drawn here: their shapes may be missing.
hooks.resolveAddress = () => 'data:,';

const settings: Record<string, object> = panelDefaults;
Services.addConstant('corvanePluginService', {
  getPanelSettings: (panel: string) => structuredClone(settings[panel]),
  getPluginDefaultSettings: (panel: string) => settings[panel],
} as never);
Services.addConstant('notificationsManager', { warning: nothing } as never);
Services.addConstant('uiHelper', { addClassBySelector: nothing } as never);
const renderer = { getRenderTarget: nothing, setRenderTarget: nothing, render: nothing };
Services.addConstant('rendererService', { renderer } as never);

async function importModel(triangles: number): Promise<Mesh> {
  const geometry = new Geometry();
  geometry.convertFromBufferGeometry(makeTriangleSoup(triangles));
  await geometry.mergeVerticesAndPopulateFaces();
  await extractFromVerticesAndFaces(geometry);
  const mesh = new Mesh(geometry, []);
  mesh.name = 'model';
  return mesh;
}

for (const size of MODEL_SIZES) {
  describe(`a solid of ${size} triangles in the scene`, async () => {
    const { threejsService } = Services;
    const mesh = await importModel(size);
    const options = { skipUndo: true };
    const timeFirstTurn = async () => {
      const start = performance.now();
      const adding = threejsService.addToScene(mesh, options);
      const held = performance.now() - start;
      await adding;
      return held;
    };
    figure('add, first turn', timeFirstTurn, aimAtMillion(size, 500));
    bench('add', () => threejsService.addToScene(mesh, options), { aim: aimAtMillion(size, 5000) });
    bench('make the picking tree', () => pickTreeOf(mesh.geometry.clone()));
    for (const operation of ['bend', 'taper', 'twist']) {
      bench(operation, () => applyCopyStep(mesh, { x: 1, y: 1, z: 1 }, operation), {
        aim: aimAtMillion(size, 500),
      });
    }
  });
}

describe('many small objects', async () => {
  const { threejsService } = Services;
  const original = await importModel(100);
  const objects = await Promise.all(
    Array.from({ length: 1000 }, async (_, index) => {
      const copy = original.clone();
      copy.name = `object ${index}`;
      copy.applyMatrix4(new Matrix4().makeTranslation(index % 100, 0, Math.floor(index / 100)));
      await threejsService.addToScene(copy, { skipUndo: true });
      return copy;
    }),
  );
  bench(
    'select a thousand',
    () => {
      threejsService.selectObjects(objects);
      threejsService.deselectAllObjects();
    },
    { aim: 100 },
  );
});
