import { findLiveWindows } from '../core/liveWindows';
import { Services } from '../core/services';
import { browserRecords } from './browserRecords';
import { statusOf } from './cloudStorageService';
import { ContentChangeTransaction, type PersistedTransaction, windowOfTransaction } from './contentChangeTransaction';
import type { EntryHost } from './contentStorageEntry';
import type { BufferedTransaction, BufferedTransactions, DefaultStorageService } from './defaultStorageService';
import { type ContentMetadata, DataItemToken, KnownStorageIdentifiers, type ProgressOperation } from './storedContent';
import { copyFiles, type WholeItemsHost } from './wholeItems';

type RecoveryOperations = Pick<
  DefaultStorageService,
  'checkForUnsavedTransactions' | 'uploadBufferedTransactions' | 'clearUnsavedTransactionsBuffer'
> & {
  /** Sends what an earlier run left of a project and the start could not send. */
  sendLeftovers(token: DataItemToken): Promise<void>;
};

const RECOVERED = 'RECOVERED-';

const recordOf = (entry: BufferedTransaction) => entry.transaction as PersistedTransaction;

const tokenOf = ({ storageId, securityScope, targetId }: PersistedTransaction) =>
  new DataItemToken(storageId, securityScope, targetId ?? '');

/** Work that can still be sent; what was only on its way to this browser is not, nor an item without all its files. */
const isSendable = ({ storageId, targetId, verb, state }: PersistedTransaction) =>
  !(verb === 'create' && state === 'New') &&
  storageId !== KnownStorageIdentifiers.LocalStorage &&
  storageId !== KnownStorageIdentifiers.UnsavedScene &&
  targetId !== KnownStorageIdentifiers.UnsavedScene;

/** The project's picture is taken when the user pauses, which may be after the last save. */
const holdsOnlyPictures = ({ verb, metadataChangesCount, preparedUploadsList }: PersistedTransaction) =>
  verb === 'update' &&
  metadataChangesCount === 0 &&
  preparedUploadsList.every(({ relationType }) => relationType === 'preview');

function describe(transaction: PersistedTransaction): BufferedTransaction {
  const { id, targetType, storageId, metadata, metadataChangesCount, preparedUploadsList } = transaction;
  return {
    transactionId: id,
    contentType: targetType,
    storageId,
    hasMetadata: metadata !== null,
    contentName: metadata?.name ?? '',
    metadataChangesCount,
    uploadsCount: preparedUploadsList.length,
    transaction,
  };
}

function rebuild(host: EntryHost, record: PersistedTransaction): ContentChangeTransaction {
  const { storageId, id, remoteId, verb, securityScope, targetType, targetId } = record;
  return new ContentChangeTransaction(
    host,
    storageId,
    id,
    remoteId,
    verb,
    securityScope,
    targetType,
    targetId,
  ).rebuildFromPersistedState(record);
}

class ChangedByOthers extends Error {}

