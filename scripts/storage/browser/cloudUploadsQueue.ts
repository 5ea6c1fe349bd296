/*
 * Sends content to given addresses and keeps a copy of each upload in the browser database while
 * it is on its way. prepareBinaryUpload writes the record, sends the content and removes the
 * record after success; metadata takes the same path as a JSON blob. While the network is down, or
 * the server answers 502, an upload waits and tries again without limit, so its promise may stay
 * open for long.
 */
import { delay } from '../../core/delay';
import { Services } from '../../core/services';
import { browserRecords } from './browserRecords';

/** Uploads to given addresses, noted in the browser database before they start. */
interface CloudUploadsQueue {
  prepareBinaryUpload(containerId: string, itemId: string, url: string, content: Blob): Promise<unknown>;
  prepareMetadataUpload(containerId: string, itemId: string, url: string, record: object): Promise<unknown>;
  /**
   * Counts the uploads of this window's queue, not the records in the database.
   */
  activeUploadsCount(): number;
  loadJSONWithRetry(url: string): void;
}

declare module '../../core/services' {
  interface ServiceMap {
    cloudUploadsQueue: CloudUploadsQueue;
  }
}

const STORE = 'contentChangeReadyUploads';
const PAUSE = 1000;

/**
 * What callers get when the server refuses: the HTTP status and address are added to the error as
 * plain fields.
 */
interface UploadFailure extends Error {
  status: number;
  errorStatus: string;
  failure: string;
  uploadUrl: string;
}

/** Ids sort in the order of preparation, also within a millisecond. */
function createIdMaker(): () => string {
  let lastTime = Date.now();
  let counter = 0;
  return () => {
    const now = Date.now();
    // The counter fills two base 36 digits, so up to 1296 ids of one millisecond keep their order:
    // the suffixes run 00, 01, up to zz.
    counter = now === lastTime ? counter + 1 : 0;
    lastTime = now;
    return now.toString(36) + counter.toString(36).padStart(2, '0');
  };
}

Services.addFactory('cloudUploadsQueue', [
  'authClient',
  'networkMonitor',
  (auth, network) => {
    const makeId = createIdMaker();
    const active = new Set<string>();

    async function send(uploadId: string, url: string, content: Blob): Promise<unknown> {
      for (;;) {
        if (network.isOffline()) {
          await delay(PAUSE);
          continue;
        }
        // Built again for each attempt, so a retry after a long wait carries the access token of
        // that moment. The request id stays the same throughout.
        const headers = {
          'X-App-Request-Id': uploadId,
          Authorization: `Bearer ${auth.tryGetAccessToken()}`,
          'Content-Type': content.type || 'application/octet-stream',
        };
        // A request that fails without any answer becomes undefined and is retried below like a
        // 502.
        const response = await fetch(url, { method: 'POST', headers, body: content }).catch(() => undefined);
        if (response?.ok) return response.json();
        if (!response || response.status === 502) {
          await delay(PAUSE);
          continue;
        }
        // Any other status ends the upload, since sending the same content again is not expected
        // to help.
        throw Object.assign(new Error(`Fatal error for upload ${uploadId}`), {
          status: response.status,
          errorStatus: 'error',
          failure: response.statusText,
          uploadUrl: url,
        }) satisfies UploadFailure;
      }
    }

    const queue: CloudUploadsQueue = {
      async prepareBinaryUpload(containerId, itemId, url, content) {
        const uploadId = makeId();
        // Awaited before sending, so that an upload which cannot be noted down is not started
        // either.
        await browserRecords.putWithReference({
          type: STORE,
          id: uploadId,
          data: { url, uploadContent: content },
          refName: 'containerReference',
          refId: `${containerId}/${itemId}`,
          refName2: 'actionMoment',
          refId2: new Date(),
        });
        active.add(uploadId);
        const answer = await send(uploadId, url, content);
        active.delete(uploadId);
        // Reached only after success, so an upload refused by the server keeps its record.
        await browserRecords.delete(STORE, [uploadId]);
        return answer;
      },
      // The blob's type becomes the Content-Type header in send.
      prepareMetadataUpload: (containerId, itemId, url, record) =>
        queue.prepareBinaryUpload(
          containerId,
          itemId,
          url,
          new Blob([JSON.stringify(record)], { type: 'application/json' }),
        ),
      activeUploadsCount: () => active.size,
      loadJSONWithRetry: () => {},
    };
    return queue;
  },
]);
