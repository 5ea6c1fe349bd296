/** What has to be stored of an object. */
export interface ObjectChange {
  kind: 'add' | 'update' | 'remove';
  withGeometry: boolean;
}

export interface ObjectChangesHost {
  /** Stores the object as it is now; ends when this browser keeps it. */
  send(objectId: string, change: ObjectChange): Promise<void>;
  /** Counts a change as pending until the returned function is called. */
  announce(): () => void;
}

const SLOW = 100;
/** An object that takes long to pack is not packed again sooner. */
const SLOW_INTERVAL = 2000;

function join(earlier: ObjectChange | undefined, later: ObjectChange): ObjectChange {
  if (!earlier || later.kind !== 'update') return later;
  if (earlier.kind === 'remove') return later;
  return { kind: earlier.kind, withGeometry: earlier.withGeometry || later.withGeometry };
}

/** Sends the changes of each object in their order; while one is being sent, later ones become one. */
export class ObjectChanges {
  readonly #host: ObjectChangesHost;
  readonly #waiting = new Map<string, { change: ObjectChange; release: () => void }>();
  readonly #running = new Map<string, Promise<void>>();

  constructor(host: ObjectChangesHost) {
    this.#host = host;
  }

  add(objectId: string, change: ObjectChange): void {
    const earlier = this.#waiting.get(objectId);
    const release = earlier?.release ?? this.#host.announce();
    this.#waiting.set(objectId, { change: join(earlier?.change, change), release });
    if (this.#running.has(objectId)) return;
    this.#running.set(objectId, this.#run(objectId));
  }

  /** Ends when everything changed so far is kept by this browser. */
  async settled(): Promise<void> {
    while (this.#running.size > 0) await Promise.all(this.#running.values());
  }

  async #run(objectId: string): Promise<void> {
    for (let next = this.#waiting.get(objectId); next; next = this.#waiting.get(objectId)) {
      this.#waiting.delete(objectId);
      const start = performance.now();
      try {
        await this.#host.send(objectId, next.change);
      } catch (error) {
        globalThis.reportAppError(error);
      } finally {
        next.release();
      }
      const elapsed = performance.now() - start;
      if (next.change.withGeometry && elapsed > SLOW && elapsed < SLOW_INTERVAL && this.#waiting.has(objectId)) {
        await new Promise((resolve) => setTimeout(resolve, SLOW_INTERVAL - elapsed));
      }
    }
    // In the same turn as the last look for changes: one made from now on begins a run of its own.
    this.#running.delete(objectId);
  }
}
