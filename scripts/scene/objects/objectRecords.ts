/*
 * Turns objects into plain records for storage and brings stored ones back. A scene's list holds
 * placement, flags and versions without geometry, while the record of a single object carries its
 * packed geometry and media as well. In the other direction, triangle corners kept as text are
 * welded into a mesh and added to the scene, and lights are switched on again from the data of
 * their objects. Versions are looked up by uuid in the attributes service, flags in the object
 * states.
 */
import { BufferAttribute, BufferGeometry, type Matrix4 } from 'three';
import type { SceneObject } from '../../../kernel/geometry/contracts';
import { extractFromVerticesAndFaces } from '../../../kernel/geometry/drawn/renderBuffers';
import { weldForeignTriangles } from '../../../kernel/geometry/drawn/triangleSoup';
import { Geometry } from '../../../kernel/geometry/geometry';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { Mesh } from '../../../kernel/geometry/mesh';
import type { ObjectPackages } from '../../../kernel/geometry/packages/contracts';
import { ObjectPacker } from '../../../kernel/geometry/packages/objectPacker';
import { PhongMaterial } from '../../../kernel/materials/meshMaterials';
import { fingerprintUserMedia, readUserMediaIds, type UserMediaIds } from '../../../kernel/materials/userMediaPlaces';
import { packPartFlags } from '../../../kernel/scene/partTree';
import { Services } from '../../core/services';
import { showLightSettings } from '../../materials/lightSource';
import { GEOMETRY_VERSION, OBJECT_VERSION, type ObjectAdding } from './objectAdding';
import type { ObjectStates } from './objectStates';

/** An object as a saved scene lists it. */
export interface SceneObjectMetadata {
  uuid: string;
  /**
   * The object's version number from the attributes, not the time of saving; 0 when none is known,
   * as Number(null) is 0. The geometry's version below follows the same rule.
   */
  timestamp: number;
  geometryTimestamp: number;
  /** Column by column. */
  matrix: number[];
  name: string;
  visible: boolean;
  locked: boolean;
  /** Of a sketch; that of a solid is in its materials. */
  opacity?: number;
}

/** An object as it is stored outside a scene. */
export interface ObjectGeometryRecord extends Pick<SceneObjectMetadata, 'name' | 'uuid' | 'matrix' | 'opacity'> {
  geometryStructure: ObjectPackages;
  userMediaIds?: UserMediaIds;
  userMediaFingerprints?: UserMediaIds;
  partFlags?: string;
}

/**
 * Answers an object to be spread, so that the record of a solid has no opacity key at all instead
 * of an undefined one.
 */
const opacityOf = (object: SceneObject) => (isMesh(object) ? {} : { opacity: object.getOpacity() });

const classNameOf = (value: object | null, none: string) => value?.constructor.name || none;

/** Objects that cannot be placed are reported and left out. */
export function describeObjectsForScene(
  objects: readonly (SceneObject | null | undefined)[],
  states: ObjectStates,
): SceneObjectMetadata[] {
  const { objectAttributesService: attributes } = Services;
  return objects.flatMap((object) => {
    // Gaps in the list are dropped without a report, unlike objects that lack a matrix. The answer
    // can therefore be shorter than the input, and positions in the two need not match.
    if (!object) return [];
    const { uuid, name, visible, parent } = object;
    if (!object.matrixWorld) {
      globalThis.reportAppError(
        `Object without matrixWorld, name: ${name}, constructor name: ${classNameOf(object, 'No Constructor')}, ` +
          `parent name: ${parent?.name ?? 'No Parent'}, ` +
          `parent constructor name: ${classNameOf(parent, 'No Parent or Parent Constructor')}`,
      );
      return [];
    }
    return {
      uuid,
      timestamp: Number(attributes.getAttribute(uuid, OBJECT_VERSION)),
      geometryTimestamp: Number(attributes.getAttribute(uuid, GEOMETRY_VERSION)),
      matrix: object.matrixWorld.toArray(),
      name,
      // What only the tool in use hides is stored as visible.
      visible: visible || states.get(object)?.visible === true,
      locked: states.isLocked(object),
      ...opacityOf(object),
    };
  });
}

