/*
 * Records a single change with the values that undo needs to take it back. A remember or capture
 * method comes first, as it sets the change type and usually replaces the values as a whole; many
 * of them do so through #about. Vertex buffers, polygon positions, a geometry package and versions
 * are then added to those values, so a remember method called afterwards would drop them again.
 * Versions are also kept apart from the values, and restoreVersions writes them back to the
 * objects from there.
 */
import { Color } from 'three';
import { THREEkv } from '../../kernel/base/namespace';
import type { Dimension } from '../../kernel/dimension/contracts';
import type { PlainPoint, SceneObject } from '../../kernel/geometry/contracts';
import type { UndoRedoGeometryPackage } from '../../kernel/geometry/packages/contracts';
import { plainPoint } from '../../kernel/geometry/plainPoint';
import { readPartFlags } from '../../kernel/scene/partTree';
import type { ReferenceImage } from '../../kernel/scene/referenceImages';
import type { SnapSettings } from '../measure/snap/snapOrigin';
import '../../kernel/dimension/dimensionUtils';
import '../../kernel/geometry/packages/undoGeometryPacker';
import { isMesh } from '../../kernel/geometry/isMesh';
import { readUserMediaIds } from '../../kernel/materials/userMediaPlaces';
import { Services } from '../core/services';
import { readLightState } from '../materials/lightSource';
import type {
  AtomValues,
  DimensionEntry,
  MaterialValues,
  ObjectState,
  OffloadedValues,
  RegionSelectionIds,
  TransformationParameters,
} from './capturedValues';
import type { ChangeType } from './changeTypes';

/**
 * Scratch colour that is overwritten for each slot; only the number read from it is kept, so no
 * record refers to it.
 */
const slotColor = new Color();

/**
 * The order is a contract with TransformationParameters: the value at position i goes into the
 * field named at position i, so parameters[2] becomes delta. Moving a name here without moving the
 * parameter puts values into the wrong fields.
 */
const TRANSFORMATION_FIELDS = [
  'transformationType',
  'selectionMode',
  'delta',
  'manualGizmo',
  'manualDirection',
  'size',
  'origin',
  'offset',
  'pivot',
  'direction',
  'symmetry',
  'proportion',
  'localTransformation',
  'individualTransformation',
  'xAxis',
  'yAxis',
  'zAxis',
] as const;

/**
 * Tests only that the three keys exist, not that they hold numbers; a three.js Vector3 passes as
 * well as a plain record.
 */
const isPoint = (value: unknown): value is PlainPoint =>
  typeof value === 'object' && value !== null && 'x' in value && 'y' in value && 'z' in value;

/** A reference image as the history reads it. */
export type RecordedReferenceImage = Pick<ReferenceImage, '_data'>;

/** What dimension changes need to know of a dimension; undo hands over records in place of released dimensions. */
export interface DimensionIdentity {
  uuid: string;
  name?: string;
  _name?: string;
  _relatedObjectUUID?: string;
}

/** What an atom tells about one object; undo hands over such a record for an object that is not in the scene. */
export type ObjectIdentity = Pick<SceneObject, 'uuid' | 'name'>;

function materialsOf(object: SceneObject): MaterialValues {
  if (!isMesh(object)) return {};
  // The typed arrays are copied with from, so that later edits of the object's material arrays do
  // not reach the record.
  return {
    materialMaps: Uint8Array.from(object.getMaterialMaps()),
    userMediaIds: readUserMediaIds(object.getMaterialMaps()),
    light: readLightState(object),
    materialColors: Float32Array.from(object.getMaterialColors()),
    materialParameters: Float32Array.from(object.getMaterialParameters()),
  };
}

function colorsOf(object: SceneObject): MaterialValues {
  // A mesh is described by its material arrays, other geometry by one colour and one opacity.
  // Readers therefore have to expect either set of fields.
  const { geometry } = object;
  if (geometry.isMesh()) return materialsOf(object);
  return { globalColor: geometry.getColor().getHexString(), opacity: object.getOpacity() };
}

/** A tool may hide objects while it is in use: that is no wish of the user's. */
const isShown = (object: SceneObject): boolean => object.visible || Services.threejsService.isVisible(object);

function stateBesideGeometry(object: SceneObject): Omit<ObjectState, 'geometry'> {
  // The matrix is taken as it stands, without updating it from the object's position first, and
  // toArray gives a fresh array. groupMode is true as soon as the group object has one child.
  return {
    name: object.name || '',
    matrix: { matrix: object.matrix.toArray() },
    visible: isShown(object),
    groupMode: object.geometry._groupObject._children.length > 0,
    dimensionsData: THREEkv.DimensionUtils.extractDimensionsData(object),
    partFlags: readPartFlags(object.geometry._groupObject),
    ...colorsOf(object),
  };
}

