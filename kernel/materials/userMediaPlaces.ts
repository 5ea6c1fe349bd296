import { fingerprintOf } from '../base/fingerprint';
import { ImageMaps, MAP_KINDS } from './imageMaps';
import { MAPS_PER_SLOT } from './slotNumbers';

/** The ids of the user's media by where they stand in a mesh's maps. Their places move when one of them is removed. */
export type UserMediaIds = Record<number, string>;

export function readUserMediaIds(maps: Uint8Array): UserMediaIds {
  const ids: UserMediaIds = {};
  for (const [at, place] of maps.entries()) {
    const kind = MAP_KINDS[at % MAPS_PER_SLOT];
    const entry = ImageMaps[`${kind}Data`][place];
    if (entry?.categoryId === ImageMaps[`${kind}Categories`].length - 1) ids[at] = entry.id;
  }
  return ids;
}

/** A copy of maps that were kept for a while, with the places of today; a medium that is gone means none. */
export function placeUserMedia(maps: ArrayLike<number>, ids: UserMediaIds = {}): Uint8Array {
  return Uint8Array.from(maps, (place, at) => {
    if (ids[at] === undefined) return place;
    return ImageMaps[`${MAP_KINDS[at % MAPS_PER_SLOT]}Map`][ids[at]] ?? 0;
  });
}

/** The fingerprint of a medium's pictures, less how their addresses begin: that changes when they are stored. */
function fingerprintMedium(at: number, id: string): string | undefined {
  const kind = MAP_KINDS[at % MAPS_PER_SLOT];
  const entry = ImageMaps[`${kind}Data`][ImageMaps[`${kind}Map`][id]];
  if (!entry) return undefined;
  const { url, top, bottom, front, back, left, right } = entry;
  const pictures = [url, top, bottom, front, back, left, right].map((address) => address?.slice(address.indexOf(',')));
  return fingerprintOf(new TextEncoder().encode(pictures.join()));
}

/** Fingerprints tell the user's media from those that another project has under the same names. */
export function fingerprintUserMedia(ids: UserMediaIds): UserMediaIds {
  return Object.fromEntries(Object.entries(ids).map(([at, id]) => [at, fingerprintMedium(Number(at), id) ?? '']));
}

/** The names under which this project has another one's media, without those that it lacks. */
export function findUserMedia(ids: UserMediaIds, fingerprints: UserMediaIds): UserMediaIds {
  const own = [...Object.keys(ImageMaps.customTextures), ...Object.keys(ImageMaps.customEnvironmentMaps)];
  const found = Object.entries(ids).map(([place, id]) => {
    const at = Number(place);
    const isSame = (candidate: string) => fingerprintMedium(at, candidate) === fingerprints[at];
    return [at, fingerprints[at] === undefined ? id : ([id, ...own].find(isSame) ?? '')];
  });
  return Object.fromEntries(found);
}
