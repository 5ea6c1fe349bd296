import type { Mesh, SceneObject } from '../../kernel/geometry/contracts';
import { isMesh } from '../../kernel/geometry/isMesh';
import { ImageMaps, MAP_KINDS } from '../../kernel/materials/imageMaps';
import { MAPS_PER_SLOT } from '../../kernel/materials/slotNumbers';
import { readUserMediaIds, type UserMediaIds } from '../../kernel/materials/userMediaPlaces';
import { findFreeName } from '../core/freeName';
import { warn } from '../core/texts';
import { addUserEnvironment } from '../materials/material/userMedia';
import { addProjectPicture } from '../projects/materialImport';
import { ENVIRONMENT_MAP_SIDES, type EnvironmentMapImages } from '../storage/storedContent';

/** The user's own pictures by their ids, as data addresses. */
export type FilePictures = Record<string, string>;

const isSurroundings = (at: number) => MAP_KINDS[at % MAPS_PER_SLOT] === 'environment';
const findPicture = (id: string) => ImageMaps.textureData[ImageMaps.textureMap[id]]?.url;
const bytesOf = (address: string) => address.slice(address.indexOf(','));

const keyOfSide = (id: string, side: string) => `${id}/${side}`;

/** A picture is one file, surroundings are six. */
function listFiles(at: number, id: string): [key: string, address?: string | null][] {
  if (!isSurroundings(at)) return [[id, findPicture(id)]];
  const sides = ImageMaps.environmentData[ImageMaps.environmentMap[id]];
  return ENVIRONMENT_MAP_SIDES.map((side) => [keyOfSide(id, side), sides[side]]);
}

/** Which pictures stand where in the object's maps, and those pictures. */
export function describePictures(object: SceneObject): { ids: UserMediaIds; pictures: FilePictures } {
  const ids: UserMediaIds = {};
  const pictures: FilePictures = {};
  if (!isMesh(object)) return { ids, pictures };
  for (const [at, id] of Object.entries(readUserMediaIds(object.getMaterialMaps()))) {
    const files = listFiles(Number(at), id).flatMap(([key, file]) => (file?.startsWith('data:') ? [[key, file]] : []));
    if (files.length === 0) continue;
    ids[Number(at)] = id;
    Object.assign(pictures, Object.fromEntries(files));
  }
  return { ids, pictures };
}

/** Answers under which id the project has the picture from now on; nothing when it has no room. */
async function bringPicture(id: string, picture: string | undefined): Promise<string | undefined> {
  if (picture === undefined) return undefined;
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

/** Answers under which id the project has the surroundings from now on; nothing when it can't take them. */
async function bringSurroundings(id: string, pictures: FilePictures): Promise<string | undefined> {
  const sides = ENVIRONMENT_MAP_SIDES.map((side) => [side, pictures[keyOfSide(id, side)]] as const);
  if (sides.some(([, picture]) => picture === undefined)) return undefined;
  const known = Object.keys(ImageMaps.customEnvironmentMaps).find((own) => {
    const entry = ImageMaps.environmentData[ImageMaps.environmentMap[own]];
    return sides.every(([side, picture]) => bytesOf(entry[side] ?? '') === bytesOf(picture));
  });
  return known ?? ((await addUserEnvironment(Object.fromEntries(sides) as EnvironmentMapImages<string>)) || undefined);
}

/** Other projects have other pictures at the places that the object's maps name. */
export async function placePictures(mesh: Mesh, ids: UserMediaIds, pictures: FilePictures): Promise<void> {
  const maps = mesh.getMaterialMaps();
  for (const [place, id] of Object.entries(ids)) {
    const at = Number(place);
    if (!(at < maps.length)) continue;
    const own = await (isSurroundings(at) ? bringSurroundings(id, pictures) : bringPicture(id, pictures[id]));
    maps[at] = own === undefined ? 0 : (ImageMaps[`${MAP_KINDS[at % MAPS_PER_SLOT]}Map`][own] ?? 0);
  }
}
