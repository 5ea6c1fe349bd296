import type { SceneObject } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';
import type { SceneTarget } from '../projects/sceneTarget';
import type { ChangeType } from './changeTypes';
import { PicturePacing } from './picturePacing';
import type { UndoRedoChangesAtom } from './undoAtom';
import type { UndoRedoOperation } from './undoRedoOperation';

/** Tells the stored project about every change of the scene. */
interface SceneUpdatesQueue {
  targetSceneChanged(target: SceneTarget): void;
  sceneTokenChanged(token: unknown): void;
  cameraSettingsUpdated(): void;
  gridSettingsUpdated(): void;
  objectAdded(id: string): void;
  objectsAdded(ids: readonly string[]): void;
  objectUpdated(object: SceneObject | string, withGeometry?: boolean): void;
  objectLabelUpdated(id: string): void;
  objectsUpdated(ids: readonly string[], withGeometry?: boolean): void;
  /** Beside the history. A shape that is still being dragged in is no part of the project yet, and stays out of it. */
  objectsMoved(ids: readonly string[]): void;
  objectRemoved(object: SceneObject | string): void;
  objectsRemoved(ids: readonly string[]): void;
  /**
   * What is stored with the geometry of these objects has changed beside the history: the names of parts, or the places
   * by which the user's pictures are named.
   */
  storeAnew(objects: readonly SceneObject[]): void;
  detectSceneChangesByUndoOperation(operation: UndoRedoOperation): void;
  /** Ends when the objects that were changed so far have been read for storing. */
  changesKept(): Promise<void>;
  /** Takes the project's picture now if it has changed; ends when the project has it. */
  refreshPictureNow(): Promise<void>;
}

declare module '../core/services' {
  interface ServiceMap {
    sceneUpdatesQueue: SceneUpdatesQueue;
  }
}

/** How a change reaches the stored project. */
interface Reporting {
  /** Whether the project's picture has changed with it. */
  thumbnail: boolean;
  /** Whether fresh changes give the object a new version, and whether of its geometry too. */
  newVersion?: (atom: UndoRedoChangesAtom) => boolean;
  report(atom: UndoRedoChangesAtom, queue: SceneUpdatesQueue, withGeometry: boolean): void;
}

const hasMovedVertices = ({ values }: UndoRedoChangesAtom): boolean =>
  'vBuffer' in values || 'transformedPolygons' in values;
const always = () => true;
const never = () => false;
const ignored: Reporting = { thumbnail: false, report: () => {} };
const reportObject: Reporting['report'] = ({ objectId }, queue, withGeometry) =>
  queue.objectUpdated(objectId, withGeometry);
const label: Reporting = {
  thumbnail: true,
  newVersion: never,
  report: ({ objectId }, queue, withGeometry) =>
    withGeometry ? queue.objectUpdated(objectId, true) : queue.objectLabelUpdated(objectId),
};
const withGeometry: Reporting = { thumbnail: true, newVersion: always, report: reportObject };
const workspaceChange: Reporting = { thumbnail: true, report: (_atom, queue) => queue.gridSettingsUpdated() };

const REPORTING: Readonly<Record<ChangeType, Reporting>> = {
  transformationChange: { thumbnail: true, newVersion: hasMovedVertices, report: reportObject },
  selectionUpdate: ignored,
  toolSettingsChanged: ignored,
  visibilityChange: label,
  objectLockChange: label,
  changeObjectOpacity: label,
  changeObjectName: { ...label, thumbnail: false },
  objectColorChange: withGeometry,
  objectFaceColorChange: withGeometry,
  replaceObject: withGeometry,
  objectMaterialChange: withGeometry,
  dimensionsAdded: withGeometry,
  dimensionAdded: withGeometry,
  dimensionsRemoved: withGeometry,
  dimensionRemoved: withGeometry,
  dimensionUpdated: withGeometry,
  objectTransformed: {
    thumbnail: true,
    newVersion: always,
    report: ({ objectsIds = [] }, queue) => queue.objectsUpdated(objectsIds, true),
  },
  addObject: { thumbnail: true, newVersion: always, report: ({ objectId }, queue) => queue.objectAdded(objectId) },
  removeObject: { thumbnail: true, report: ({ objectId }, queue) => queue.objectRemoved(objectId) },
  workspaceResize: workspaceChange,
  referenceImageUpdate: workspaceChange,
};