/** What some kinds of changes tell beside their values. */
class AtomDetails {
  /** Of a transformation, as the tool that made it tells them. */
  objectsIds?: string[];
  objectsData?: unknown[];
  transformationType?: string;
  selectionMode?: string;
  delta?: PlainPoint;
  manualGizmo?: unknown;
  manualDirection?: unknown;
  size?: PlainPoint;
  origin?: PlainPoint;
  offset?: PlainPoint;
  pivot?: PlainPoint;
  direction?: unknown;
  symmetry?: unknown;
  proportion?: unknown;
  localTransformation?: unknown;
  individualTransformation?: unknown;
  xAxis?: PlainPoint;
  yAxis?: PlainPoint;
  zAxis?: PlainPoint;
  /** Of a reference image. */
  id?: string;
  isVisible?: boolean;
  isLocked?: boolean;
  plane?: string;
  rotation?: number;
  opacity?: number;
  x?: number;
  y?: number;
  z?: number;
  scale?: number;
  dimensionId?: string;
  dimensionName?: string;
  dimensionIndex?: number;
  name?: string;
  toolId?: string;
}

type Versions = Pick<AtomValues, 'objectVersionId' | 'geometryVersionId'>;

const findVersion = (id: string, name: keyof Versions) =>
  (Services.objectAttributesService.getAttribute(id, name) ?? undefined) as number | undefined;

/**
 * Draws one new number and uses it for the geometry too if that has changed. With a new number 12
 * and a geometry version of 7, the result is 12 and 12 with geometryToo, otherwise 12 and 7.
 */
function makeVersions(id: string, geometryToo: boolean): Versions {
  const objectVersionId = Services.objectAttributesService.getNewVersionId();
  return { objectVersionId, geometryVersionId: geometryToo ? objectVersionId : findVersion(id, 'geometryVersionId') };
}

function readVersions(id: string): Versions {
  // Taken off the service and called on its own, so getNewVersionId has to work without its this.
  // A number drawn for an object that has no version yet is held by the atom alone until
  // restoreVersions writes it to the object.
  const { getNewVersionId } = Services.objectAttributesService;
  return {
    objectVersionId: findVersion(id, 'objectVersionId') ?? getNewVersionId(),
    geometryVersionId: findVersion(id, 'geometryVersionId') ?? getNewVersionId(),
  };
}

/** One change of one object, or of something that belongs to the whole scene, as it was before. */
export class UndoRedoChangesAtom extends AtomDetails {
  /**
   * Empty until a change has been recorded, which is what initialized() tests.
   */
  changeType: ChangeType | '' = '';
  objectId = '';
  objectName = '';
  /**
   * Either the values themselves or, after they have been moved out of memory, what stands for
   * them. Code that adds to them has to run before that.
   */
  values: AtomValues | OffloadedValues = {};
  timestamp = Date.now();
  context: { workspaceScoped?: boolean } = {};
  /** By object: a transformation is about several. Kept beside the values, which may leave the memory. */
  readonly #versions = new Map<string, Versions>();

  initialized = (): boolean => this.changeType !== '';
  hasObjectVersion = (): boolean => !!this.getObjectVersion();
  hasGeometryVersion = (): boolean => !!this.getGeometryVersion();
  /**
   * Looks under objectId only. A transformation of several objects fills objectsIds instead, so
   * unless objectId is set too, no version is found here although the map holds one per object.
   */
  getObjectVersion = (): number | undefined => this.#versions.get(this.objectId)?.objectVersionId;
  getGeometryVersion = (): number | undefined => this.#versions.get(this.objectId)?.geometryVersionId;

