import { ImageMaps } from '../../kernel/materials/imageMaps';
import { Services } from '../core/services';
import { warn } from '../core/texts';
import { encodeDataUrl } from '../storage/fileContent';
import {
  type ContentMetadata,
  type CustomMapRecord,
  type DataItemToken,
  ENVIRONMENT_MAP_SIDES,
  type GridSettings,
  type ProgressOperation,
} from '../storage/storedContent';

const SWATCH = 0xf2f2f2;

/** In the order in which the catalogue numbered them. */
function sortByIndex(maps: Record<string, CustomMapRecord> | undefined): CustomMapRecord[] {
  return Object.values(maps ?? {}).sort((one, other) => {
    if (one.customIndex !== undefined && one.customIndex !== null) return one.customIndex - (other.customIndex ?? 0);
    if (one.index !== undefined) return one.index - (other.index ?? 0);
    return -1;
  });
}

/** One after the other; what fails is reported and the next one follows. */
async function loadEach<Item>(
  items: readonly Item[],
  text: string,
  progress: ProgressOperation | undefined,
  load: (item: Item, index: number) => Promise<void>,
): Promise<void> {
  if (items.length === 0) return;
  progress?.startFiniteOperation(text, items.length);
  for (const [index, item] of items.entries()) {
    await load(item, index).catch(globalThis.reportAppError);
    progress?.updateFiniteProgress(index + 1);
  }
}

async function asDataUrl(file: Blob | null, description: string): Promise<string> {
  if (!file) throw new Error(`The ${description} is missing.`);
  return encodeDataUrl(file);
}

export async function loadCustomTextures(
  token: DataItemToken,
  metadata: ContentMetadata,
  progress?: ProgressOperation,
): Promise<void> {
  const { codeService, defaultStorageService } = Services;
  const textures = sortByIndex(metadata.materialSettings?.customTextures);
  const loadPicture = async (id: string) => {
    const file = await codeService.runWithRetry(() => defaultStorageService.loadProjectTexture(token, id), {
      operationName: `Loading texture ${id} from ${token}`,
      operationId: codeService.createRandomOperationId('loadSceneTexture_'),
    });
    return asDataUrl(file, `texture ${id}`);
  };
  await loadEach(textures, 'Loading custom textures', progress, async ({ id }, index) => {
    const picture = await loadPicture(id).catch((error) => {
      globalThis.reportAppError(error);
      return '';
    });
    // Materials name textures by their place: one without its picture keeps it too.
    await ImageMaps.addCustomTexture(id, picture, index, SWATCH);
  });
}

export async function loadEnvironmentMaps(
  token: DataItemToken,
  metadata: ContentMetadata,
  progress?: ProgressOperation,
): Promise<void> {
  const maps = sortByIndex(metadata.materialSettings?.customEnvironmentMaps);
  await loadEach(maps, 'Loading custom environment maps', progress, async ({ id }, index) => {
    try {
      const files = await Services.defaultStorageService.loadProjectEnvMapImages(token, id);
      const sides = ENVIRONMENT_MAP_SIDES.map((side) => asDataUrl(files[side], `${side} of ${id}`));
      await ImageMaps.addCustomEnvironmentMap(id, index, ...(await Promise.all(sides)));
    } catch (error) {
      // It stays part of the project, and materials name those behind it by their place.
      ImageMaps.reserveCustomEnvironmentMap(id, index);
      throw error;
    }
  });
}

type ReferenceImages = NonNullable<GridSettings['referenceImages']>;

/** Answers those that could not be loaded. */
export async function loadReferenceImages(
  token: DataItemToken,
  metadata: ContentMetadata,
  progress?: ProgressOperation,
): Promise<ReferenceImages> {
  const { codeService, defaultStorageService, referenceImageService } = Services;
  const images = Object.values(metadata.gridSettings?.referenceImages ?? {}).filter(Boolean);
  const missing: ReferenceImages = {};
  const operationId = codeService.createRandomOperationId('load_reference_images_');
  await loadEach(images, 'Loading reference images', progress, async (image) => {
    try {
      const file = await codeService.runWithRetry(
        () => defaultStorageService.loadProjectReferenceImage(token, image.id),
        { operationName: 'Loading reference images', operationId },
      );
      const picture = await asDataUrl(file, `reference image ${image.name ?? image.id}`);
      await referenceImageService.addReferenceImage(picture, image);
    } catch (error) {
      missing[image.id] = image;
      throw error;
    }
  });
  return missing;
}

/** The pictures of the brushes follow when a tool asks for them. */
export function registerAlphaBrushNames({ alphaBrushes = {} }: ContentMetadata): void {
  for (const [id, { name }] of Object.entries(alphaBrushes)) ImageMaps.customAlphaBrushes[id] = { name };
}

export async function loadAlphaBrushes(token: DataItemToken, brushes: Record<string, { name: string }>): Promise<void> {
  for (const [id, { name }] of Object.entries(brushes)) {
    if (ImageMaps.alphaBrushes.some((known) => known.id === id)) continue;
    try {
      const file = await Services.defaultStorageService.loadProjectAlphaBrush(token, id);
      await ImageMaps.addCustomAlphaBrush(id, await asDataUrl(file, `brush ${name}`), name);
    } catch {
      warn('messages/sculpting/alphaBrushUnreadable', { name });
    }
  }
  ImageMaps.customAlphaBrushesLoaded = true;
}
