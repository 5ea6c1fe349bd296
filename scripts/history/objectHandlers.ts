/*
 * Tells, for each kind of change to objects, how it is reverted and how its redo is recorded. Each
 * row joins a change type with a pair of functions and a set of flags. prepareRedo reads the
 * present state into the opposite operation, so it has to run before revertFunc puts the recorded
 * values back. Two variables carry state between calls: latestRestored joins the selections of one
 * pass, and lackingGeometry links a change to the redo record that still waits for its geometry.
 */
import { Color, Matrix4, Vector3 } from 'three';
import type { PlainPoint, SceneObject } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';
import type { TransformationParameters } from './capturedValues';
import type { HandlerRow } from './predefinedUndoRedoHandlersProvider';
import {
  applyMatrix,
  findObject,
  replaceContent,
  restoreMaterials,
  restoreObject,
  restorePartFlags,
  scene,
} from './restoredObject';
import type { UndoRedoChangesAtom } from './undoAtom';

const slotColor = new Color();

/** Transformations that move vertices against each other: their undo keeps the coordinates themselves. */
const DEFORMING = new Set(['skew', 'taper', 'bend', 'twist', 'inflate', 'flatten', 'scale', 'rotate']);

const regions = () => Services.regionSelectionService;
const events = () => Services.eventManagerService;
/**
 * A missing point becomes the zero vector. Each call makes a new vector, so negating the result
 * leaves the recorded point as it was.
 */
const toVector = ({ x, y, z }: PlainPoint = { x: 0, y: 0, z: 0 }): Vector3 => new Vector3(x, y, z);
const objectOf = ({ objectId }: UndoRedoChangesAtom): SceneObject => findObject(objectId);

let latestRestored: SceneObject | undefined;

/** Of many objects that one step puts back only the last stays selected: menus and panels need to hear of no other. */
async function selectAloneAtEnd(object: SceneObject): Promise<void> {
  // Waiting for one microtask lets other calls of the same synchronous pass overwrite
  // latestRestored. With A, B and C restored in one go, A and B wake to find C there and return,
  // and C goes on. The same object restored twice is handled once, as the first call to wake
  // clears the variable.
  latestRestored = object;
  await Promise.resolve();
  if (latestRestored !== object) return;
  latestRestored = undefined;
  scene().deselectObjects(
    scene()
      .getSelectedObjects()
      .filter((other) => other !== object),
  );
  if (!scene().getSelectedObjects().includes(object)) scene().selectObject(object);
  events().objectTransformationCompleted(true);
}

const movesAndBuffers: HandlerRow = [
  'transformationChange',
  {
    prepareRedo(atom, opposite) {
      // The redo record takes the form of this one: polygon positions answer polygon positions,
      // and otherwise the second argument says whether this step holds a vertex buffer.
      if ('transformedPolygons' in atom.values) {
        opposite.capturePolygonsTransformation(objectOf(atom), regions().getAllSelectionIds());
      } else {
        opposite.captureTransformationUpdate(objectOf(atom), 'vBuffer' in atom.values);
      }
    },
    revertFunc(atom, { vBuffer, transformedPolygons, matrix }) {
      const object = objectOf(atom);
      const { geometry } = object;
      if (geometry.isMesh() && vBuffer) geometry.restoreVertexBuffer(vBuffer);
      if (geometry.isMesh() && transformedPolygons) geometry.restorePolygonsPositions(transformedPolygons);
      applyMatrix(object, matrix);
      // Comes after the vertices and the matrix, so that the dimensions are worked out from the
      // restored state.
      object.updateDimensions();
      return selectAloneAtEnd(object);
    },
  },
  { updateHolder: true, updateDimensions: true, broadcastObjectTransform: true, offloadDetector: false },
];

const lock: HandlerRow = [
  'objectLockChange',
  {
    prepareRedo(atom, opposite) {
      const object = objectOf(atom);
      // The record holds what the lock became, and reverting sets the opposite. Where that will
      // lock the object, it first leaves the selection, together with any selected regions.
      const isLocked = 'lock' in atom.values && !!atom.values.lock;
      if (!isLocked && scene().getSelectedObjects().includes(object)) {
        if (regions().hasSelection()) regions().deselectRegions();
        scene().deselectObject(object);
      }
      // Records the state that the object is about to take. After a step that locked it, the
      // object is locked and false is recorded; reverting that record sets !false, so the redo
      // locks it again.
      opposite.captureObjectsLock(object, !object.locked);
    },
    revertFunc(atom, { lock: wasLocked, partFlags }) {
      scene().setLocked(objectOf(atom), !wasLocked);
      restorePartFlags(objectOf(atom), partFlags);
    },
  },
  { updateHiddenCounter: true, refreshSceneGraph: true, offloadDetector: false },
];

