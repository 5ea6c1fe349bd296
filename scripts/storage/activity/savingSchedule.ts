/*
 * Keeps track of running storage operations and sets the timer for the next auto-save. Changes,
 * saves and failures are reported to it by its owner; from them it derives one due time, on which
 * both the timer and the level given to monitors rest. The host does the saving and counts the
 * changes. The owner has to call saveBegan when a save starts, since the timer firing does not by
 * itself mark the changes as taken.
 */
import type { StorageActivity } from '../contentStorage';
import type { StorageActivityLevel } from '../defaultStorageService';

const MINUTE = 60_000;

interface SavingScheduleHost {
  countChanges(): Pick<StorageActivityLevel, 'pendingChangesCount' | 'unsavedChangesCount'>;
  save(): Promise<unknown>;
}

type Monitor = (level: StorageActivityLevel) => void;

/** Which storage operations run, and when the next auto-save is due. */
export class SavingSchedule {
  readonly #host: SavingScheduleHost;
  readonly #running = new Set<StorageActivity>();
  readonly #monitors = new Set<Monitor>();
  #autoSaveEnabled = true;
  /**
   * Held in milliseconds, while configure takes minutes.
   */
  #interval = 5 * MINUTE;
  /** When the oldest change was made that no save has been tried for. */
  #firstChange: number | undefined;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #announcing = false;

  constructor(host: SavingScheduleHost) {
    this.#host = host;
  }

  openActivity(isLongTerm = false): StorageActivity {
    // Success and failure end an activity alike, and a second call finds nothing left to remove.
    // The activity stays in the count until one of the two is called.
    const end = () => {
      this.#running.delete(activity);
      this.announce();
    };
    const activity: StorageActivity = { isLongTerm, complete: end, registerFailure: end };
    this.#running.add(activity);
    this.announce();
    return activity;
  }

  getLevel(): StorageActivityLevel {
    const dueAt = this.#dueAt();
    return {
      activityLevel: this.#running.size,
      ...this.#host.countChanges(),
      nextAutoSaveTime: dueAt === undefined ? null : new Date(dueAt),
      autoSaveEnabled: this.#autoSaveEnabled,
    };
  }

  monitor(callback: Monitor): void {
    this.#monitors.add(callback);
  }

  stopMonitoring(callback: Monitor): void {
    this.#monitors.delete(callback);
  }

  /** Tells the monitors once about all that changed in this turn. */
  announce(): void {
    if (this.#announcing) return;
    this.#announcing = true;
    queueMicrotask(() => {
      this.#announcing = false;
      // The level is read here and not when announce was called, so it includes whatever changed
      // later in the same turn.
      const level = this.getLevel();
      // Goes through a copy, so a monitor may add or remove monitors while it is being called.
      for (const monitor of [...this.#monitors]) monitor(level);
    });
  }

  configure({ enabled = this.#autoSaveEnabled, minutes }: { enabled?: boolean; minutes?: number }): void {
    this.#autoSaveEnabled = enabled;
    // A missing, zero or negative number leaves the interval as it is.
    if (minutes && minutes > 0) this.#interval = minutes * MINUTE;
    this.#restartTimer();
  }

  changeMade(): void {
    // Later changes do not push the save back. With 5 minutes, a change at minute 0 and another at
    // minute 3 are both due at minute 5.
    if (this.#firstChange === undefined) {
      this.#firstChange = Date.now();
      this.#restartTimer();
    }
    this.announce();
  }

  /** A save takes everything made so far; what is made meanwhile counts anew. */
  saveBegan(): void {
    this.#firstChange = undefined;
    this.#restartTimer();
  }

  saveFailed(): void {
    // The changes are still unsaved, so they wait one full interval from now instead of being
    // tried again at once.
    this.#firstChange = Date.now();
    this.#restartTimer();
  }

  #dueAt(): number | undefined {
    if (!this.#autoSaveEnabled || this.#firstChange === undefined) return undefined;
    return this.#firstChange + this.#interval;
  }

  #restartTimer(): void {
    clearTimeout(this.#timer);
    const dueAt = this.#dueAt();
    // A shorter interval can put the due time in the past: a change 8 minutes old with a new
    // interval of 5 gives minus 3, which becomes 0 and saves right away.
    if (dueAt !== undefined) this.#timer = setTimeout(() => void this.#host.save(), Math.max(0, dueAt - Date.now()));
    this.announce();
  }
}