export async function describeWithGeometry(object: SceneObject): Promise<ObjectGeometryRecord> {
  const { name, uuid } = object;
  // Copied into a new array before the packing is awaited, so an object that is moved meanwhile is
  // still stored where it stood at the call.
  const matrix = object.matrixWorld.toArray();
  const userMediaIds = isMesh(object) ? readUserMediaIds(object.getMaterialMaps()) : {};
  const media = { userMediaIds, userMediaFingerprints: fingerprintUserMedia(userMediaIds) };
  const partFlags = packPartFlags(object.geometry._groupObject);
  const geometryStructure = await new ObjectPacker().pack(object);
  return { name, uuid, matrix, ...opacityOf(object), ...media, ...(partFlags && { partFlags }), geometryStructure };
}

/** Lets objects that shone when they were stored or copied shine again. */
export function updateLightReferences(objects: readonly SceneObject[], states: ObjectStates): void {
  for (const object of objects) {
    if (!isMesh(object)) continue;
    // The active state is read before the toggle and set after it, so the stored value has the
    // last word. The target is looked up by uuid and must already be among the states, which is
    // why copying calls this only after its copies were added.
    const { lightSource, lightSourceActive, lightTargetUUID } = object.getObjectData();
    if (!lightSource) continue;
    Services.materialService.toggleObjectAsLightSource(object, true, states.find(lightTargetUUID));
    object.setObjectLightSourceActive(lightSourceActive);
    showLightSettings(object);
  }
}

/** The first entry whose attribute has the wanted value decides; a missing attribute counts as false. */
export function matchesAttributes({ uuid }: SceneObject, filter: Record<string, unknown>): boolean {
  // One fitting entry is enough: { a: 1, b: 2 } matches an object with only b at 2, and an empty
  // filter matches nothing. A stored "3" fits a wanted 3, since both become "3". A missing
  // attribute fits only the boolean false, not the text "false".
  return Object.entries(filter).some(([name, wanted]) => {
    const value = Services.objectAttributesService.getAttribute(uuid, name);
    // Stored attributes may be texts where the question is a number.
    return value === null ? wanted === false : String(value) === String(wanted);
  });
}

async function readTriangles(positions: string): Promise<Geometry> {
  const source = new BufferGeometry();
  // Three numbers make a corner and three corners a triangle: "0,0,0,1,0,0,0,1,0" becomes nine
  // floats, one triangle. The parser can be passed directly because parseFloat ignores the index
  // it gets as second argument.
  source.setAttribute('position', new BufferAttribute(Float32Array.from(positions.split(','), Number.parseFloat), 3));
  const geometry = new Geometry();
  await weldForeignTriangles(geometry, source);
  await extractFromVerticesAndFaces(geometry);
  return geometry;
}

/** Objects were once stored as a list of triangle corners in a text. */
export function buildFromStorageArray(
  adding: ObjectAdding,
  positions: string | undefined,
  color: string,
  matrix: Matrix4,
  version?: number,
  uuid?: string,
  skipUndo = true,
  name = '',
): Promise<SceneObject | false> | false {
  // Without corners the answer is a plain false at once, not a promise; awaiting the result covers
  // both cases.
  if (!positions) return false;
  // Both spellings are accepted: "ff0000" becomes "0xff0000", and "0xff0000" stays as it is.
  const ink = Services.colorsFactory.parseHexToRGBColor(color.includes('0x') ? color : `0x${color}`);
  return readTriangles(positions).then((geometry) => {
    const mesh = new Mesh(geometry, [new PhongMaterial({ color: ink })]);
    mesh.name = name;
    // Only position, rotation and scale are taken over; a shear in the matrix cannot be expressed
    // by these three and is lost.
    matrix.decompose(mesh.position, mesh.quaternion, mesh.scale);
    // Comes before the version is set, as attributes are kept by uuid. Without a stored uuid the
    // mesh keeps the one it was made with.
    if (uuid) Object.assign(mesh, { uuid });
    adding.setStoredVersion(mesh, version);
    // By default undo is skipped and no scene update is forced; passing false for skipUndo turns
    // both round.
    return adding.addMesh(mesh, {
      skipUndo,
      skipSnap: true,
      forceSceneUpdateNotification: !skipUndo,
      versionCreated: true,
    });
  });
}
