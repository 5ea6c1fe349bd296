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
