import { bench, describe } from 'vitest';
import { Geometry } from '../../kernel/geometry/geometry';
import { Mesh } from '../../kernel/geometry/mesh';
import { PhongMaterial } from '../../kernel/materials/meshMaterials';
import { Services } from '../../scripts/core/services';
import '../../scripts/history/undoRedoLogService';
import '../../scripts/history/predefinedUndoRedoHandlersProvider';
import '../../scripts/history/undoRedoService';
import '../../scripts/scene/objectAttributesService';
import '../../scripts/tools/parametersFactory';
import '../../scripts/tools/predefinedToolsProvider';
import '../../scripts/tools/toolsAPI';
import '../../scripts/tools/uiGroupsManager';
import { ToolTypeRegistry } from '../../scripts/tools/toolTypeRegistry';
import { fakeEditor, fakeService, selected } from '../fakes/editorFakes';
import { makeCubeObject, prepareGeometry } from '../kernel/quadCube';
import { MODEL_SIZES, makeTriangleSoup } from './models';

const ONCE = { iterations: 3, time: 0, warmupIterations: 1, warmupTime: 0 };
const STROKE = 100_000;

fakeEditor();
fakeService('IndexedDbStorage', (() => ({
  saveIntoStorageWithRefId: (_record: unknown, onDone?: () => void) => onDone?.(),
  deleteMultipleFilesByIds: (_store: string, _ids: string[], onDone?: () => void) => onDone?.(),
  deleteMultipleByRefId: () => {},
})) as never);
const { _regionParameters, getSelectionMode } = Services.getService('mainService').getTransformations();
const transformations = { _regionParameters, getSelectionMode, _modeMap: new Map() };
Services.getService('mainService').getTransformations = () => transformations as never;
fakeService('visibilityService', { updateHiddenObjectsCounter: () => {} });
const log = Services.getService('undoRedoLogService');

describe('tools', async () => {
  selected.push(await makeCubeObject(new PhongMaterial()));
  const types = Object.values(Services.getService('toolsAPI')).filter((member) => member instanceof ToolTypeRegistry);
  const tools = types.flatMap((type) => type.getTools());
  bench(`ask all ${tools.length} whether they can be used now`, () => {
    for (const tool of tools) tool.canUseNow();
  });

  const indexes = Uint32Array.from({ length: STROKE }, (_, vertex) => vertex);
  const [before, after] = [new Float64Array(STROKE * 3), new Float64Array(STROKE * 3).fill(1)];
  const strokes = log.beginToolStrokes({ typeId: 'toolkit', id: 'sample' } as never);
  bench(`record a stroke that moves ${STROKE} vertices`, () => {
    strokes.rememberVerticesMoveStroke(indexes, before, indexes, after);
  });
});

for (const size of MODEL_SIZES) {
  describe(`a solid of ${size} triangles`, async () => {
    const geometry = new Geometry();
    geometry.convertFromBufferGeometry(makeTriangleSoup(size));
    await geometry.mergeVerticesAndPopulateFaces();
    const mesh = new Mesh(await prepareGeometry(geometry), new PhongMaterial());
    const record = () => void log.beginActionForUndo('replaceObject').objectUpdated(mesh).operationCompleted();
    bench('record a change of its shape', record, ONCE);
  });
}
