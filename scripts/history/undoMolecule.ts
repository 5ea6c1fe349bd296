import type { SceneObject } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';
import type { Tool } from '../tools/tool';
import type { TutorialSnapshot } from '../tutorials/tutorialRecordService';
import { PredefinedChangeTypes } from './changeTypes';
import type { UndoRedoChangesAtom } from './undoAtom';

export type Purpose = 'undo' | 'redo';

/** What was dropped into the scene. */
export interface DragSource {
  /** "primitives" for shapes of the catalogue. */
  type?: string;
  /** "generators" for the generators among them. */
  toolType?: string;
  /** The dropped item's tool id. */
  uuid?: string;
}

/** One step of the history: at most one change per object, and one per scene-wide aspect. */
export class UndoRedoMolecule {
  operationName = '';
  toolId = '';
  toolType = '';
  purpose: Purpose | undefined;
  inversionMolecule: UndoRedoMolecule | null = null;
  reverted = false;
  timestamp = 0;
  discarded = false;
  readonly #changes = new Map<string, UndoRedoChangesAtom>();
  readonly #specialAtoms = new Map<string, UndoRedoChangesAtom>();
  readonly #affectedNames = new Set<string>();
  #dragSource: DragSource | null | undefined;
  #tutorialData: TutorialSnapshot | undefined;

  forUndo(): this {
    this.purpose = 'undo';
    return this;
  }

  forRedo(): this {
    this.purpose = 'redo';
    return this;
  }

  ofTool(tool: Pick<Tool, 'id' | 'typeId' | 'getNameForHistory'>): this {
    this.toolId = tool.id;
    this.toolType = tool.typeId;
    return this.ofAction(tool.getNameForHistory());
  }

  ofAction(name: string): this {
    this.operationName = name;
    return this;
  }

  addDNDSource(source: DragSource | null): this {
    this.#dragSource = source;
    return this;
  }

  isDNDAction = (): boolean => this.#dragSource !== undefined;
  getDNDSource = (): DragSource | null => this.#dragSource ?? null;

  addTutorialData(data: TutorialSnapshot): this {
    this.#tutorialData = data;
    return this;
  }

  hasTutorialData = (): boolean => this.#tutorialData !== undefined;
  getTutorialData = (): TutorialSnapshot | null => this.#tutorialData ?? null;

  inversionOf(molecule: UndoRedoMolecule): this {
    this.inversionMolecule = molecule;
    return this;
  }

  addChangesAtom(atom: UndoRedoChangesAtom): this {
    this.#changes.set(atom.objectId, atom);
    return this;
  }

  addSpecialAtom(atom: UndoRedoChangesAtom): this {
    this.#specialAtoms.set(atom.changeType, atom);
    return this;
  }

  hasChangesAtomAbout = (object: Pick<SceneObject, 'uuid'>): boolean => this.#changes.has(object.uuid);
  hasSpecialChangeAtom = (type: string): boolean => this.#specialAtoms.has(type);

  getChangesAtom(objectOrId: Pick<SceneObject, 'uuid'> | string): UndoRedoChangesAtom | undefined {
    return this.#changes.get(typeof objectOrId === 'string' ? objectOrId : objectOrId.uuid);
  }

  getSpecialAtom = (type: string): UndoRedoChangesAtom | undefined => this.#specialAtoms.get(type);
  getObjectsIdentities = (): string[] => [...this.#changes.keys()];
  getAtomsAboutObjects = (): UndoRedoChangesAtom[] => [...this.#changes.values()];
  getSpecialAtoms = (): UndoRedoChangesAtom[] => [...this.#specialAtoms.values()];
  getSpecialAtomsDebugListing = (): string => [...this.#specialAtoms.keys()].join(', ');

  hasAtomsWithChangeType(type: string, secondType?: string): boolean {
    const wanted = type ? [type, secondType] : [];
    return [...this.#changes.values(), ...this.#specialAtoms.values()].some((atom) => wanted.includes(atom.changeType));
  }

  /** Nothing of the scene is other than before. */
  changesOnlySelection(): boolean {
    const { selectionUpdate } = PredefinedChangeTypes;
    return this.#changes.size === 0 && [...this.#specialAtoms.keys()].every((type) => type === selectionUpdate);
  }

  hasTimestamp = (): boolean => this.timestamp !== 0;

  ensureForTimestamp(): this {
    if (!this.hasTimestamp()) this.timestamp = Services.objectAttributesService.getNewVersionId();
    return this;
  }

  registerAffectedObjectName(name: string): this {
    this.#affectedNames.add(name);
    return this;
  }

  getAffectedObjectNames = (): string[] => [...this.#affectedNames];
}