  /** Gives the atom new versions, or those that its objects have now. */
  ensureForVersions(newVersion: boolean, geometryToo: boolean): void {
    for (const id of this.objectsIds ?? [this.objectId]) {
      this.#versions.set(id, newVersion ? makeVersions(id, geometryToo) : readVersions(id));
    }
    // Copies the versions of the main object into the values as well. If objectId has no entry in
    // the map, Object.assign gets undefined and adds nothing.
    Object.assign(this.values, this.#versions.get(this.objectId));
  }

  /** Gives the objects back the versions that they had when the change was recorded. */
  restoreVersions(): void {
    const attributes = Services.objectAttributesService;
    // An undefined version is skipped, so the object keeps the one that it has by then instead of
    // losing it.
    for (const [id, { objectVersionId, geometryVersionId }] of this.#versions) {
      if (objectVersionId) attributes.setAttribute(id, 'objectVersionId', objectVersionId);
      if (geometryVersionId) attributes.setAttribute(id, 'geometryVersionId', geometryVersionId);
    }
  }

  rememberTransformation(object: SceneObject): this {
    // In three.js the matrix is composed from position, rotation and scale only on update; without
    // this call the record could hold an earlier transformation.
    object.updateMatrix();
    return this.#about('transformationChange', object, { matrix: object.matrix.toArray() });
  }

  rememberObjectVertexBuffers(object: SceneObject): void {
    const { geometry } = object;
    // Adds to the values of a change that has already been begun, and leaves them untouched for an
    // object that is no mesh.
    if (geometry.isMesh()) this.#held().vBuffer = geometry.backupVertexBuffer();
  }

  rememberPolygonsPositions(object: SceneObject, selectionIds: RegionSelectionIds): void {
    const { geometry } = object;
    if (!geometry.isMesh()) return;
    // Backs up just the selected polygons; a selection without polygons asks for an empty list.
    this.#held().transformedPolygons = geometry.backupPolygonsPositions(selectionIds.polygons ?? []);
  }

  rememberVisibility(object: SceneObject): void {
    const partFlags = readPartFlags(object.geometry._groupObject);
    this.#about('visibilityChange', object, { visible: isShown(object), locked: object.locked, partFlags });
  }

  rememberObjectLock(object: SceneObject, lock: boolean): void {
    this.#about('objectLockChange', object, { lock, partFlags: readPartFlags(object.geometry._groupObject) });
  }

  rememberObjectAdding(object: ObjectIdentity, skipSnap: boolean | string = false): void {
    this.#about('addObject', object, { skipSnap });
  }

  rememberObjectRemoving(object: SceneObject): void {
    this.#about('removeObject', object, this.rememberObjectState(object));
  }

  rememberObjectReplacement(object: SceneObject): void {
    this.#about('replaceObject', object, this.rememberObjectState(object));
  }

  /** The geometry has to be given before the atom is completed. */
  rememberReplacementWithoutGeometry(object: SceneObject): void {
    this.#about('replaceObject', object, stateBesideGeometry(object));
  }

  giveGeometry(geometry: UndoRedoGeometryPackage): void {
    // Completes what rememberReplacementWithoutGeometry began: the package lands in the same
    // values object, which then has the parts that rememberObjectState would have given.
    this.#held().geometry = geometry;
  }

  /**
   * Returns the state without storing it in the atom; removal and replacement pass it on to
   * #about.
   */
  rememberObjectState(object: SceneObject): ObjectState {
    const geometry = THREEkv.GeometryUtils.extractGeometryDataForUndoRedo(object);
    return { ...stateBesideGeometry(object), geometry };
  }

  captureSelectionState(
    objects?: SceneObject | readonly SceneObject[] | null,
    selectionIds?: RegionSelectionIds | readonly never[] | null,
  ): void {
    // Brings the three accepted forms together: nothing gives [], one object gives a list of one,
    // and a list is copied by flat().
    const list = objects ? [objects].flat() : [];
    this.changeType = 'selectionUpdate';
    // An empty array stands for no region selection and is recorded as null, just like a missing
    // one.
    const isEmptyList = Array.isArray(selectionIds) && selectionIds.length === 0;
    this.values = {
      objects: list.map(({ uuid }) => uuid),
      namesMap: Object.fromEntries(list.map(({ uuid, name }) => [uuid, name])),
      selectionIds: selectionIds && !isEmptyList ? (selectionIds as RegionSelectionIds) : null,
    };
  }

  rememberObjectMaterial(object: SceneObject): void {
    this.changeType = 'objectMaterialChange';
    this.objectId = object.uuid;
    const groupMode = object.geometry._groupObject._children.length > 0;
    this.values = { groupMode, ...colorsOf(object) };
  }

  rememberObjectTransformation(
    objects: readonly (SceneObject | string)[],
    objectsData: readonly unknown[],
    parameters: TransformationParameters,
  ): this {
    this.changeType = 'objectTransformed';
    this.objectsIds = objects.map((object) => (typeof object === 'string' ? object : object.uuid));
    // Copies the list but not its entries, so the entries themselves are still shared with the
    // caller.
    this.objectsData = [...objectsData];
    for (const [index, name] of TRANSFORMATION_FIELDS.entries()) {
      const value = parameters[index];
      // The tools go on writing into the points that they hand over.
      Object.assign(this, { [name]: isPoint(value) ? plainPoint(value) : value });
    }
    return this;
  }

  rememberWorkspaceSize(workspaceSize: number): void {
    this.changeType = 'workspaceResize';
    // Marks the change as one of the workspace; objectId stays as it was, since no object is
    // concerned.
    this.context.workspaceScoped = true;
    this.values = { workspaceSize };
  }

  /** Takes the values of the last completed change: the live ones run ahead while the image is dragged. */
  captureReferenceImageData({ _data: image }: RecordedReferenceImage): void {
    // Thrown before any field is set, so the atom still counts as not initialized.
    if (!image) throw new Error('The reference image has no record yet');
    this.changeType = 'referenceImageUpdate';
    const { id, isVisible, isLocked, plane, rotation } = image;
    // Without undoRedoData the live values have to do. Their opacity is wrapped in an object, so
    // its value is taken out to give a plain number in both cases.
    const { opacity, x, y, z, scale } = image.undoRedoData ?? { ...image, opacity: image.opacity.value };
    Object.assign(this, { id, isVisible, isLocked, plane, rotation, opacity, x, y, z, scale });
  }

  rememberObjectName(object: SceneObject): this {
    return this.#about('changeObjectName', object, { name: object.name });
  }

  rememberObjectOpacity(object: SceneObject): void {
    this.#about('changeObjectOpacity', object, { opacity: object.getOpacity() });
  }

  /** One colour per material slot. */
  rememberFaceColors(object: SceneObject): void {
    const colors = materialsOf(object).materialColors ?? new Float32Array();
    const textureColors = [];
    // Each slot takes nine numbers in the array, and fromArray reads the three at its start. An
    // array of 27 numbers is read at 0, 9 and 18 and gives three colours; an object that is no
    // mesh gives an empty list.
    for (let slot = 0; slot < colors.length; slot += 9) {
      textureColors.push(slotColor.fromArray(colors, slot).getHex());
    }
    this.#about('objectFaceColorChange', object, { textureColors });
  }

  rememberDimensionAdding(dimension: DimensionIdentity): void {
    this.changeType = 'dimensionAdded';
    this.objectId = ownerOf(dimension);
    this.dimensionId = dimension.uuid;
    this.dimensionName = dimension.name;
  }

  rememberDimensionsAdding(dimensions: readonly DimensionIdentity[]): void {
    this.changeType = 'dimensionsAdded';
    this.values = { dimensionPackages: entriesByPosition(dimensions, entryOf) };
  }

  rememberDimensionRemoving(dimension: Dimension, index: number): void {
    this.changeType = 'dimensionRemoved';
    this.dimensionIndex = index;
    this.dimensionName = dimension._name;
    // Fills in the ids and the values but not the change type, which is why that is set here.
    this.rememberDimensionState(dimension);
  }

  rememberAllDimensionsRemoving(dimensions: readonly Dimension[]): void {
    this.changeType = 'dimensionsRemoved';
    // Packs each dimension right away, so the record does not depend on the dimension still
    // existing at undo.
    const withPackage = (dimension: Dimension) => ({
      ...entryOf(dimension),
      package: THREEkv.DimensionUtils.packDimension(dimension),
    });
    this.values = { dimensionPackages: entriesByPosition(dimensions, withPackage) };
  }

  rememberDimensionState(dimension: Dimension): void {
    this.objectId = ownerOf(dimension);
    this.dimensionId = dimension.uuid;
    this.values = { name: dimension._name || '', dimensionPackage: THREEkv.DimensionUtils.packDimension(dimension) };
  }

  rememberToolSettings(settings: SnapSettings | undefined): void {
    // A deep copy, so later changes of the settings stay out of the record; undefined stays
    // undefined. The change type is left to the caller.
    this.values = { toolSettings: structuredClone(settings) };
  }

  /**
   * Replaces the values instead of merging them, so nothing from an earlier call lingers. The
   * object given here is kept as it is, and later additions are written into it.
   */
  #about(changeType: ChangeType, object: ObjectIdentity, values: AtomValues): this {
    this.changeType = changeType;
    this.objectId = object.uuid;
    this.objectName = object.name;
    this.values = values;
    return this;
  }

  /** The values while they are in memory, which they are until the atom has been completed. */
  #held(): AtomValues {
    return this.values as AtomValues;
  }
}

/**
 * A dimension without a related object gets an empty string, which is also the atom's initial
 * objectId.
 */
const ownerOf = (dimension: DimensionIdentity): string => dimension._relatedObjectUUID ?? '';

const entryOf = ({ uuid, _name = '' }: DimensionIdentity): DimensionEntry => ({
  dimensionId: uuid,
  dimensionName: _name,
});

function entriesByPosition<Item>(items: readonly Item[], toEntry: (item: Item) => DimensionEntry) {
  // Two items give { '0': first, '1': second }. JavaScript lists such integer keys in ascending
  // order, so going through the record yields the original sequence.
  return Object.fromEntries(items.map((item, index) => [String(index), toEntry(item)]));
}
