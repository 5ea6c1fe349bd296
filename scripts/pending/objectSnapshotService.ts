/*
 * Registers a snapshot service that reports through a callback instead of a return value, ignoring
 * both the uuid and the options.
 */
import { Services } from '../core/services';

export interface SnapshotOptions {
  thumbnail?: boolean;
  transparent?: boolean;
  cameraReposition?: boolean;
  async?: boolean;
  keepWireframe?: boolean;
}

/** Takes pictures of single objects. */
interface PendingSnapshots {
  takeSnapShot(uuid: string, options: SnapshotOptions | boolean, callback: (picture: string) => void): void;
}

declare module '../core/services' {
  interface ServiceMap {
    objectSnapshotService: PendingSnapshots;
  }
}

Services.addFactory('objectSnapshotService', () => ({
  // The callback runs before `takeSnapShot` returns, even with `async: true`, so whatever it uses
  // must be set up before the call.
  takeSnapShot: (_uuid, _options, callback) => callback(''),
}));