const faceColors: HandlerRow = [
  'objectFaceColorChange',
  {
    prepareRedo: (atom, opposite) => void opposite.captureObjectColors(objectOf(atom)),
    revertFunc(atom, { textureColors = [] }) {
      const object = objectOf(atom);
      if (!('getMaterialColors' in object)) return;
      const colors = object.getMaterialColors();
      for (const [slot, hex] of textureColors.entries()) {
        // Slots start nine places apart, and toArray writes three numbers: the colour of slot 2
        // goes to places 18, 19 and 20.
        slotColor.setHex(hex).toArray(colors, slot * 9);
        object.material[slot]?.setColor(slotColor);
      }
    },
  },
  { refreshUIContext: true, broadcastObjectTransform: true },
];

const added: HandlerRow = [
  'addObject',
  {
    // The removal is recorded while the object can still be found, before revertFunc deletes it.
    prepareRedo: (atom, opposite) => void opposite.objectRemoved(objectOf(atom)),
    revertFunc({ objectId }) {
      const object = findObject(objectId);
      scene().deselectObject(object);
      scene().setVisibility(object, false);
      scene().deleteObject(object);
    },
  },
  {
    refreshSceneGraph: true,
    broadcastObjectTransform: true,
    updateHolder: true,
    refreshUIContext: true,
    offloadDetector: false,
  },
];

const removed: HandlerRow = [
  'removeObject',
  {
    // The object is not in the scene at this point, so its id and name come from the record and
    // not from objectOf.
    prepareRedo: ({ objectId, objectName }, opposite) =>
      void opposite.objectAdded({ uuid: objectId, name: objectName }, false),
    async revertFunc(atom, values) {
      // Has to be awaited, because objectOf on the next line looks the object up by its id and
      // needs it back in place.
      await restoreObject(atom.objectId, values);
      restorePartFlags(objectOf(atom), values.partFlags);
    },
  },
  {
    refreshSceneGraph: true,
    broadcastObjectTransform: true,
    updateHolder: true,
    refreshUIContext: true,
    offloadDetector: true,
  },
];

/** The steps back that still lack the geometry: where it has not changed, they share the record of it. */
const lackingGeometry = new WeakMap<UndoRedoChangesAtom, UndoRedoChangesAtom>();

const replaced: HandlerRow = [
  'replaceObject',
  {
    prepareRedo(atom, opposite) {
      const atoms = opposite.invertedMolecule?.getAtomsAboutObjects() ?? [];
      // every is true for an empty list, so a step without an inverted molecule counts as alone.
      // The redo record is then made without geometry and remembered, for revertFunc to complete.
      const isAlone = atoms.every(({ changeType }) => changeType === 'replaceObject');
      // Another kind of change could move the vertices before they are read.
      if (isAlone) lackingGeometry.set(atom, opposite.objectUpdatedWithoutGeometry(objectOf(atom)));
      else opposite.objectUpdated(objectOf(atom));
    },
    // The callback fills the gap in the redo record. If nothing was remembered for this atom, the
    // optional call skips its argument as well, and readRecord does not run.
    revertFunc: (atom, values) =>
      replaceContent(objectOf(atom), values, (readRecord) => lackingGeometry.get(atom)?.giveGeometry(readRecord())),
  },
  {
    broadcastObjectTransform: true,
    updateHolder: true,
    updateDimensions: true,
    refreshSceneGraph: true,
    offloadDetector: true,
  },
];

/** Four entries per object: its id, the matrix to restore, another matrix, and the vertices of a deformation. */
const ENTRIES = 4;

/**
 * Gives a copy in both cases, so later changes to the geometry do not reach the record. Vertices
 * (1, 2, 3) and (4, 5, 6) of a geometry that is no mesh become the six numbers 1 to 6 in a row.
 */
function vertexCoordinates({ geometry }: SceneObject): Float64Array {
  if (geometry.isMesh()) return geometry.getVertices().slice();
  return Float64Array.from(geometry.getVertices().flatMap(({ x, y, z }) => [x, y, z]));
}

function settingsOf(atom: UndoRedoChangesAtom) {
  const { manualGizmo, manualDirection, direction, symmetry, proportion } = atom;
  const { localTransformation, individualTransformation } = atom;
  return {
    manualGizmo,
    manualDirection,
    size: toVector(atom.size),
    origin: toVector(atom.origin),
    offset: toVector(atom.offset),
    pivot: toVector(atom.pivot),
    direction,
    symmetry,
    proportion,
    localTransformation,
    individualTransformation,
    xAxis: toVector(atom.xAxis),
    yAxis: toVector(atom.yAxis),
    zAxis: toVector(atom.zAxis),
  };
}

