import type { Dimension } from '../../kernel/dimension/contracts';
import type { SceneObject } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';
import type { SnapSettings } from '../measure/snap/snapOrigin';
import type { Tool } from '../tools/tool';
import type { TutorialSnapshot } from '../tutorials/tutorialRecordService';
import type { RegionSelectionIds, TransformationParameters } from './capturedValues';
import { filingClassOf } from './changeTypes';
import { completeOperation } from './operationCompletion';
import {
  type DimensionIdentity,
  type ObjectIdentity,
  type RecordedReferenceImage,
  UndoRedoChangesAtom,
} from './undoAtom';
import type { DragSource, Purpose, UndoRedoMolecule } from './undoMolecule';

/** One object, or a list of them. */
export type OneOrMany<Item> = Item | readonly Item[];
type ObjectOrId = SceneObject | string;

function listOf<Item>(items: OneOrMany<Item>): readonly Item[] {
  return Array.isArray(items) ? items : [items as Item];
}

type Nested<Item> = Item | readonly Nested<Item>[];

function flatten<Item>(items: Nested<Item>): Item[] {
  return Array.isArray(items) ? items.flatMap((item: Nested<Item>) => flatten(item)) : [items as Item];
}

function findObject(objectOrId: ObjectOrId): SceneObject {
  if (typeof objectOrId !== 'string') return objectOrId;
  const object = Services.threejsService.getObjectByUUID(objectOrId);
  if (!object) throw new Error(`The scene has no object ${objectOrId} whose change could be recorded`);
  return object as SceneObject;
}

/**
 * Records what one step of the history needs to go back. Open it, record the objects while they are as they were, make
 * the change, complete it. An operation that is never completed leaves no trace.
 */
export class UndoRedoOperation {
  operationName = '';
  moleculePurpose: Purpose | undefined;
  tool: Tool | null = null;
  invertedMolecule: UndoRedoMolecule | null = null;
  readonly addedAtoms: UndoRedoChangesAtom[] = [];
  readonly removedAtoms: UndoRedoChangesAtom[] = [];
  readonly updatedAtoms: UndoRedoChangesAtom[] = [];
  readonly specialAtoms = new Map<string, UndoRedoChangesAtom>();
  persisted = false;
  #dragSource: DragSource | null | undefined;

  forUndo(): this {
    this.moleculePurpose = 'undo';
    return this;
  }

  forRedo(): this {
    this.moleculePurpose = 'redo';
    return this;
  }

  ofAction(name: string): this {
    this.operationName = name;
    return this;
  }

  ofToolUsage(tool: Tool): this {
    this.tool = tool;
    return this.ofAction(tool.getNameForHistory());
  }

  ofDNDAction(source: DragSource | null = null): this {
    this.#dragSource = source;
    return this;
  }

  isDNDAction = (): boolean => this.#dragSource !== undefined;
  getDNDSource = (): DragSource | null => this.#dragSource ?? null;

  ofMolecule(molecule: UndoRedoMolecule): this {
    if (molecule.toolId && molecule.toolType) {
      this.tool = Services.toolsAPI.resolveTool(molecule.toolType, molecule.toolId);
    }
    this.invertedMolecule = molecule;
    return this.ofAction(molecule.operationName);
  }

