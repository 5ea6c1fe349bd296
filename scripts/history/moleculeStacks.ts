/*
 * Holds the undo and redo stacks and moves steps between them. A run takes the top step of one
 * stack, notes which way it is going and hands the step to a handler that should complete the
 * opposite operation. That operation comes back through register, which pushes the new step and
 * pops the processed one. With no run in progress, register accepts a plain undo step and empties
 * the redo stack. Large values may move to the cache after registration and are discarded there
 * once their step goes.
 */
import { Delegate } from '../core/delegate';
import { Services } from '../core/services';
import { makeLine } from '../core/turns';
import type { OffloadedValues } from './capturedValues';
import type { UndoRedoChangesAtom } from './undoAtom';
import type { UndoDataCache } from './undoDataCache';
import type { Purpose, UndoRedoMolecule } from './undoMolecule';
import type { AtomResolver, MoleculeHandler } from './undoRedoLogService';
import { UndoRedoStack } from './undoStack';

const WRONG_MOMENT =
  'broke undo-redo logic for registration of undo-redo molecules! No approach for registration of %s molecule during %s operation.';

const isOffloaded = (values: UndoRedoChangesAtom['values']): values is OffloadedValues =>
  'offloaded' in values && values.offloaded === true;

/** The steps that can be undone and redone, and the one run at a time that moves them between the stacks. */
export class MoleculeStacks {
  readonly line = makeLine();
  readonly moleculeAdded = new Delegate<[molecule: UndoRedoMolecule], void>();
  readonly moleculeReverted = new Delegate<[molecule: UndoRedoMolecule], void>();
  readonly pictureTaken = new Delegate<[], void>();
  readonly moleculeUnreverted = new Delegate<[molecule: UndoRedoMolecule], void>();
  maxDepth: number;
  readonly #cache: UndoDataCache;
  #undo: UndoRedoStack<UndoRedoMolecule>;
  #redo: UndoRedoStack<UndoRedoMolecule>;
  /**
   * An empty string means that no run is in progress. register reads this to tell a new change
   * from the counterpart of an undo or redo.
   */
  #running: Purpose | '' = '';

  constructor(cache: UndoDataCache, maxDepth: number) {
    this.#cache = cache;
    this.maxDepth = maxDepth;
    this.#undo = this.#createStack();
    this.#redo = this.#createStack();
  }

  get undo(): UndoRedoStack<UndoRedoMolecule> {
    return this.#undo;
  }

  get redo(): UndoRedoStack<UndoRedoMolecule> {
    return this.#redo;
  }

  register(molecule: UndoRedoMolecule): void {
    molecule.ensureForTimestamp();
    const { purpose } = molecule;
    if (this.#running === 'undo' && purpose === 'redo') {
      // The counterpart is pushed while the processed step still lies on the undo stack, and the
      // pop follows. Each such registration pops one step, so a handler must complete exactly one
      // opposite operation per run; a second would take away a step that was not undone.
      this.#redo.pushInPlaceOf(this.#undo, molecule);
      this.#finishProcessed(this.#undo.pop());
      this.#undo.completePictures();
      this.moleculeReverted.call(undefined, molecule);
    } else if (this.#running === 'redo' && purpose === 'undo') {
      this.#undo.pushInPlaceOf(this.#redo, molecule);
      this.#finishProcessed(this.#redo.pop());
      this.#undo.completePictures();
      this.moleculeUnreverted.call(undefined, molecule);
    } else if (this.#running === '' && purpose === 'undo') {
      this.#undo.push(molecule);
      this.#undo.cropToNewLimit(this.maxDepth);
      // The undone steps followed from a state that this new change has left behind, so they
      // cannot be redone any more.
      this.#redo.clear();
      this.moleculeAdded.call(undefined, molecule);
    } else {
      // replace with a string pattern changes the first match, so the two calls fill in the
      // purpose and then the running operation, which is blank outside a run.
      throw new Error(WRONG_MOMENT.replace('%s', String(purpose)).replace('%s', this.#running));
    }
    this.#offloadLargeValues(molecule);
  }

  /** One step at a time; the molecule leaves its stack when the handler completes the opposite operation. */
  run(kind: Purpose, handler: MoleculeHandler): Promise<UndoRedoMolecule> {
    return this.line.run(() => this.#move(kind, handler));
  }

  async #move(kind: Purpose, handler: MoleculeHandler): Promise<UndoRedoMolecule> {
    const molecule = (kind === 'undo' ? this.#undo : this.#redo).peek();
    // An empty stack rejects with null. This happens before the try block, so it is not reported
    // as an error.
    if (!molecule) throw null;
    this.#running = kind;
    try {
      await handler(molecule, this.resolveValues);
      return molecule;
    } catch (error) {
      globalThis.reportAppError(error);
      throw error;
    } finally {
      // Needed after a failure too: with the purpose left in place, register would refuse the next
      // ordinary step. A handler that fails before registering leaves its step on the stack.
      this.#running = '';
    }
  }

  /**
   * An arrow property, because run hands it to the handler on its own and it still has to reach
   * the cache.
   */
  resolveValues: AtomResolver = async ({ values }) =>
    isOffloaded(values) ? this.#cache.loadUndoRedoValues(values.dataReference) : values;

  /** Answers whether steps were dropped. */
  changeDepth(maxDepth: number): boolean {
    this.maxDepth = maxDepth;
    if (this.#undo.load <= maxDepth) return false;
    this.#undo.cropToNewLimit(maxDepth);
    this.#redo.cropToNewLimit(maxDepth);
    return true;
  }

  replace(): void {
    this.#undo.releaseAll();
    this.#redo.releaseAll();
    this.#undo = this.#createStack();
    this.#redo = this.#createStack();
  }

  #createStack = (): UndoRedoStack<UndoRedoMolecule> =>
    new UndoRedoStack(
      (molecule) => this.#dropValues(molecule),
      (molecule) => molecule.changesOnlySelection(),
      () => this.pictureTaken.call(undefined),
    );

  /** Gives the objects back the versions that they had before the change, and lets go of what the step held. */
  #finishProcessed(molecule: UndoRedoMolecule | undefined): void {
    if (!molecule) return;
    for (const atom of molecule.getAtomsAboutObjects()) atom.restoreVersions();
    molecule.inversionMolecule = null;
    this.#dropValues(molecule);
  }

  #dropValues(molecule: UndoRedoMolecule): void {
    for (const { values } of molecule.getAtomsAboutObjects()) {
      if (isOffloaded(values)) this.#cache.discardUndoRedoValues(values.dataReference);
    }
  }

  /** Whole geometries leave the memory once the browser's database holds them. */
  #offloadLargeValues(molecule: UndoRedoMolecule): void {
    const changeTypes = Services.undoRedoService;
    for (const atom of molecule.getAtomsAboutObjects()) {
      const { values } = atom;
      if (isOffloaded(values) || !changeTypes.resolveUndoRedoChangesType(atom.changeType).needsOffload(atom)) continue;
      this.#cache.saveUndoRedoValues(values).then(
        (dataReference) => {
          atom.values = { offloaded: true, dataReference };
          // Saving ends after register has returned, and the step may have left both stacks by
          // then. Its values were not yet marked as offloaded, so #dropValues passed them over and
          // the stored copy has to be discarded here. If saving fails, the values stay in memory.
          if (!this.#undo.has(molecule) && !this.#redo.has(molecule)) this.#cache.discardUndoRedoValues(dataReference);
        },
        () => {},
      );
    }
  }
}
