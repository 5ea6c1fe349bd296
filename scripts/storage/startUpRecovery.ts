import { findLiveWindows } from '../core/browser/liveWindows';
import { delay } from '../core/delay';
import { Services } from '../core/services';
import { copyDrawings } from '../scene/objects/storedDrawings';
import { browserRecords } from './browser/browserRecords';
import {
  ContentChangeTransaction,
  followInTurn,
  type PersistedTransaction,
  startOf,
  windowOfTransaction,
} from './changes/contentChangeTransaction';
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

const KNOWN_STATES = ['New', 'Committing', 'Committed', 'Canceled', 'Failed'];

type Advance = (steps: number) => void;

const tokenOf = ({ storageId, securityScope, targetId }: ContentChangeTransaction) =>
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
  /** Found at the start and neither stored nor given up yet, the oldest first. */
  let leftovers: ContentChangeTransaction[] = [];
  let hasTriedToSend = false;

  async function findRecords(): Promise<PersistedTransaction[]> {
    const live = await findLiveWindows();
    const records = await browserRecords.list('contentChangeTransactions');
    return records
      .map(({ data }) => data as PersistedTransaction)
      .filter(({ windowId }) => !live.has(windowId))
      .sort((one, other) => startOf(one) - startOf(other));
  }

  const isTargetStored = async ({ verb, storageId, securityScope, targetType, targetId }: PersistedTransaction) =>
    verb === 'create' || items.entryOf(storageId).isItemStored(securityScope, targetType, targetId ?? '');

  /** Somebody else saved the project meanwhile: the work becomes a project of its own. */
  async function saveAsOwnProject(transaction: ContentChangeTransaction): Promise<ContentChangeTransaction> {
    const { id, key, created, updated, ...content } = transaction.tryGetMetadata() ?? { name: '', objects: {} };
    const name = `${RECOVERED}${content['name']}`;
    const copy = await items
      .entryOf(transaction.storageId)
      .beginItemCreation(transaction.securityScope, transaction.targetType, { ...content, name } as ContentMetadata);
    const findNewer = async (relationType: string, objectId: string) => {
      const upload = transaction.preparedUploads.find(
        (other) => other.relationType === relationType && other.objectId === objectId,
      );
      return upload && transaction.resolveUploadContent(upload.id);
    };
    const preview = await findNewer('preview', 'LQ');
    if (preview) await copy.uploadContentPreview('LQ', preview);
    await copyFiles(items, tokenOf(transaction), content as ContentMetadata, copy, undefined, findNewer);
    await copy.commitContentChanges();
    copyDrawings(tokenOf(transaction), tokenOf(copy));
    await copy.discard().catch(() => {});
    const text = Services.localizationService.tryResolveTemplateString('messages/storage/recoveredAsOwnProject', {
      name: content['name'],
      copy: name,
    });
    Services.notificationsManager.warning(text, 15_000);
    return copy;
  }

  /** Answers the transaction that has stored the work: this one, or that of the project made of it. */
  async function store(transaction: ContentChangeTransaction, advance?: Advance): Promise<ContentChangeTransaction> {
    transaction.onConflict = async () => {
      throw new ChangedByOthers();
    };
    await transaction.dropLostUploads();
    try {
      return await transaction.commitContentChanges(advance);
    } catch (error) {
      if (!(error instanceof ChangedByOthers)) throw error;
      return saveAsOwnProject(transaction);
    }
  }

  async function send(transaction: ContentChangeTransaction, advance?: Advance): Promise<void> {
    const { state } = transaction;
    if (!KNOWN_STATES.includes(state)) {
      throw new Error(`Not implemented: transaction buffered data processing for state ${state}`);
    }
    const ofItem = leftovers.filter((other) => tokenOf(other).equals(tokenOf(transaction)));
    // Its metadata holds the earlier changes too, without their files.
    if (ofItem.indexOf(transaction) > 0)
      throw new Error(`Earlier changes of ${tokenOf(transaction)} are not stored yet.`);
    const basedOn = transaction.tryGetMetadata()?.updated;
    const stored = state === 'New' || state === 'Committing' ? await store(transaction, advance) : transaction;
    // Another window's work on the same state is merged; into a project of its own only the same window's work follows.
    const isFollower = (other: ContentChangeTransaction) =>
      windowOfTransaction(other.id) === windowOfTransaction(transaction.id) ||
      (stored === transaction && other.tryGetMetadata()?.updated === basedOn);
    if (stored.state === 'Committed') {
      const followers = ofItem.filter((other) => other !== transaction && isFollower(other));
      await followInTurn(stored, followers);
    }
    leftovers = leftovers.filter((other) => other !== transaction);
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
    for (const record of records) await send(rebuild(host, record)).catch(globalThis.reportAppWarning);
  }

  return {
    async checkForUnsavedTransactions() {
      const records = await findRecords();
      const kept: PersistedTransaction[] = [];
      const dropped: PersistedTransaction[] = [];
      for (const record of records) {
        const isWanted = isSendable(record) && (await isTargetStored(record));
        (isWanted ? kept : dropped).push(record);
      }
      await Promise.all(dropped.map((record) => rebuild(host, record).discard()));
      await dropUploadsWithoutTransaction(new Set(kept.map(({ id }) => id)));
      // Nobody needs to be asked about pictures. With work beside them they keep their place among it.
      const hasWork = !kept.every(holdsOnlyPictures);
      if (!hasWork) void sendQuietly(kept);
      const offered = hasWork ? kept : [];
      leftovers = offered.map((record) => rebuild(host, record));
      hasTriedToSend = false;
      return {
        hasUnsavedTransactions: hasWork,
        unsavedTransactionsCount: offered.length,
        transactions: offered.map(describe),
      };
    },

    async uploadBufferedTransactions(found: BufferedTransactions, progress: ProgressOperation) {
      hasTriedToSend = true;
      const entries = leftovers.flatMap((transaction) => {
        const entry = found.transactions.find(({ transactionId }) => transactionId === transaction.id);
        if (!entry) return [];
        const waiting = transaction.preparedUploads.filter(({ uploaded }) => !uploaded).length;
        entry.transactionProgressEffect = entry.metadataChangesCount + waiting;
        return { transaction, effect: entry.transactionProgressEffect };
      });
      const total = entries.reduce((sum, { effect }) => sum + effect, 0);
      progress.startFiniteOperation('Uploading cached changes', total, false);
      const failures: unknown[] = [];
      let done = 0;
      for (const { transaction, effect } of entries) {
        let sent = done;
        const advance = (steps: number) => {
          sent += steps;
          progress.updateFiniteProgress(sent);
        };
        await send(transaction, advance).catch((error) => {
          globalThis.reportAppError(error);
          failures.push(error);
        });
        done += effect;
        progress.updateFiniteProgress(done);
        await delay(0);
      }
      progress.updateInfiniteProgress('Starting up...');
      if (failures.length > 0) throw failures[0];
    },

    /** What was offered and not wanted goes; what could not be sent stays for the next start. */
    async clearUnsavedTransactionsBuffer() {
      if (hasTriedToSend) return;
      const unwanted = leftovers;
      leftovers = [];
      await Promise.all(unwanted.map((transaction) => transaction.discard()));
    },

    async sendLeftovers(token) {
      const ofProject = leftovers.filter((transaction) => tokenOf(transaction).equals(token));
      for (const transaction of ofProject) await send(transaction).catch(globalThis.reportAppError);
    },
  };
}
