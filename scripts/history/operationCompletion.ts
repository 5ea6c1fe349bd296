/*
 * Turns a finished operation into a molecule and registers it with the log. The molecule first
 * gets its tutorial data, purpose and tool or action name, then the recorded atoms, and last the
 * names of the affected objects. A step that inverts another copies names and time from it, while
 * a new one gathers names from its atoms, the scene and the selection. Once registered, the
 * operation is marked as persisted, and scene updates are looked for if the caller asked for them.
 */
import type { SceneObject } from '../../kernel/geometry/contracts';
import { Corvane } from '../core/root';
import { Services } from '../core/services';
import type { Tool } from '../tools/tool';
import type { TutorialSnapshot } from '../tutorials/tutorialRecordService';
import type { AtomValues } from './capturedValues';
import type { UndoRedoChangesAtom } from './undoAtom';
import { type DragSource, UndoRedoMolecule } from './undoMolecule';
import type { UndoRedoOperation } from './undoRedoOperation';

/** The tool behind a shape dragged from the catalogue; none when the catalogue names one that is not there. */
function toolOfDragSource({ type, toolType, uuid }: DragSource): Tool | undefined {
  // Other kinds of source, or one without an id, have no tool here. Generators are looked up among
  // the Helpers, the rest among the Primitives.
  if (type !== 'primitives' || !uuid) return undefined;
  const { Helpers, Primitives } = Corvane.toolsAPI;
  return (toolType === 'generators' ? Helpers : Primitives).Tools[uuid];
}

function attachTutorialData(molecule: UndoRedoMolecule, tutorialData: TutorialSnapshot | undefined): void {
  const { tutorialRecordService: recorder, tutorialModeService: player } = Services;
  // Objects get their keys at the same moment for the learner as for the author.
  if (player.isTutorialMode()) player.refreshObjectsMap();
  if (!recorder.getTutorialRecordingStatus()) return;
  // Data handed in by the caller comes first; otherwise it is gathered now, before the recorder
  // refreshes its map of objects.
  molecule.addTutorialData(tutorialData ?? recorder.getUndoRedoData(true, true));
  recorder.refreshObjectsMap();
}

/** Names whatever entered or left the selection; for a region it is the object that holds it. */
function registerSelectionNames(molecule: UndoRedoMolecule, atom: UndoRedoChangesAtom): void {
  const { objects = [], namesMap = {}, selectionIds } = atom.values as AtomValues;
  if (Array.isArray(selectionIds) && selectionIds.length > 0) {
    const [first] = objects;
    if (first) molecule.registerAffectedObjectName(namesMap[first] ?? '');
    return;
  }
  // Compares the recorded selection with the present one and names the difference. With a and b
  // recorded, and b and c selected now, c is named first and then a, while b is in both and left
  // out. Objects that are no longer selected get their names from namesMap, or an empty one.
  const selected: readonly Pick<SceneObject, 'uuid' | 'name'>[] = Services.threejsService.getSelectedObjects();
  for (const { uuid, name } of selected) if (!objects.includes(uuid)) molecule.registerAffectedObjectName(name);
  for (const id of objects) {
    if (!selected.some(({ uuid }) => uuid === id)) molecule.registerAffectedObjectName(namesMap[id] ?? '');
  }
}

function fileAtoms(molecule: UndoRedoMolecule, operation: UndoRedoOperation): void {
  const { addedAtoms, removedAtoms, updatedAtoms, specialAtoms } = operation;
  for (const atom of [...addedAtoms, ...removedAtoms, ...updatedAtoms]) molecule.addChangesAtom(atom);
  for (const atom of specialAtoms.values()) molecule.addSpecialAtom(atom);
}

function registerNames(molecule: UndoRedoMolecule, operation: UndoRedoOperation): void {
  const scene = Services.threejsService;
  for (const atom of [...operation.addedAtoms, ...operation.removedAtoms, ...operation.updatedAtoms]) {
    // One atom of this type can cover several objects, so the names come from the present
    // selection and not from the atom.
    if (atom.changeType === 'objectTransformed') {
      for (const { name } of scene.getSelectedObjects()) molecule.registerAffectedObjectName(name);
      continue;
    }
    // An empty recorded name falls back to the one in the scene. If the object is not there
    // either, no name is registered.
    const name = atom.objectName || scene.getObjectByUUID(atom.objectId)?.name;
    if (name) molecule.registerAffectedObjectName(name);
  }
  const selection = operation.specialAtoms.get('selectionUpdate');
  if (selection) registerSelectionNames(molecule, selection);
}

/** Undone or redone, a step goes on telling the user when and on what it was made. */
function takeOverFrom(inverted: UndoRedoMolecule, molecule: UndoRedoMolecule): void {
  molecule.inversionOf(inverted);
  molecule.timestamp = inverted.timestamp;
  for (const name of inverted.getAffectedObjectNames()) molecule.registerAffectedObjectName(name);
}

/** Turns the recorded changes into a step of the history, and has them stored. */
export function completeOperation(
  operation: UndoRedoOperation,
  notifySceneUpdates: boolean,
  tutorialData: TutorialSnapshot | undefined,
): void {
  const molecule = new UndoRedoMolecule();
  attachTutorialData(molecule, tutorialData);
  // An unknown purpose throws here, before the molecule reaches the log.
  if (operation.moleculePurpose === 'undo') molecule.forUndo();
  else if (operation.moleculePurpose === 'redo') molecule.forRedo();
  else throw new Error(`Unknown molecule purpose: ${operation.moleculePurpose}`);
  if (operation.tool) molecule.ofTool(operation.tool);
  else molecule.ofAction(operation.operationName);
  if (operation.isDNDAction()) {
    const source = operation.getDNDSource();
    molecule.addDNDSource(source);
    const tool = source && toolOfDragSource(source);
    // Comes after the tool or action set above, so for a dragged shape the tool behind it is named
    // last.
    if (tool) molecule.ofTool(tool);
  }
  fileAtoms(molecule, operation);
  if (operation.invertedMolecule) takeOverFrom(operation.invertedMolecule, molecule);
  else registerNames(molecule, operation);
  Services.undoRedoLogService.registerUndoRedoMolecule(molecule);
  // Reached once the log has taken the step. If registration throws, neither this mark nor the
  // search for scene updates follows.
  operation.persisted = true;
  if (notifySceneUpdates) Services.sceneUpdatesQueue.detectSceneChangesByUndoOperation(operation);
}
