/*
 * Has the edges of a geometry listed by a mesh pass and stores the answer, while the geometry may
 * still be being drawn. The old table stays in place until both the pass and the drawing have
 * ended; the new one is then set without a pause. The mark for a complete topology is false in the
 * meantime, and stays so after an abort.
 */
import { type LongOperation, yieldWhenDue } from '../../base/slices';
import type { Geometry } from '../contracts';
import { trianglesUnlessPlain } from '../drawn/completion';
import { replaceValues } from '../drawn/renderAttribute';
import { NUMBERS_PER_FACE, polygonsAndGroupsOf } from '../layout';
import { runMeshPass } from '../passes/passes';

/**
 * The geometry gets its edge table once that is whole, and once it is drawn. False, with nothing changed, when it was
 * aborted.
 */
export async function buildEdges(
  geometry: Geometry,
  operation?: LongOperation | null,
  drawing?: Promise<unknown>,
): Promise<boolean> {
  await yieldWhenDue();
  // With no polygons yet, the drawing has to end before the faces and polygons are read below.
  if (geometry.getPolygonAmount() === 0) await drawing;
  geometry.__topologyComplete = false;
  const source = {
    faces: geometry.getFaces().subarray(0, geometry.getFaceAmount() * NUMBERS_PER_FACE),
    faceTriangles: trianglesUnlessPlain(geometry),
    polygonsAndGroups: geometry._polygonData.isOnePerFace() ? null : polygonsAndGroupsOf(geometry),
    stateAmount: geometry.getEdgeStates().length || geometry.getFaceAmount() * 9,
  };
  const table = await runMeshPass('listEdges', geometry.getFaceAmount(), source, operation);
  // Awaited before the abort is looked at, so no caller gets an answer while the drawing still
  // runs.
  await drawing;
  if (!table) return false;

  geometry._isManifold = table.isManifold;
  geometry._hasCorrectEdgeStructure = table.hasCorrectStructure;
  replaceValues(geometry.attributes.edgestates, table.edgeStates);
  geometry.setEdges(table.edges);
  geometry.setEdgeInnerFlags(table.innerFlags);
  // The inner flags have one value per edge, so their length is the number of edges.
  geometry.setEdgeSelectionFlags(new Uint8Array(table.innerFlags.length));
  geometry.setFaceEdgeStartCount(table.faceRanges);
  geometry.setFaceEdgeIds(table.faceEdges);
  geometry.__topologyComplete = true;
  return true;
}
