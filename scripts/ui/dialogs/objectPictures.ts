import { Services } from '../../core/services';
import type { ListedObject } from './dialogsHelper';

type SnapshotKind = Parameters<typeof Services.objectSnapshotService.takeSnapShot>[1];

export const THUMBNAIL = {
  thumbnail: true,
  transparent: true,
  cameraReposition: true,
  async: true,
  keepWireframe: false,
} as const satisfies SnapshotKind;

export const FULL_PICTURE = { ...THUMBNAIL, thumbnail: false } as const satisfies SnapshotKind;

export const WIREFRAME_THUMBNAIL = { ...THUMBNAIL, keepWireframe: true } as const satisfies SnapshotKind;

/** Pictures of one open dialog: each object is taken once, however often its page is shown. */
export class ObjectPictures {
  readonly #taken = new Map<string, Promise<string>>();

  take({ uuid }: ListedObject, kind: SnapshotKind): Promise<string> {
    let picture = this.#taken.get(uuid);
    if (!picture) {
      picture = new Promise((resolve) =>
        Services.objectSnapshotService.takeSnapShot(uuid, { ...Object(kind) }, resolve),
      );
      this.#taken.set(uuid, picture);
    }
    return picture;
  }
}
