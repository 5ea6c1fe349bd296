import type { Mesh, SceneObject } from '../../kernel/geometry/contracts';
import { isMesh } from '../../kernel/geometry/isMesh';
import { ImageMaps, MAP_KINDS } from '../../kernel/materials/imageMaps';
import { MAPS_PER_SLOT } from '../../kernel/materials/slotNumbers';
import { readUserMediaIds, type UserMediaIds } from '../../kernel/materials/userMediaPlaces';
import { findFreeName } from '../core/freeName';
import { warn } from '../core/texts';
import { addProjectPicture } from '../projects/materialImport';

/** The user's own pictures by their ids, as data addresses. */
export type FilePictures = Record<string, string>;

const findPicture = (id: string) => ImageMaps.textureData[ImageMaps.textureMap[id]]?.url;
const bytesOf = (address: string) => address.slice(address.indexOf(','));

/** Which pictures stand where in the object's maps, and those pictures; surroundings stay with their project. */
export function describePictures(object: SceneObject): { ids: UserMediaIds; pictures: FilePictures } {
  const ids: UserMediaIds = {};
  const pictures: FilePictures = {};
  if (!isMesh(object)) return { ids, pictures };
  for (const [at, id] of Object.entries(readUserMediaIds(object.getMaterialMaps()))) {
    const picture = findPicture(id);
    if (!picture?.startsWith('data:')) continue;
    ids[Number(at)] = id;
    pictures[id] = picture;
  }
  return { ids, pictures };
}

/** Answers under which id the project has the picture from now on; nothing when it has no room. */
async function bringPicture(id: string, picture: string): Promise<string | undefined> {
  const known = Object.keys(ImageMaps.customTextures).find(
    (own) => bytesOf(findPicture(own) ?? '') === bytesOf(picture),
  );
  if (known !== undefined) return known;
  if (!ImageMaps.hasRoomFor('texture')) {
    warn('material/full');
    return undefined;
  }
  const name = findFreeName(id.replace(/[/\\]/g, '_'), (candidate) => candidate in ImageMaps.textureMap);
  try {
    await addProjectPicture(name, picture);
  } catch (error) {
    // The object itself is whole.
    globalThis.reportAppWarning(`The picture "${id}" of a project file can't be read`, error);
    ImageMaps.removeCustomTexture(name, []);
    return undefined;
  }
  return name;
}

/** Other projects have other pictures at the places that the object's maps name. */
export async function placePictures(mesh: Mesh, ids: UserMediaIds, pictures: FilePictures): Promise<void> {
  const maps = mesh.getMaterialMaps();
  for (const [place, id] of Object.entries(ids)) {
    const at = Number(place);
    if (!(at < maps.length)) continue;
    const picture = pictures[id];
    const own = picture === undefined ? undefined : await bringPicture(id, picture);
    maps[at] = own === undefined ? 0 : (ImageMaps[`${MAP_KINDS[at % MAPS_PER_SLOT]}Map`][own] ?? 0);
  }
}
