import { Color, Matrix4 } from 'three';
import { THREEkv } from '../../kernel/base/namespace';
import type { ProfileGeometry, SceneObject } from '../../kernel/geometry/contracts';
import type { UndoRedoGeometryPackage } from '../../kernel/geometry/packages/contracts';
import {
  rebuildFromExtractedGeometryDataForUndoRedo,
  rebuildUnlessPresent,
} from '../../kernel/geometry/packages/rebuildGeometry';
import { PARAMETER, PARAMETERS_PER_SLOT } from '../../kernel/materials/slotNumbers';
import '../../kernel/dimension/dimensionUtils';
import { completeTopology } from '../../kernel/geometry/drawn/completion';
import { isMesh } from '../../kernel/geometry/isMesh';
import { Mesh } from '../../kernel/geometry/mesh';
import { Profile } from '../../kernel/geometry/profile';
import { placeUserMedia } from '../../kernel/materials/userMediaPlaces';
import { keepPartStates, type PartFlags, writePartFlags } from '../../kernel/scene/partTree';
import { Services } from '../core/services';
import { writeLightState } from '../materials/lightSource';
import { uploadInTurns } from '../scene/bufferUpload';
import { buildPickTree } from '../scene/pickTreeBuilding';
import type { AtomValues, MatrixContainer } from './capturedValues';

const storedMatrix = new Matrix4();
const profileColor = new Color();

export const scene = () => Services.threejsService;
export const units = () => Services.mainService.getUnits();

export function findObject(id: string): SceneObject {
  const object = scene().getObjectByUUID(id);
  if (!object) throw new Error(`The scene has no object ${id} whose change could be undone`);
  return object;
}

const numbersOf = (matrix: number[] | MatrixContainer): number[] => (Array.isArray(matrix) ? matrix : matrix.matrix);

export function applyMatrix(object: SceneObject, matrix: AtomValues['matrix']): void {
  if (!matrix) return;
  storedMatrix.fromArray(numbersOf(matrix)).decompose(object.position, object.quaternion, object.scale);
  object.updateMatrix();
  object.updateMatrixWorld(true);
}

export function restoreMaterials(object: SceneObject, values: AtomValues): void {
  const { geometry } = object;
  if (!geometry.isMesh()) {
    if (values.globalColor) colorProfile(geometry, values.globalColor);
    if (values.opacity !== undefined) object.setOpacity(values.opacity);
    return;
  }
  const mesh = object as Mesh;
  const { materialMaps, materialColors, materialParameters, userMediaIds, light } = values;
  if (light) writeLightState(mesh, light);
  if (!materialMaps || !materialColors || !materialParameters) return;
  mesh.setMaterialMaps(placeUserMedia(materialMaps, userMediaIds));
  mesh.setMaterialColors(Float32Array.from(materialColors));
  mesh.setMaterialParameters(Float32Array.from(materialParameters));
  Services.materialService.populateMaterialsFromMaterialData(mesh);
}

function colorProfile(geometry: ProfileGeometry, hex: string): void {
  geometry.computeVertexColors(profileColor.set(`#${hex}`));
}

function prepareProfile(profile: Profile): void {
  profile.geometry.drawGeometry();
  profile.geometry.computeVertexRings();
}

function recordOf({ geometry }: AtomValues) {
  if (!geometry) throw new Error('The recorded change holds no geometry');
  return geometry;
}

const listSmoothSlots = (mesh: Mesh): string =>
  mesh
    .getMaterialParameters()
    .filter((_, at) => at % PARAMETERS_PER_SLOT === PARAMETER.smoothShading)
    .join();

/** What is drawn of the geometry stays, but for normals that other materials want otherwise. */
function restoreLook(mesh: Mesh, values: AtomValues): void {
  const smoothSlots = listSmoothSlots(mesh);
  restoreMaterials(mesh, values);
  if (listSmoothSlots(mesh) !== smoothSlots) mesh.computeFaceNormals();
}

export function restorePartFlags(object: SceneObject, flags: PartFlags = []): void {
  writePartFlags(object.geometry._groupObject, flags);
  if (isMesh(object)) object.drawParts();
}

/** Brings a removed object back under its old id and versions. */
export async function restoreObject(id: string, values: AtomValues): Promise<void> {
  if (scene().getObjectByUUID(id)) return;
  const geometry = await rebuildFromExtractedGeometryDataForUndoRedo(recordOf(values));
  const materials = Services.materialService;
  const object: SceneObject = geometry.isMesh()
    ? new Mesh(geometry, [])
    : new Profile(geometry, materials.prepareShaderMaterialForProfile());
  if (!geometry.isMesh()) prepareProfile(object as Profile);
  restoreMaterials(object, values);
  Object.assign(object, { uuid: id });
  object.name = values.name ?? '';
  applyMatrix(object, values.matrix);
  THREEkv.DimensionUtils.rebuildDimensionsFromExtractedData(object, units(), values.dimensionsData ?? []);
  const { objectVersionId, geometryVersionId } = values;
  const options = {
    skipUndo: true,
    // It returns to where it was, even outside the workspace, and earlier steps put back matrices that fit its vertices.
    skipSnap: true,
    isAsStored: true,
    ...(objectVersionId && geometryVersionId ? { forcedVersions: { objectVersionId, geometryVersionId } } : {}),
  };
  const added = await (geometry.isMesh()
    ? scene().addToScene(object, options)
    : scene().addProfileToScene(object, options));
  if (!added) throw new Error(`The object ${values.name} could not be put back into the scene`);
  scene().setVisibility(added, values.visible ?? true);
  if (scene().isLocked(added)) scene().setLocked(added, true);
}

/** Gives an object back what it was, in place. `keep` can have a record of the geometry that it had until then. */
export async function replaceContent(
  object: SceneObject,
  values: AtomValues,
  keep: (readRecord: () => UndoRedoGeometryPackage) => void,
): Promise<SceneObject> {
  const record = recordOf(values);
  const geometry = await rebuildUnlessPresent(record, object.geometry);
  const isKept = geometry === object.geometry;
  keep(() => (isKept ? record : THREEkv.GeometryUtils.extractGeometryDataForUndoRedo(object)));
  object.name = values.name ?? '';
  // A record of the geometry does not give the name of the whole back.
  geometry._groupObject._name = object.name;
  const regions = Services.regionSelectionService;
  if (regions.hasSelection()) regions.deselectRegions();
  if (!isKept) {
    writePartFlags(geometry._groupObject, values.partFlags ?? []);
    keepPartStates(object.geometry._groupObject, geometry._groupObject);
    object.geometry.dispose();
  }
  object.geometry = geometry;
  applyMatrix(object, values.matrix);
  object.visible = values.visible ?? true;
  THREEkv.DimensionUtils.rebuildDimensionsFromExtractedData(object, units(), values.dimensionsData ?? []);
  if (isKept) restoreLook(object as Mesh, values);
  else if (geometry.isMesh()) {
    const mesh = object as Mesh;
    geometry._smoothRendering = THREEkv.SMOOTH_RENDERING;
    await completeTopology(geometry, mesh.getMaterialParameters());
    restoreMaterials(object, values);
    await buildPickTree(geometry);
    await uploadInTurns(mesh);
  } else {
    geometry.dispose();
    object.geometry = geometry.quickClone();
    prepareProfile(object as Profile);
    restoreMaterials(object, values);
  }
  return object;
}
