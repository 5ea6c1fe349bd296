/** Something on the screen that follows a model. */
export interface Part {
  /** Shows the present value; `written` says that the model told of a change. */
  sync(written: boolean): void;
  unbind(): void;
}

const MOST_ROUNDS = 100;
let waiting = new Set<Part>();
/** The round under way; a condition in it may unbind parts that come later. */
let syncing = new Set<Part>();

/** The part follows before the next frame, however often its value changes until then. */
export function scheduleSync(part: Part): void {
  if (waiting.size === 0) queueMicrotask(syncWaiting);
  waiting.add(part);
}

export function forgetSync(part: Part): void {
  waiting.delete(part);
  syncing.delete(part);
}

function syncWaiting(): void {
  for (let round = 0; waiting.size > 0; round++) {
    if (round === MOST_ROUNDS) {
      waiting.clear();
      globalThis.reportAppError('Bound values change each other without end.');
      return;
    }
    syncing = waiting;
    waiting = new Set();
    for (const part of syncing) part.sync(true);
    syncing.clear();
  }
}
