import { yieldWhenDue } from '../../kernel/base/slices';
import { delay } from '../core/delay';

/** What has to be stored of an object. */
export interface ObjectChange {
  kind: 'add' | 'update' | 'remove';
  withGeometry: boolean;
  /** The object stands where it stood, whatever the tool in use shows of it. */
  keepsPlace?: boolean;
}

interface ObjectChangesHost {
  /** Stores the object as it is now; ends when this browser keeps it. */
  send(objectId: string, change: ObjectChange): Promise<void>;
  /** Counts a change as pending until the returned function is called. */
  announce(): () => void;
}

const SLOW = 100;
/** An object that takes long to pack is not packed again sooner. */
const SLOW_INTERVAL = 2000;

const isRemoval = ({ kind }: ObjectChange) => kind === 'remove';

function join(earlier: ObjectChange | undefined, later: ObjectChange): ObjectChange {
  if (!earlier || later.kind !== 'update') return later;
  if (earlier.kind === 'remove') return later;
  return {
    kind: earlier.kind,
    withGeometry: earlier.withGeometry || later.withGeometry,
    keepsPlace: earlier.keepsPlace && later.keepsPlace,
  };
}

interface WaitingChange {
  change: ObjectChange;
  /** A removal waits for this. */
  after: Promise<unknown>;
  /** The change is kept, or another has taken its place. */
  settle(): void;
}

/** Sends the changes of each object in their order; while one is being sent, later ones become one. */
export class ObjectChanges {
  readonly #host: ObjectChangesHost;
  readonly #waiting = new Map<string, WaitingChange>();
  readonly #running = new Map<string, Promise<void>>();
  /** Additions and updates on their way. */
  readonly #unkept = new Set<Promise<void>>();
  /** Shared by the removals that follow each other. */
  #allKept: Promise<unknown> | undefined;
  /** One step can change thousands of objects: they are stored in turns, so that its picture need not wait for them. */
  #lastTurn = Promise.resolve();

  constructor(host: ObjectChangesHost) {
    this.#host = host;
  }

  add(objectId: string, change: ObjectChange): void {
    const earlier = this.#waiting.get(objectId);
    const joined = join(earlier?.change, change);
    if (earlier && isRemoval(earlier.change) === isRemoval(joined)) {
      earlier.change = joined;
      return;
    }
    earlier?.settle();
    this.#waiting.set(objectId, this.#announce(joined));
    if (this.#running.has(objectId)) return;
    this.#running.set(objectId, this.#run(objectId));
  }

  /**
   * Objects that are made of others appear before those go: a kill in between leaves too many objects, never too few.
   */
  #announce(change: ObjectChange): WaitingChange {
    const release = this.#host.announce();
    if (isRemoval(change)) {
      this.#allKept ??= Promise.all(this.#unkept);
      return { change, after: this.#allKept, settle: release };
    }
    this.#allKept = undefined;
    let end = () => {};
    const kept = new Promise<void>((resolve) => {
      end = resolve;
    });
    this.#unkept.add(kept);
    const settle = () => {
      this.#unkept.delete(kept);
      end();
      release();
    };
    return { change, after: Promise.resolve(), settle };
  }

  /** Ends when everything changed so far is kept by this browser. */
  async settled(): Promise<void> {
    while (this.#running.size > 0) await Promise.all(this.#running.values());
  }

  #takeTurn(): Promise<void> {
    this.#lastTurn = this.#lastTurn.then(yieldWhenDue);
    return this.#lastTurn;
  }

  async #run(objectId: string): Promise<void> {
    for (let next = this.#waiting.get(objectId); next; next = this.#waiting.get(objectId)) {
      this.#waiting.delete(objectId);
      await this.#takeTurn();
      const start = performance.now();
      try {
        if (isRemoval(next.change)) await next.after;
        await this.#host.send(objectId, next.change);
      } catch (error) {
        globalThis.reportAppError(error);
      } finally {
        next.settle();
      }
      const elapsed = performance.now() - start;
      if (next.change.withGeometry && elapsed > SLOW && elapsed < SLOW_INTERVAL && this.#waiting.has(objectId)) {
        await delay(SLOW_INTERVAL - elapsed);
      }
    }
    // In the same turn as the last look for changes: one made from now on begins a run of its own.
    this.#running.delete(objectId);
  }
}
