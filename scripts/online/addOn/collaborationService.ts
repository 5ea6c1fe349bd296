import { isRecord } from '../../../kernel/base/isRecord';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { Services } from '../../core/services';
import { THUMBNAIL } from '../../ui/dialogs/objectPictures';
import type { SharedMeshPackage } from './objectSharingService';

/** Connects the editor to an add-on for working together, if the page has one. */
interface CollaborationService {
  initialize(): void;
}

declare module '../../core/services' {
  interface ServiceMap {
    collaborationService: CollaborationService;
  }
}

/** What the add-on offers the page. */
interface AddOn {
  api(name: string, operations: object): void;
  broadcast(event: string, values: readonly unknown[]): void;
}

const SUBSCRIBER = 'services/collaborationService';
const findAddOn = () => Reflect.get(globalThis, 'Corvane_API') as AddOn | undefined;

function sendSelectedObjects(): null {
  const ids = Services.threejsService.getSelectedObjectUUIDs().toReversed();
  findAddOn()?.broadcast('share.selectedObjectsLengthChanged', [ids]);
  return null;
}

const operations = {
  createDnDImage: (callback: (id: string) => void) => Services.dndImageService.create(callback),
  destroyDnDImage: (id: string) => Services.dndImageService.destroy(id),
  updateDnDImageScope: (id: string, values: object) => Services.dndImageService.update(id, values),
  serializeObject(uuid: string, callback: (shared: SharedMeshPackage | null) => void): void {
    const object = Services.threejsService.getObjectByUUID(uuid);
    callback(object && isMesh(object) ? Services.objectSharingService.serialize(object) : null);
  },
  takeObjectSnapshot(uuid: string, callback: (picture: string | null) => void): void {
    const object = Services.threejsService.getObjectByUUID(uuid);
    if (object) Services.objectSnapshotService.takeSnapShot(object, THUMBNAIL, callback);
    else callback(null);
  },
  /** Gives the canvas after each frame; the answer ends that. */
  subscribeToCanvasFrames: (callback: (canvas: HTMLCanvasElement) => void) =>
    Services.viewportService.subscribeToFrames(callback),
  sendSelectedObjects,
};

function register(addOn: AddOn): void {
  addOn.api('share', operations);
  Services.eventManagerService.Central.SelectedObjectsLengthChanged.subscribe(SUBSCRIBER, sendSelectedObjects);
}

Services.addFactory(
  'collaborationService',
  (): CollaborationService => ({
    initialize() {
      const present = findAddOn();
      if (present) {
        register(present);
        return;
      }
      const listening = new AbortController();
      const listen = ({ data }: MessageEvent<unknown>) => {
        const addOn = isRecord(data) && data.CorvaneRtcLoaded === true && findAddOn();
        if (!addOn) return;
        listening.abort();
        register(addOn);
      };
      addEventListener('message', listen, { signal: listening.signal });
    },
  }),
);
