/*
 * Runs a boolean operation for a tool and sorts its outcomes. combineForTool hands back the meshes
 * that CSGService has prepared, or null after a warning about a flat solid. Other failures go
 * through explainFailure, which picks the error by whether an input mesh is open. The abort
 * listener lives exactly as long as the operation.
 */
import { isClosed } from '../../../kernel/base/solids/triangles';
import type { Mesh } from '../../../kernel/geometry/contracts';
import { checkIfMeshesAreFlatAndCoplanar, lieInOnePlane } from '../../../kernel/mesh/orientation';
import { Services } from '../../core/services';
import { text, warn } from '../../core/texts';
import { MendableFailure, type WorkProgress } from '../../tools/longWork';
import type { CsgOperation, SubtractorMap } from './CSGService';
import { toOperand } from './operands';

/** Only an open object is the user's to mend: after a broken worker nobody should go and repair sound ones. */
async function explainFailure(toolName: string, solids: readonly Mesh[], cause: unknown): Promise<Error> {
  for (const solid of solids) {
    if (isClosed((await toOperand(solid, [])).face_indices)) continue;
    return new MendableFailure(text('messages/booleanOperations/failed'), '~website/help/non-manifold-meshes', cause);
  }
  return new Error(text('messages/booleanOperations/error', { toolName }), { cause });
}

interface ToolBoolean {
  operation: CsgOperation;
  toolName: string;
  objects: readonly Mesh[];
  subtractors?: SubtractorMap;
}

/** The prepared meshes; nothing after the user was told that nothing is left. Ends with the tool's work. */
export async function combineForTool(
  { operation, toolName, objects, subtractors = {} }: ToolBoolean,
  { signal }: WorkProgress,
): Promise<Mesh[] | null> {
  const { CSGService, notificationsManager } = Services;
  const isFlat = checkIfMeshesAreFlatAndCoplanar(objects);
  signal.addEventListener('abort', CSGService.cleanPreparedMeshes);
  try {
    const outcome = await CSGService.performExtendedBooleanOperation(operation, objects, subtractors, isFlat);
    if (outcome === 'empty') {
      notificationsManager.error(text('messages/booleanOperations/empty', { toolName }), undefined, true);
    }
    return CSGService.getPreparedMeshes();
  } catch (error) {
    // A cancelled run rejects with plain false before any diagnosis, so no warning about the
    // inputs appears.
    if (signal.aborted) throw false;
    const pressedFlat = objects.find((object) => object.geometry.isManifold() && lieInOnePlane([object]));
    // Inputs that are all flat and coplanar pass an empty list: the search for an open mesh is
    // skipped, and the general error results instead of the mendable one.
    if (!pressedFlat) throw await explainFailure(toolName, isFlat ? [] : objects, error);
    warn('messages/booleanOperations/flat', { toolName, name: pressedFlat.name });
    return null;
  } finally {
    // Needs the same function reference as the registration above, or the listener would stay.
    signal.removeEventListener('abort', CSGService.cleanPreparedMeshes);
  }
}
