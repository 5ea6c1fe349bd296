import type { AtomValues } from './capturedValues';
import type { UndoRedoChangesAtom } from './undoAtom';
import type { UndoRedoOperation } from './undoRedoOperation';
import type { ChangeHandlers, RefreshRequests } from './undoRedoService';

type OffloadDetector = (values: AtomValues) => boolean;

function offloadDetectorOf(option: RefreshRequests['offloadDetector']): OffloadDetector {
  if (typeof option === 'function') return option;
  if (option === undefined || option === true || option === 'true' || option === 'always' || option === 1) {
    return () => true;
  }
  if (option === false || option === 'false' || option === 'never' || option === 0) return () => false;
  throw new Error('Invalid value for offloadDetector option');
}

/** One kind of change: how it is undone, and what has to be refreshed afterwards. */
export class UndoRedoChangeType {
  readonly id: string;
  readonly requests: Required<Omit<RefreshRequests, 'offloadDetector'>>;
  readonly #handlers: ChangeHandlers;
  readonly #offloadDetector: OffloadDetector;

  constructor(id: string, handlers: ChangeHandlers, requests: RefreshRequests = {}) {
    for (const name of ['revertFunc', 'prepareRedo'] as const) {
      if (typeof handlers[name] === 'function') continue;
      throw new Error(`The UndoRedoChangeType:${id}:${name} parameter is not a function`);
    }
    this.id = id;
    this.#handlers = handlers;
    this.#offloadDetector = offloadDetectorOf(requests.offloadDetector);
    this.requests = {
      updateHolder: requests.updateHolder ?? false,
      updateDimensions: !!requests.updateDimensions,
      updateHiddenCounter: !!requests.updateHiddenCounter,
      broadcastObjectTransform: !!requests.broadcastObjectTransform,
      refreshUIContext: !!requests.refreshUIContext,
      refreshSceneGraph: !!requests.refreshSceneGraph,
    };
  }

  async revertChange(atom: UndoRedoChangesAtom, values: AtomValues): Promise<unknown> {
    return this.#handlers.revertFunc(atom, values);
  }

  prepareOppositeActivity(atom: UndoRedoChangesAtom, operation: UndoRedoOperation): void {
    this.#handlers.prepareRedo(atom, operation);
  }

  needsOffload(atom: UndoRedoChangesAtom): boolean {
    return this.#offloadDetector(atom.values as AtomValues);
  }

  toString = (): string => this.id;
  inspect = (): string => this.id;
}
