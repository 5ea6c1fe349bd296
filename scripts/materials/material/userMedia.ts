import type { Mesh } from '../../../kernel/geometry/contracts';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { ImageMaps, MAP_KINDS, type MapKind } from '../../../kernel/materials/imageMaps';
import { MAPS_PER_SLOT } from '../../../kernel/materials/slotNumbers';
import { Services } from '../../core/services';
import { text, warn } from '../../core/texts';
import { withStillView } from '../../edit/stillView';
import { ENVIRONMENT_MAP_SIDES, type EnvironmentMapImages } from '../../storage/storedContent';
import { longWork } from '../../tools/longWork';
import type { ToolBackup } from '../../tools/toolBackup';

const OWN_PICTURE_COLOR = 0xf2f2f2;
const QUIET_TIME = 300;

const listMeshes = (): Mesh[] => Services.threejsService.getAllRealObjects().filter(isMesh);
const projectToken = () => Services.sceneService.getCurrentSceneToken();

function storeCatalogues(): void {
  Services.defaultStorageService.updateSceneMaterialSettings(projectToken(), ImageMaps.getCustomData());
}

function tellUnreadable(name: string): false {
  Services.notificationsManager.error(text('material/unreadable', { name }), undefined, true);
  return false;
}

function isFull(kind: MapKind): boolean {
  if (!ImageMaps.hasRoomFor(kind)) warn('material/full');
  return !ImageMaps.hasRoomFor(kind);
}

/** Makes the picture part of the project; false after the user was told why not. */
export async function addUserImage(name: string, source: string): Promise<boolean> {
  if (name in ImageMaps.customTextures) {
    Services.notificationsManager.info(text('messages/imageLoaded'));
    return false;
  }
  if (isFull('texture')) return false;
  try {
    await ImageMaps.addCustomTexture(name, source, Object.keys(ImageMaps.customTextures).length, OWN_PICTURE_COLOR);
  } catch {
    ImageMaps.removeCustomTexture(name, listMeshes());
    return tellUnreadable(name);
  }
  storeCatalogues();
  Services.defaultStorageService.saveProjectTexture(projectToken(), name, name, {}, source);
  return true;
}

/** Answers its id; false after the user was told why not. */
export async function addUserEnvironment(images: EnvironmentMapImages<string>): Promise<string | false> {
  if (isFull('environment')) return false;
  let number = 0;
  while (`Environment_${number}` in ImageMaps.customEnvironmentMaps) number++;
  const id = `Environment_${number}`;
  const count = Object.keys(ImageMaps.customEnvironmentMaps).length;
  try {
    await ImageMaps.addCustomEnvironmentMap(id, count, ...ENVIRONMENT_MAP_SIDES.map((side) => images[side]));
  } catch {
    return tellUnreadable(id);
  }
  storeCatalogues();
  Services.defaultStorageService.saveProjectEnvMapImage(projectToken(), id, id, {}, images);
  return id;
}

export type UserMedium = 'image' | 'environment';

function isAmong(maps: Uint8Array | undefined, medium: UserMedium, id: string): boolean {
  const places = MAP_KINDS.map((kind) =>
    (kind === 'environment') === (medium === 'environment') ? ImageMaps[`${kind}Map`][id] : undefined,
  );
  return maps?.some((place, at) => place === places[at % MAPS_PER_SLOT]) ?? false;
}

export const isInUse = (medium: UserMedium, id: string): boolean =>
  listMeshes().some((mesh) => isAmong(mesh.getMaterialMaps(), medium, id));

/** Cancel would bring it back. */
export const wasInUse = (medium: UserMedium, id: string, { objects }: ToolBackup): boolean =>
  objects.some((one) => isAmong(one.readMapPlaces(), medium, id));

function dropFromProject(medium: UserMedium, id: string, meshes: readonly Mesh[]): void {
  const { defaultStorageService: storage } = Services;
  if (medium === 'image') {
    ImageMaps.removeCustomTexture(id, meshes);
    storage.deleteProjectTexture(projectToken(), id);
  } else {
    ImageMaps.removeCustomEnvironmentMap(id, meshes);
    storage.deleteProjectEnvMapImages(projectToken(), id);
  }
  storeCatalogues();
}

/**
 * The media behind it move up, so every object that names one is stored anew at once. The tool's own objects are stored
 * as they were when it opened: their edits may still be cancelled.
 */
export async function removeUserMedium(medium: UserMedium, id: string, backup: ToolBackup): Promise<void> {
  const meshes = listMeshes();
  const readPlaces = () =>
    meshes
      .map((mesh) => backup.objects.find(({ object }) => object === mesh)?.readMapPlaces() ?? mesh.getMaterialMaps())
      .map(String);
  const before = readPlaces();
  dropFromProject(medium, id, meshes);
  const after = readPlaces();
  const store = async () => {
    const comeBack = backup.objects.map((one) => one.showAsBefore());
    try {
      Services.sceneUpdatesQueue.storeAnew(meshes.filter((_, at) => before[at] !== after[at]));
      await Services.sceneUpdatesQueue.changesKept();
    } finally {
      for (const back of comeBack) back();
    }
  };
  await withStillView(() =>
    longWork({ text: 'material/removing', cancellable: false, quietTime: QUIET_TIME, run: store }),
  );
}
