import { Services } from '../core/services';

/** The pictures that the scene list shows of its objects. */
interface PendingSnapshotsCache {
  getCachedData(uuid: string): { image?: string } | undefined;
}

declare module '../core/services' {
  interface ServiceMap {
    objectSnapshotsCache: PendingSnapshotsCache;
  }
}

Services.addFactory('objectSnapshotsCache', () => ({ getCachedData: () => undefined }));
