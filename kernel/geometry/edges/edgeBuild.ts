import { type LongOperation, nextTurn } from '../../base/slices';
import type { Geometry } from '../contracts';
import { NUMBERS_PER_FACE, polygonsAndGroupsOf } from '../layout';
import { runMeshPass } from '../passes/passes';

/** The geometry gets its edge table once that is whole. False, with nothing changed, when it was aborted. */
export async function buildEdges(geometry: Geometry, operation?: LongOperation | null): Promise<boolean> {
  await nextTurn();
  geometry.__topologyComplete = false;
  const source = {
    faces: geometry.getFaces().subarray(0, geometry.getFaceAmount() * NUMBERS_PER_FACE),
    faceTriangles: geometry.getFaceTriangles(),
    polygonsAndGroups: polygonsAndGroupsOf(geometry),
    stateAmount: geometry.getEdgeStates().length,
  };
  const table = await runMeshPass('listEdges', geometry.getFaceAmount(), source, operation);
  if (!table) return false;

  geometry._isManifold = table.isManifold;
  geometry._hasCorrectEdgeStructure = table.hasCorrectStructure;
  geometry.getEdgeStates().set(table.edgeStates);
  geometry.attributes.edgestates.needsUpdate = true;
  geometry.setEdges(table.edges);
  geometry.setEdgeInnerFlags(table.innerFlags);
  geometry.setEdgeSelectionFlags(new Uint8Array(table.innerFlags.length));
  geometry.setFaceEdgeStartCount(table.faceRanges);
  geometry.setFaceEdgeIds(table.faceEdges);
  geometry.__topologyComplete = true;
  return true;
}
