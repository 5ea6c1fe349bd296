import type { SceneObject } from '../../../kernel/geometry/contracts';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import { type JoinedObject, joinObjects, orderForJoining, takeJoined } from '../../edit/objectJoining';
import { combineForTool } from '../../modelling/csg/toolBoolean';
import type { ToolResult } from '../../tools/explicitSaveTool';
import type { WorkProgress } from '../../tools/longWork';

export type CombineSettings = {
  method: 'group' | 'merge' | 'union';
  cutIntersections: boolean;
  removeInnerFaces: boolean;
};

export const COMBINE_DEFAULTS: CombineSettings = { method: 'group', cutIntersections: true, removeInnerFaces: false };

export interface Combination extends ToolResult {
  removed: readonly SceneObject[];
  /** Tells the user what has become of the objects. */
  tell(): void;
}

const MESSAGE_TIME = 4000;
const succeed = (key: string, values?: object) =>
  Services.notificationsManager.success(text(key, values), MESSAGE_TIME);

function tellMerged({ object, removed }: JoinedObject, { removeInnerFaces }: CombineSettings): void {
  const { faces: face, vertices: vertex, edges: edge, splines: spline, arcs: arc } = removed;
  if (!isMesh(object)) succeed('tools/utilities/mergeSuccessProfile', { edge, arc, spline, vertex });
  else if (removeInnerFaces) succeed('tools/utilities/mergeSuccessFacesVertices', { face, vertex });
  else succeed('tools/utilities/mergeSuccessVertices', { vertex });
}

async function join(given: readonly SceneObject[], settings: CombineSettings, progress: WorkProgress) {
  const objects = orderForJoining(given);
  const welds = settings.method === 'merge';
  const { cutIntersections: cutsCrossings, removeInnerFaces: removesInnerFaces } = settings;
  const joined = await joinObjects(objects, welds ? { welds, cutsCrossings, removesInnerFaces } : { welds }, progress);
  if (!joined) return undefined;
  const [target, ...removed] = objects;
  return {
    removed,
    keepsDimensions: !welds,
    change() {
      takeJoined(target, joined);
      if (welds) return;
      target.name = Services.objectInitializationService.getObjectNameByType({ type: 'group' });
      target.geometry._groupObject._name = target.name;
    },
    tell: () => (welds ? tellMerged(joined, settings) : succeed('messages/grouping/groupCompleted')),
  };
}

async function unite(objects: readonly SceneObject[], progress: WorkProgress): Promise<Combination | undefined> {
  const union = { operation: 'union', toolName: 'Union', objects: objects.filter(isMesh) } as const;
  const added = await combineForTool(union, progress);
  Services.CSGService.cleanPreparedMeshes();
  if (!added) return undefined;
  return {
    added,
    adding: { skipSnap: true, hasEdges: true },
    removed: objects,
    tell: () => succeed('messages/booleanOperations/finalize', { toolName: 'Union' }),
  };
}

/** Reads the objects only. The first one takes the result of a group or a merge; nothing when there is no result. */
export const combine = (
  objects: readonly SceneObject[],
  settings: CombineSettings,
  progress: WorkProgress,
): Promise<Combination | undefined> =>
  settings.method === 'union' ? unite(objects, progress) : join(objects, settings, progress);
