import type { SceneObject } from '../../../kernel/geometry/contracts';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { Services } from '../../core/services';
import { text, warn } from '../../core/texts';
import type { RegionSelectionIds } from '../../history/capturedValues';
import type { UndoRedoOperation } from '../../history/undoRedoOperation';
import type { ToolImplementation } from '../../tools/toolImplementation';
import { performGated } from '../../tools/tutorialGate';
import { takeQuickStep, worksAtOnce } from '../quickStep';
import { splitAtEdges, splitFaces, splitPolygons, splitSketch } from './splitting';

/** Makes what is picked of an object one of its own. */
interface SplitService extends ToolImplementation {
  split(): Promise<void>;
}

declare module '../../core/services' {
  interface ServiceMap {
    splitService: SplitService;
  }
}

const countOf = (ids: readonly number[] = []): number => ids.length;

/** The key of the warning when the object can't be split so. */
function findObstacle({ geometry }: SceneObject, picked: RegionSelectionIds): string | undefined {
  const { polygons, faces, edges, splines, arcs, vertices } = picked;
  if (geometry.isMesh()) {
    if (countOf(polygons) + countOf(faces) + countOf(edges) === 0 || countOf(vertices) > 0)
      return 'messages/selectOnlyPolygonsOrFaces';
    const isAll =
      countOf(polygons) === geometry.getPolygonAmount() ||
      countOf(faces) === geometry.getFaceAmount() ||
      countOf(edges) === geometry.getEdgeAmount();
    return isAll ? 'tools/utilities/splitNoResult' : undefined;
  }
  const lines = countOf(edges) + countOf(splines) + countOf(arcs);
  if (lines === 0 || countOf(vertices) > 0) return 'messages/selectOnlyEdges';
  const all = geometry.getEdgeAmount() + geometry.getSplineAmount() + geometry.getArcAmount();
  return lines === all ? 'tools/utilities/splitNoResult' : undefined;
}

async function splitOff(object: SceneObject, picked: RegionSelectionIds, operation: UndoRedoOperation) {
  const { polygons = [], faces = [], edges = [] } = picked;
  const isFaceMode = Services.regionSelectionService.getActiveMaterialPolygonFaceMode() !== 'polygon';
  Services.regionSelectionService.deselectRegions();
  if (!isMesh(object)) await splitSketch(object, picked, operation);
  else if (edges.length > 0 && polygons.length + faces.length === 0) return splitAtEdges(object, edges, operation);
  else if (polygons.length === 0 || (isFaceMode && faces.length > 0)) await splitFaces(object, faces, operation);
  else await splitPolygons(object, polygons, operation);
  return true;
}

async function split(): Promise<void> {
  const { threejsService, regionSelectionService, notificationsManager, hotKeysService } = Services;
  const [object, another] = threejsService.getSelectedObjects();
  if (!object || another) return warn(object ? 'messages/selectOnly1Object' : 'messages/noSelectedObject');
  const picked = regionSelectionService.getAllSelectionIds();
  const obstacle = findObstacle(object, picked);
  if (obstacle) return warn(obstacle);
  await performGated({
    isExpected: () => true,
    async perform() {
      let isFruitless = false;
      const isDone = await takeQuickStep({
        toolName: text('tools/utilities/split/name'),
        action: 'split',
        objects: [object],
        dropsDimensions: true,
        async change(operation) {
          isFruitless = !(await splitOff(object, picked, operation));
          return isFruitless ? undefined : [];
        },
      });
      if (isDone) notificationsManager.success(text('tools/utilities/splitSuccess'));
      else if (isFruitless) warn('tools/utilities/splitNoResult');
      return isDone;
    },
    report(player, isDone) {
      player.refreshObjectsMap();
      if (isDone) player.validateToolActivation('split');
    },
    record(recorder, isDone) {
      const key = hotKeysService.getHotkeyTextById('split');
      if (isDone) recorder.recordToolActivation('split', 'utilities', 'Split', 'Utilities', key, 'splitFromObject');
    },
  });
}

Services.addFactory('splitService', (): SplitService => ({ split, ...worksAtOnce(split) }));
