import { statusOf } from '../cloud/cloudStorageService';
import type { ContentMetadata, DataItemToken } from '../storedContent';
import { type ContentChangeTransaction, followInTurn } from './contentChangeTransaction';
import type { MetadataChange } from './metadataChanges';
import type { ObjectCopies } from './objectCopies';
import { ShownProject } from './shownProject';

/**
 * The unsaved changes of one project. A transaction closes when its commit begins; what is edited
 * meanwhile goes to the next one, which is committed after it.
 */
export class ProjectEdits {
  readonly token: DataItemToken;
  /** The last save found the project deleted: no later one can store these changes. */
  isProjectGone = false;
  readonly #begin: (metadata: ContentMetadata | undefined, copies: ObjectCopies) => ContentChangeTransaction;
  #stored: ContentMetadata | undefined;
  #shown: ShownProject;
  #copies: ObjectCopies = {};
  #open: ContentChangeTransaction | undefined;
  #closed: ContentChangeTransaction[] = [];
  #committing: Promise<void> | undefined;

  constructor(
    token: DataItemToken,
    stored: ContentMetadata | undefined,
    opened: ContentMetadata | undefined,
    begin: (metadata: ContentMetadata | undefined, copies: ObjectCopies) => ContentChangeTransaction,
  ) {
    this.token = token;
    this.#stored = stored;
    this.#shown = new ShownProject(opened);
    this.#begin = begin;
  }

  get transactions(): ContentChangeTransaction[] {
    return this.#open ? [...this.#closed, this.#open] : [...this.#closed];
  }

  /** The project as it will be stored, as far as it is known. */
  get metadata(): ContentMetadata | undefined {
    return this.transactions.at(-1)?.tryGetMetadata() ?? this.#stored;
  }

  /** What the next save names the project, where that is not its stored name. */
  get newName(): string | undefined {
    const name = this.metadata?.name;
    return name === this.#stored?.name ? undefined : name;
  }

  /** The project was loaded, and maybe opened: what is edited from now on then changes this state. */
  metadataLoaded(metadata: ContentMetadata, isOpened: boolean): void {
    this.#stored = metadata;
    if (!isOpened) return;
    this.#shown = new ShownProject(metadata);
    this.#copies = {};
  }

  ensureOpenTransaction(): ContentChangeTransaction {
    this.#open ??= this.#begin(this.metadata, this.transactions.at(-1)?.getCopies() ?? this.#copies);
    return this.#open;
  }

  /** Adds to each change what this window showed before, so that it can be told from the changes of others. */
  describeChanges(changes: readonly MetadataChange[]): MetadataChange[] {
    return changes.map((change) => this.#shown.describe(change));
  }

  /** Stores all that was changed before this call. */
  async commit(): Promise<void> {
    if (this.#open) this.#closed.push(this.#open);
    this.#open = undefined;
    if (this.#closed.length === 0) return;
    this.#committing ??= this.#commitClosed();
    await this.#committing;
  }

  async #commitClosed(): Promise<void> {
    try {
      for (let transaction = this.#closed[0]; transaction; transaction = this.#closed[0]) {
        await transaction.commitContentChanges();
        this.#stored = transaction.tryGetMetadata() ?? this.#stored;
        this.#copies = transaction.getCopies();
        if (this.#stored) this.#shown.learn(transaction.getClashes(), this.#stored);
        this.#closed.shift();
        // Written down before the committed transaction goes: after a kill one of them tells what the next is based on.
        await followInTurn(transaction, this.transactions);
        await transaction.discard().catch(() => {});
      }
    } catch (error) {
      this.isProjectGone = statusOf(error) === 404;
      throw error;
    } finally {
      // In the same turn as the last look for work: what is closed from now on begins a commit of its own.
      this.#committing = undefined;
    }
  }

  async discard(): Promise<void> {
    const dropped = this.transactions;
    this.#open = undefined;
    this.#closed = [];
    await Promise.all(dropped.map((transaction) => transaction.discard()));
  }
}
