import type { Geometry as AnyGeometry } from '../geometry/contracts';
import { rebuildFromTopology } from '../geometry/drawn/completion';
import { extractFromVerticesAndFaces } from '../geometry/drawn/renderBuffers';
import { Geometry } from '../geometry/geometry';
import { Group } from '../geometry/group';
import { NO_ID, NUMBERS_PER_FACE } from '../geometry/layout';
import { keepPartStates, type PartFlags, readPartFlags, writePartFlags } from '../scene/partTree';
import { paintOf } from './vertexLists';

/** What belongs to a sculpted mesh besides its shape and its mask. */
interface SculptedLook {
  colorData: Float32Array;
  faceSlots: Uint8Array | undefined;
  faceUVs: Float32Array | undefined;
  polygonsAndGroups: Uint32Array | undefined;
  partTree: string;
  partFlags: PartFlags;
  groupIndex: number;
}

/** A sculpted mesh as plain data, without spare room. */
export interface SculptedMesh {
  positionData: ArrayLike<number>;
  materialData: ArrayLike<number>;
  indexData: ArrayLike<number>;
  dynamicState: boolean;
  look: SculptedLook;
}

/** The three large arrays are views: copy them before the mesh changes. */
export function readSculptedMesh(geometry: AnyGeometry): SculptedMesh {
  const [vertices, faces] = [geometry.getVertexAmount(), geometry.getFaceAmount()];
  const { colors, materials } = paintOf(geometry);
  return {
    positionData: geometry.getVertices().subarray(0, vertices * 3),
    materialData: materials.subarray(0, vertices * 3),
    indexData: geometry.getFaces().subarray(0, faces * NUMBERS_PER_FACE),
    dynamicState: geometry.isDynamic(),
    look: {
      colorData: colors.slice(0, vertices * 3),
      faceSlots: geometry.areFaceTexturesUsed() ? geometry.getFaceTextures()?.slice(0, faces) : undefined,
      faceUVs: geometry.areFaceUVsUsed() ? geometry.getFaceUVs()?.slice() : undefined,
      polygonsAndGroups: geometry.getFacePolygonsAndGroups()?.slice(),
      partTree: geometry._groupObject.pack(),
      partFlags: readPartFlags(geometry._groupObject),
      groupIndex: geometry._groupIndex,
    },
  };
}

function assemble({ positionData, indexData, look }: SculptedMesh, predecessor: AnyGeometry): Geometry {
  const geometry = new Geometry();
  geometry.setVertices(new Float64Array(positionData));
  geometry.setFaces(new Int32Array(indexData));
  geometry.setVertexColors(look.colorData.slice());
  geometry.setVertexColorsUsed(true);
  geometry.setFaceTextures(look.faceSlots?.slice());
  geometry.setFaceTexturesUsed(look.faceSlots !== undefined);
  geometry.setFaceUVs(look.faceUVs?.slice());
  geometry.setFaceUVsUsed(look.faceUVs !== undefined);
  geometry.setFacePolygonsAndGroups(look.polygonsAndGroups?.slice());
  geometry._groupObject.unpack(look.partTree);
  writePartFlags(geometry._groupObject, look.partFlags);
  geometry._groupObject._name = predecessor._groupObject._name;
  keepPartStates(predecessor._groupObject, geometry._groupObject);
  geometry._groupIndex = look.groupIndex;
  geometry._hasOnlyTriangles = geometry.getFaces().every((vertex, at) => at % NUMBERS_PER_FACE < 3 || vertex === NO_ID);
  geometry._smoothRendering = predecessor._smoothRendering;
  if (predecessor instanceof Geometry) {
    geometry._animationData = predecessor._animationData.clone(geometry);
    geometry._animationData._editedByTool = predecessor._animationData._editedByTool;
  }
  return geometry;
}

/** Refining gives faces that the old UVs and parts know nothing of, so both go. */
export function makeDynamic(geometry: AnyGeometry): void {
  geometry.setFaceUVsUsed(false);
  geometry.setFaceUVs(null);
  geometry._groupIndex = 0;
  geometry._groupObject = new Group();
  geometry._groupObject.populateChildrenFromIndex(0);
  geometry.convertToDynamic();
  // Doubles every array now, so that the first stamp need not.
  geometry._dynamicData.reAllocateArrays(1);
}

/** A geometry that is ready for the brushes; it takes over the animation of the one that it replaces. */
export async function buildForSculpting(mesh: SculptedMesh, predecessor: AnyGeometry): Promise<Geometry> {
  const geometry = assemble(mesh, predecessor);
  geometry._vertexData._materials = new Float32Array(mesh.materialData);
  await extractFromVerticesAndFaces(geometry);
  if (!mesh.dynamicState) await geometry.populateEdges();
  geometry.activateSculptState();
  if (mesh.dynamicState) makeDynamic(geometry);
  else geometry.initSculptingData();
  return geometry;
}

/** An ordinary geometry of the sculpted one, which stays as it is. Without UVs it gets those of a box. */
export async function finishSculpted(sculpted: AnyGeometry, materialParameters: ArrayLike<number>): Promise<Geometry> {
  const geometry = assemble(readSculptedMesh(sculpted), sculpted);
  await rebuildFromTopology(geometry, materialParameters);
  if (!geometry.areFaceUVsUsed()) geometry.computeUVs(null, 'Box UV');
  return geometry;
}
