import { MAP_KINDS } from '../../../kernel/materials/imageMaps';
import { MAPS_PER_SLOT } from '../../../kernel/materials/slotNumbers';
import type { ContentMetadata, MaterialSettings, ObjectRecord } from '../storedContent';

const catalogueOf = (place: string): keyof MaterialSettings =>
  MAP_KINDS[Number(place) % MAPS_PER_SLOT] === 'environment' ? 'customEnvironmentMaps' : 'customTextures';

/** Lists the user's pictures again that objects show; answers the objects whose pictures were missing. */
export function listShownPictures(metadata: ContentMetadata): ObjectRecord[] {
  const settings = { ...metadata.materialSettings };
  const isListed = ([place, id]: [string, string]) =>
    Object.hasOwn(metadata.materialSettings?.[catalogueOf(place)] ?? {}, id);
  const objects = Object.values(metadata.objects).filter(({ userMediaIds = {} }) => {
    const missing = Object.entries(userMediaIds).filter((entry) => !isListed(entry));
    for (const [place, id] of missing) {
      const catalogue = catalogueOf(place);
      const { [id]: known, ...others } = settings[catalogue] ?? {};
      // Behind all others: materials of old projects name pictures by their place.
      settings[catalogue] = { ...others, [id]: known ?? { id, customIndex: Object.keys(others).length } };
    }
    return missing.length > 0;
  });
  if (objects.length > 0) metadata.materialSettings = settings;
  return objects;
}