export function createRecoveryOperations(host: EntryHost, items: WholeItemsHost): RecoveryOperations {
  /** Found at the start and neither stored nor given up yet. */
  let leftovers: BufferedTransaction[] = [];
  let hasTriedToSend = false;
  /** Each state that a committed transaction was built on, with the state that it left. */
  const ownSaves = new Map<string, string | undefined>();

  async function findRecords(): Promise<PersistedTransaction[]> {
    const live = await findLiveWindows();
    const records = await browserRecords.list('contentChangeTransactions');
    return records.map(({ data }) => data as PersistedTransaction).filter(({ windowId }) => !live.has(windowId));
  }

  /** False only when the storage says that the item is gone: when it cannot be asked, the work is kept. */
  async function isTargetStored(record: PersistedTransaction): Promise<boolean> {
    if (record.verb === 'create') return true;
    const { securityScope, targetType, targetId } = record;
    const { implementation } = items.entryOf(record.storageId);
    try {
      return Boolean(await implementation.loadContentById(securityScope, targetType, targetId ?? '', false));
    } catch (error) {
      return statusOf(error) !== 404;
    }
  }

  /** Somebody else saved the project meanwhile: the work becomes a project of its own. */
  async function saveAsOwnProject(transaction: ContentChangeTransaction, record: PersistedTransaction): Promise<void> {
    const { id, key, created, updated, ...content } = transaction.tryGetMetadata() ?? { name: '', objects: {} };
    const name = `${RECOVERED}${content['name']}`;
    const copy = await items
      .entryOf(record.storageId)
      .beginItemCreation(record.securityScope, record.targetType, { ...content, name } as ContentMetadata);
    const findNewer = async (relationType: string, objectId: string) => {
      const upload = transaction.preparedUploads.find(
        (other) => other.relationType === relationType && other.objectId === objectId,
      );
      return upload && transaction.resolveUploadContent(upload.id);
    };
    const preview = await findNewer('preview', 'LQ');
    if (preview) await copy.uploadContentPreview('LQ', preview);
    await copyFiles(items, tokenOf(record), content as ContentMetadata, copy, undefined, findNewer);
    await copy.commitContentChanges();
    await copy.discard().catch(() => {});
    const text = Services.localizationService.tryResolveTemplateString('messages/storage/recoveredAsOwnProject', {
      name: content['name'],
      copy: name,
    });
    Services.notificationsManager.warning(text, 15_000);
  }

  async function send(entry: BufferedTransaction, advance: (steps: number) => void): Promise<void> {
    const record = recordOf(entry);
    const transaction = rebuild(host, record);
    const target = tokenOf(record).toString();
    const metadata = transaction.tryGetMetadata();
    const basedOn = `${target} ${metadata?.updated}`;
    if (metadata && ownSaves.has(basedOn)) metadata.updated = ownSaves.get(basedOn);
    if (record.state === 'New' || record.state === 'Committing') {
      transaction.onConflict = async () => {
        throw new ChangedByOthers();
      };
      await transaction.dropLostUploads();
      try {
        await transaction.commitContentChanges(advance);
        ownSaves.set(basedOn, transaction.tryGetMetadata()?.updated);
      } catch (error) {
        if (!(error instanceof ChangedByOthers)) throw error;
        await saveAsOwnProject(transaction, record);
      }
    } else if (!['Committed', 'Canceled', 'Failed'].includes(record.state)) {
      throw new Error(`Not implemented: transaction buffered data processing for state ${record.state}`);
    }
    leftovers = leftovers.filter((other) => other !== entry);
    await transaction.discard().catch(() => {});
  }

  /** A kill between a file and the record that names it leaves the file behind. */
  async function dropUploadsWithoutTransaction(known: ReadonlySet<string>): Promise<void> {
    const live = await findLiveWindows();
    const uploads = await browserRecords.list('contentChangeReadyUploads');
    const lost = uploads.filter(
      ({ transactionId: id }) => typeof id === 'string' && !known.has(id) && !live.has(windowOfTransaction(id)),
    );
    await browserRecords.delete(
      'contentChangeReadyUploads',
      lost.map(({ id }) => id),
    );
  }

  async function sendQuietly(records: readonly PersistedTransaction[]): Promise<void> {
    for (const record of records) await send(describe(record), () => {}).catch(globalThis.reportAppWarning);
  }

  const dropRecords = (records: readonly PersistedTransaction[]) =>
    Promise.all(records.map((record) => rebuild(host, record).discard()));

  return {
    async checkForUnsavedTransactions() {
      const records = await findRecords();
      const kept: PersistedTransaction[] = [];
      const dropped: PersistedTransaction[] = [];
      for (const record of records) {
        const isWanted = isSendable(record) && (await isTargetStored(record));
        (isWanted ? kept : dropped).push(record);
      }
      await dropRecords(dropped);
      await dropUploadsWithoutTransaction(new Set(kept.map(({ id }) => id)));
      // Nobody needs to be asked about pictures. With work beside them they keep their place among it.
      const hasWork = !kept.every(holdsOnlyPictures);
      if (!hasWork) void sendQuietly(kept);
      leftovers = hasWork ? kept.map(describe) : [];
      hasTriedToSend = false;
      return {
        hasUnsavedTransactions: hasWork,
        unsavedTransactionsCount: leftovers.length,
        transactions: [...leftovers],
      };
    },

    async uploadBufferedTransactions(found: BufferedTransactions, progress: ProgressOperation) {
      hasTriedToSend = true;
      const startOf = (entry: BufferedTransaction) => recordOf(entry).whenStarted?.getTime() ?? 0;
      const entries = [...found.transactions].sort((one, other) => startOf(one) - startOf(other));
      for (const entry of entries) {
        const waiting = recordOf(entry).preparedUploadsList.filter(({ uploaded }) => !uploaded).length;
        entry.transactionProgressEffect = entry.metadataChangesCount + waiting;
      }
      const total = entries.reduce((sum, { transactionProgressEffect = 0 }) => sum + transactionProgressEffect, 0);
      progress.startFiniteOperation('Uploading cached changes', total, false);
      const failures: unknown[] = [];
      let done = 0;
      for (const entry of entries) {
        let sent = done;
        const advance = (steps: number) => {
          sent += steps;
          progress.updateFiniteProgress(sent);
        };
        await send(entry, advance).catch((error) => {
          globalThis.reportAppError(error);
          failures.push(error);
        });
        done += entry.transactionProgressEffect ?? 0;
        progress.updateFiniteProgress(done);
        await new Promise((resolve) => setTimeout(resolve, 0));
      }
      progress.updateInfiniteProgress('Starting up...');
      if (failures.length > 0) throw failures[0];
    },

    /** What was offered and not wanted goes; what could not be sent stays for the next start. */
    async clearUnsavedTransactionsBuffer() {
      if (hasTriedToSend) return;
      const unwanted = leftovers;
      leftovers = [];
      await dropRecords(unwanted.map(recordOf));
    },

    async sendLeftovers(token) {
      const ofProject = leftovers.filter((entry) => tokenOf(recordOf(entry)).equals(token));
      for (const entry of ofProject) await send(entry, () => {}).catch(globalThis.reportAppError);
    },
  };
}