  captureTransformationUpdate(objects: OneOrMany<SceneObject>, withVertexBuffers = false): this {
    this.ensureNotCompleted();
    return this.#recordEach(listOf(objects), (atom, object) => {
      atom.rememberTransformation(object);
      if (withVertexBuffers) atom.rememberObjectVertexBuffers(object);
    });
  }

  /** Of a list, only the first object is recorded. */
  capturePolygonsTransformation(objects: OneOrMany<SceneObject>, selectionIds: RegionSelectionIds): this {
    this.ensureNotCompleted();
    return this.#recordEach(listOf(objects).slice(0, 1), (atom, object) => {
      atom.rememberTransformation(object).rememberPolygonsPositions(object, selectionIds);
    });
  }

  objectsAdded(objects: OneOrMany<ObjectIdentity>, skipSnap?: boolean | string): this {
    this.ensureNotCompleted();
    return this.#recordEach(listOf(objects), (atom, object) => atom.rememberObjectAdding(object, skipSnap));
  }

  objectAdded(object: ObjectIdentity, skipSnap?: boolean | string): this {
    return this.objectsAdded(object, skipSnap);
  }

  objectsRemoved(objects: OneOrMany<ObjectOrId>): this {
    this.ensureNotCompleted();
    return this.#recordEach(listOf(objects).map(findObject), (atom, object) => atom.rememberObjectRemoving(object));
  }

  objectRemoved(object: ObjectOrId): this {
    return this.objectsRemoved(object);
  }

  /** Records the whole object, and copies it at once: tools change objects in place. */
  objectsUpdated(objects: OneOrMany<SceneObject>): this {
    this.ensureNotCompleted();
    for (const object of listOf(objects)) this.objectUpdated(object);
    return this;
  }

  objectUpdated(object: SceneObject): this {
    return this.#recordEach([object], (atom) => atom.rememberObjectReplacement(object));
  }

  /** Leaves the geometry out, which the answered atom has to get before the operation is completed. */
  objectUpdatedWithoutGeometry(object: SceneObject): UndoRedoChangesAtom {
    this.#recordEach([object], (atom) => atom.rememberReplacementWithoutGeometry(object));
    return this.getObjectAtomById(object.uuid);
  }

  selectionUpdated(objects?: OneOrMany<SceneObject> | null, selectionIds?: RegionSelectionIds | null): this {
    return this.#record((atom) => atom.captureSelectionState(objects, selectionIds));
  }

  captureCurrentSelection(): this {
    const objects = Services.threejsService.getSelectedObjects();
    return this.selectionUpdated(objects, Services.regionSelectionService.getAllSelectionIds());
  }

  referenceImageUpdated(image: RecordedReferenceImage): this {
    return this.#record((atom) => atom.captureReferenceImageData(image));
  }

  captureWorkspaceSize(size: number): this {
    const atom = new UndoRedoChangesAtom();
    atom.rememberWorkspaceSize(size);
    this.specialAtoms.set(atom.changeType, atom);
    return this;
  }

  materialUpdated(objects: Nested<SceneObject>): this {
    return this.#recordEach(flatten(objects), (atom, object) => atom.rememberObjectMaterial(object));
  }

  objectsTransformationCompleted(
    objects: readonly ObjectOrId[],
    objectsData: readonly unknown[],
    parameters: TransformationParameters,
  ): this {
    return this.#record((atom) => atom.rememberObjectTransformation(objects, objectsData, parameters));
  }

  objectRenaming(object: SceneObject): this {
    return this.#record((atom) => atom.rememberObjectName(object));
  }

  visibilityChanging(objects: OneOrMany<SceneObject>): this {
    return this.#recordEach(listOf(objects), (atom, object) => atom.rememberVisibility(object));
  }

  captureObjectsVisibility(objects: OneOrMany<SceneObject>): this {
    return this.visibilityChanging(objects);
  }

  captureObjectsLock(objects: OneOrMany<SceneObject>, lock: boolean): this {
    return this.#recordEach(listOf(objects), (atom, object) => atom.rememberObjectLock(object, lock));
  }

  captureObjectOpacity(object: SceneObject): this {
    return this.#record((atom) => atom.rememberObjectOpacity(object));
  }

  captureObjectColors(object: SceneObject): this {
    return this.#record((atom) => atom.rememberFaceColors(object));
  }

  dimensionAdded(dimension: DimensionIdentity): this {
    this.ensureNotCompleted();
    return this.#record((atom) => atom.rememberDimensionAdding(dimension));
  }

  dimensionsAdded(object: Pick<SceneObject, 'uuid'>, dimensions: readonly DimensionIdentity[]): this {
    this.ensureNotCompleted();
    return this.#record((atom) => {
      atom.rememberDimensionsAdding(dimensions);
      atom.objectId = object.uuid;
    });
  }

  dimensionsRemovedFromObject(object: SceneObject): this {
    this.ensureNotCompleted();
    return this.#record((atom) => {
      atom.rememberAllDimensionsRemoving(object.getDimensions());
      atom.objectId = object.uuid;
    });
  }

  dimensionRemoved(dimension: Dimension, index: number): this {
    this.ensureNotCompleted();
    return this.#record((atom) => atom.rememberDimensionRemoving(dimension, index));
  }

  dimensionUpdated(dimension: Dimension): this {
    return this.#record((atom) => {
      atom.changeType = 'dimensionUpdated';
      atom.name = dimension._name;
      atom.rememberDimensionState(dimension);
    });
  }

  toolSettingsChanged(toolId: string, settings: SnapSettings | undefined): this {
    return this.#record((atom) => {
      atom.changeType = 'toolSettingsChanged';
      atom.toolId = toolId;
      atom.rememberToolSettings(settings);
    });
  }

  /** Files a captured change; of two about one object the history keeps the later, so record the widest. */
  registerChangesAtom(atom: UndoRedoChangesAtom): this {
    const filing = filingClassOf(atom.changeType);
    if (filing === 'added') this.addedAtoms.push(atom);
    else if (filing === 'removed') this.removedAtoms.push(atom);
    else if (filing === 'updated') this.updatedAtoms.push(atom);
    else this.specialAtoms.set(atom.changeType, atom);
    if (this.moleculePurpose) atom.ensureForVersions(false, false);
    return this;
  }

  /** Makes the recorded changes one step of the history, and has them stored unless told not to. */
  operationCompleted(notifySceneUpdates = true, tutorialData?: TutorialSnapshot): this {
    completeOperation(this, notifySceneUpdates, tutorialData);
    return this;
  }

  getAllChangesList = (): UndoRedoChangesAtom[] => [
    ...this.addedAtoms,
    ...this.updatedAtoms,
    ...this.removedAtoms,
    ...this.specialAtoms.values(),
  ];

  getObjectAtomById(id: string): UndoRedoChangesAtom {
    const atoms = [...this.updatedAtoms, ...this.addedAtoms, ...this.removedAtoms];
    const atom = atoms.find(({ objectId }) => objectId === id);
    if (!atom) throw new Error(`No undo atom for object id ${id}`);
    return atom;
  }

  getAffectedObjectsIdentifiers = (): string[] =>
    [...this.addedAtoms, ...this.updatedAtoms, ...this.removedAtoms].map(({ objectId }) => objectId);

  ensureNotCompleted(): void {
    if (!this.persisted) return;
    throw new Error(
      'This changeset already was persisted. Obtain a new one with begin[Action|toolUsage]For[Undo|Redo] call',
    );
  }

  #record(capture: (atom: UndoRedoChangesAtom) => void): this {
    const atom = new UndoRedoChangesAtom();
    capture(atom);
    return this.registerChangesAtom(atom);
  }

  #recordEach<Item>(items: readonly Item[], capture: (atom: UndoRedoChangesAtom, item: Item) => void): this {
    for (const item of items) this.#record((atom) => capture(atom, item));
    return this;
  }
}
