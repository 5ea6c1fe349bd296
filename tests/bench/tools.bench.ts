import { describe } from 'vitest';
import { Geometry } from '../../kernel/geometry/geometry';
import { Mesh } from '../../kernel/geometry/mesh';
import { PhongMaterial } from '../../kernel/materials/meshMaterials';
import type { IndexedDbOperations, IndexedDbRecord } from '../../scripts/core/database/IndexedDbStorage';
import { Services } from '../../scripts/core/services';
import '../../scripts/history/undoRedoLogService';
import '../../scripts/history/predefinedUndoRedoHandlersProvider';
import '../../scripts/history/undoRedoService';
import '../../scripts/scene/objects/objectAttributesService';
import '../../scripts/tools/parameters/parametersFactory';
import '../../scripts/tools/predefinedToolsProvider';
import '../../scripts/tools/toolsAPI';
import '../../scripts/tools/menus/uiGroupsManager';
import { ToolTypeRegistry } from '../../scripts/tools/switching/toolTypeRegistry';
import { fakeEditor, fakeService, selected } from '../fakes/editorFakes';
import { makeCubeObject, prepareGeometry } from '../kernel/quadCube';
import { bench } from './figures';
import { aimAtMillion, MODEL_SIZES, makeTriangleSoup } from './models';

const STROKE = 100_000;

fakeEditor();
const records = new Map<unknown, unknown>();
const storage: Partial<IndexedDbOperations> = {
  saveListWithRefIds(_store, items, onDone) {
    for (const record of items) records.set(record.id, record);
    onDone?.();
  },
  getObjectListByIds: (_store, ids, onDone) => onDone?.(ids.map((id) => records.get(id) as IndexedDbRecord)),
  deleteMultipleFilesByIds(_store, ids, onDone) {
    for (const id of ids) records.delete(id);
    onDone?.();
  },
  deleteMultipleByRefId: () => {},
};
fakeService('IndexedDbStorage', (() => storage) as never);
const { _regionParameters, getSelectionMode } = Services.mainService.getTransformations();
const transformations = { _regionParameters, getSelectionMode, _modeMap: new Map() };
Object.assign(Services.mainService, {
  getTransformations: () => transformations,
  getUnits: () => 'mm',
  getViewport: () => ({ getActiveCamera: () => undefined }),
  updateHolder: () => {},
});
Object.assign(Services.blockingService, {
  setDisableNewMessages: () => {},
  block: async () => {},
  unblock: () => {},
});
fakeService('viewportService', { setPauseAnimationFrame: () => {} });
fakeService('visibilityService', { updateHiddenObjectsCounter: () => {} });
fakeService('materialService', { populateMaterialsFromMaterialData: () => {} });
fakeService('objectTransformationsService', { getCurrentTransformationMode: () => 'none' });
const log = Services.undoRedoLogService;
const { undo } = Services.undoRedoService;

describe('tools', async () => {
  selected.push(await makeCubeObject(new PhongMaterial()));
  const types = Object.values(Services.toolsAPI).filter((member) => member instanceof ToolTypeRegistry);
  const tools = types.flatMap((type) => type.getTools());
  bench(
    `ask all ${tools.length} whether they can be used now`,
    () => {
      for (const tool of tools) tool.canUseNow();
    },
    { aim: 1 },
  );

  const indexes = Uint32Array.from({ length: STROKE }, (_, vertex) => vertex);
  const [before, after] = [new Float64Array(STROKE * 3), new Float64Array(STROKE * 3).fill(1)];
  const strokes = log.beginToolStrokes({ typeId: 'toolkit', id: 'sample' } as never);
  bench(
    `record a stroke that moves ${STROKE} vertices`,
    () => {
      strokes.rememberVerticesMoveStroke(indexes, before, indexes, after);
    },
    { aim: 20 },
  );
});

for (const size of MODEL_SIZES) {
  describe(`a solid of ${size} triangles`, async () => {
    const geometry = new Geometry();
    geometry.convertFromBufferGeometry(makeTriangleSoup(size));
    await geometry.mergeVerticesAndPopulateFaces();
    const mesh = new Mesh(await prepareGeometry(geometry), new PhongMaterial());
    selected.push(mesh);
    const record = () => log.beginActionForUndo('replaceObject').objectUpdated(mesh).operationCompleted();
    bench('record a change of its shape', record, { aim: aimAtMillion(size, 300) });
    bench('undo the change', undo, { aim: aimAtMillion(size, 3000), prepare: record });
  });
}