/** The objects carry the versions that are stored with them; what undo gives back stays in the atom. */
function giveNewVersions(ids: readonly string[], geometryToo: boolean): void {
  const attributes = Services.objectAttributesService;
  const version = attributes.getNewVersionId();
  for (const id of ids) {
    attributes.setAttribute(id, 'objectVersionId', version);
    if (geometryToo) attributes.setAttribute(id, 'geometryVersionId', version);
  }
}

const idOf = (object: SceneObject | string): string => (typeof object === 'string' ? object : object.uuid);

Services.addFactory('sceneUpdatesQueue', () => {
  let target: SceneTarget | undefined;
  /** Geometries that were stored before it hold names that are no longer true. */
  let renamingVersion = 0;
  const isOutdated = (id: string) =>
    Number(Services.objectAttributesService.getAttribute(id, 'geometryVersionId')) < renamingVersion;
  const thumbnail = new PicturePacing();
  const refreshThumbnail = () => {
    const changed = target;
    if (changed) thumbnail.request(() => changed === target && changed.refreshImage(false));
  };
  const queue: SceneUpdatesQueue = {
    targetSceneChanged(newTarget) {
      target = newTarget;
    },
    sceneTokenChanged: () => {},
    cameraSettingsUpdated: () => target?.refreshCameraSettings(),
    gridSettingsUpdated: () => target?.refreshGridSettings(false, Services.mainService.getGridSettings()),
    objectAdded: (id) => target?.objectAdded(id),
    objectsAdded: (ids) => target?.objectsAdded(ids),
    objectUpdated: (object, geometryToo) => target?.objectUpdated(idOf(object), geometryToo),
    objectLabelUpdated: (id) => target?.objectLabelUpdated(id),
    objectsUpdated: (ids, geometryToo) => target?.objectsUpdated(ids, geometryToo),
    objectsMoved: (ids) => target?.objectsUpdated(ids.filter((id) => target && id in target.objectsMap)),
    objectRemoved: (object) => target?.objectRemoved(idOf(object)),
    objectsRemoved: (ids) => target?.objectsRemoved(ids),
    storeAnew(objects) {
      renamingVersion = Services.objectAttributesService.getNewVersionId();
      giveNewVersions(objects.map(idOf), true);
      queue.objectsUpdated(objects.map(idOf), true);
    },
    detectSceneChangesByUndoOperation(operation) {
      let refreshesThumbnail = false;
      for (const atom of operation.getAllChangesList()) {
        const reporting = atom.changeType && REPORTING[atom.changeType];
        if (!reporting) throw new Error(`Scene update persistence not implemented: ${atom.changeType}`);
        const ids = atom.objectsIds ?? [atom.objectId];
        const isFreshChange = operation.moleculePurpose === 'undo' && !operation.invertedMolecule;
        const isStoredAnew = !isFreshChange && ids.some(isOutdated);
        const geometryToo = isStoredAnew || (reporting.newVersion?.(atom) ?? false);
        if ((isFreshChange || isStoredAnew) && reporting.newVersion) giveNewVersions(ids, geometryToo);
        reporting.report(atom, queue, geometryToo);
        refreshesThumbnail ||= reporting.thumbnail;
      }
      if (refreshesThumbnail) refreshThumbnail();
    },
    changesKept: async () => target?.changesKept(),
    refreshPictureNow: () => thumbnail.takeNow(),
  };
  return queue;
});