const transformed: HandlerRow = [
  'objectTransformed',
  {
    prepareRedo(atom, opposite) {
      const { objectsIds = [], objectsData = [], transformationType = '', selectionMode = '' } = atom;
      const settings = settingsOf(atom);
      // The tuple goes by position, so this order has to match TransformationParameters. The delta
      // is turned round: a move by 5 is recorded for the redo as -5, and reverting that record
      // negates it again, which gives 5.
      const parameters: TransformationParameters = [
        transformationType,
        selectionMode,
        toVector(atom.delta).negate(),
        settings.manualGizmo,
        settings.manualDirection,
        settings.size,
        settings.origin,
        settings.offset,
        settings.pivot,
        settings.direction,
        settings.symmetry,
        settings.proportion,
        settings.localTransformation,
        settings.individualTransformation,
        settings.xAxis,
        settings.yAxis,
        settings.zAxis,
      ];
      const currentData = objectsIds.flatMap((id, index) => {
        const object = findObject(id);
        // The second entry of each group is the matrix that this step restores; for the third
        // object, index 2, it lies at 2 * 4 + 1 = 9. In the redo record it moves to the third
        // place, and the object's present matrix takes the second, to be restored in its turn.
        const aboutToRestore = objectsData[index * ENTRIES + 1];
        const vertices = DEFORMING.has(transformationType) ? vertexCoordinates(object) : undefined;
        return [id, object.matrix.toArray(), copyMatrix(aboutToRestore), vertices];
      });
      opposite.objectsTransformationCompleted([...objectsIds], currentData, parameters);
    },
    // Passes on the same settings that prepareRedo records, with the delta negated, so one path
    // serves both undo and redo.
    revertFunc: (atom) =>
      Services.objectTransformationsService.transformFromUndoRedo(
        atom.transformationType ?? '',
        toVector(atom.delta).negate(),
        { ...settingsOf(atom), scaleMode: 'size' },
        atom.objectsData ?? [],
      ),
  },
  { updateHolder: true, updateDimensions: true, broadcastObjectTransform: true, offloadDetector: false },
];

/**
 * A matrix comes out as a new plain array, whether it was a Matrix4 or an array, so the two
 * records do not share it. Other values, such as undefined for a missing entry, pass through.
 * Being declared below its user is no problem, as it is first read when a handler runs.
 */
const copyMatrix = (matrix: unknown): unknown =>
  matrix instanceof Matrix4 ? matrix.toArray() : Array.isArray(matrix) ? [...matrix] : matrix;

/** Changes of single objects. */
export const objectHandlers: readonly HandlerRow[] = [
  movesAndBuffers,
  [
    'visibilityChange',
    {
      prepareRedo: (atom, opposite) => void opposite.captureObjectsVisibility(objectOf(atom)).captureCurrentSelection(),
      // A record without these values brings the object back visible and unlocked.
      revertFunc(atom, { visible = true, locked = false, partFlags }) {
        scene().setVisibility(objectOf(atom), visible);
        scene().setLocked(objectOf(atom), locked);
        restorePartFlags(objectOf(atom), partFlags);
      },
    },
    { updateHiddenCounter: true, refreshSceneGraph: true, offloadDetector: false },
  ],
  lock,
  faceColors,
  added,
  removed,
  replaced,
  [
    'objectMaterialChange',
    {
      prepareRedo: (atom, opposite) => void opposite.materialUpdated(objectOf(atom)),
      revertFunc: (atom, values) => restoreMaterials(objectOf(atom), values),
    },
    { broadcastObjectTransform: true, offloadDetector: false },
  ],
  transformed,
  [
    'changeObjectName',
    {
      prepareRedo: (atom, opposite) => void opposite.objectRenaming(objectOf(atom)),
      revertFunc(atom, { name }) {
        // An empty or missing name leaves the object's present name in place.
        if (name) scene().renameObject(objectOf(atom), name, true);
      },
    },
    { refreshSceneGraph: true, offloadDetector: false },
  ],
  [
    'changeObjectOpacity',
    {
      prepareRedo: (atom, opposite) => void opposite.captureObjectOpacity(objectOf(atom)),
      // A record without an opacity makes the object fully opaque.
      revertFunc: (atom, { opacity = 1 }) => objectOf(atom).setOpacity(opacity),
    },
    { broadcastObjectTransform: true, offloadDetector: false },
  ],
];
