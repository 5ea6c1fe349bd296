import { NoColorSpace, RepeatWrapping, type Texture, TextureLoader } from 'three';
import catalogue from '../../data/media-catalogue.json';
import { THREEkv } from '../base/namespace';

export type MapKind = 'texture' | 'bump' | 'normal' | 'roughness' | 'matcap' | 'environment';

export interface CatalogueEntry {
  id: string;
  label: string;
  /** Its category, and its place within it. */
  categoryId: number;
  elementId: number;
  url: string | null;
  /** The picture; null until it is loaded. */
  map: Texture | null;
  /** The colour that a material takes along with the picture. */
  color?: number;
  active: boolean;
  highlightedByTutorial: boolean;
}

export interface CatalogueCategory {
  id: number;
  title: string;
  elements: CatalogueEntry[];
}

interface CustomMedium {
  id: string;
  /** Its place among the user's own media of that kind. */
  customIndex: number;
}

type Catalogues = {
  /** Entries by the number that material slots store; entry 0 stands for "no picture". */
  [Kind in MapKind as `${Kind}Data`]: CatalogueEntry[];
} & {
  [Kind in MapKind as `${Kind}Map`]: Record<string, number>;
} & {
  /** The last category takes the user's own pictures. */
  [Kind in MapKind as `${Kind}Categories`]: CatalogueCategory[];
};

export interface ImageMapsMembers extends Catalogues {
  gradientData: { id: string; url: string; map: Texture | null }[];
  alphaBrushes: { id: string; label: string; url: string | null }[];
  customTextures: Record<string, CustomMedium>;
  customEnvironmentMaps: Record<string, CustomMedium>;
  /** Fills every catalogue with its built-in entries. */
  prepareMetadata(): void;
  loadTexturesMedia(operation: unknown): Promise<void>;
  /** Adds a picture of the user's to all five kinds of maps; the places are taken before it has loaded. */
  addCustomTexture(id: string, url: string, customIndex: number, color: number): Promise<Texture>;
  /** The live records of the user's own media, as a project stores them. */
  getCustomData(): Pick<ImageMapsMembers, 'customTextures' | 'customEnvironmentMaps'>;
  clearCustomData(): void;
}

declare module '../base/namespace' {
  interface KernelMembers {
    ImageMaps: ImageMapsMembers;
  }
}

const KINDS: readonly MapKind[] = ['texture', 'bump', 'normal', 'roughness', 'matcap', 'environment'];
const CUSTOM_KINDS: readonly MapKind[] = ['texture', 'bump', 'normal', 'roughness', 'matcap'];

interface StoredCategory {
  title: string;
  elements: { id: string; label: string; url: string | null; color?: string }[];
}

const categories: Record<MapKind, StoredCategory[]> = catalogue;
const builtInCounts = {} as Record<MapKind, number>;

function register(kind: MapKind, entry: CatalogueEntry): void {
  const { [`${kind}Data` as const]: entries, [`${kind}Map` as const]: places } = ImageMaps;
  places[entry.id] = entries.length;
  entries.push(entry);
  ImageMaps[`${kind}Categories`][entry.categoryId].elements.push(entry);
}

function prepareCatalogue(kind: MapKind): void {
  ImageMaps[`${kind}Data`] = [];
  ImageMaps[`${kind}Map`] = Object.create(null);
  ImageMaps[`${kind}Categories`] = categories[kind].map(({ title }, id) => ({ id, title, elements: [] }));
  for (const [categoryId, { elements }] of categories[kind].entries()) {
    for (const [elementId, element] of elements.entries()) {
      const { color, ...rest } = element;
      register(kind, {
        ...{ ...rest, categoryId, elementId, map: null, active: false, highlightedByTutorial: false },
        ...(color && { color: Number.parseInt(color.slice(1), 16) }),
      });
    }
  }
  builtInCounts[kind] = ImageMaps[`${kind}Data`].length;
}

function cutToBuiltIn(kind: MapKind): void {
  for (const { id } of ImageMaps[`${kind}Data`].splice(builtInCounts[kind])) delete ImageMaps[`${kind}Map`][id];
  const own = ImageMaps[`${kind}Categories`].at(-1);
  if (own) own.elements = [];
}

export const ImageMaps = {} as ImageMapsMembers;

const operations: Partial<ImageMapsMembers> = {
  prepareMetadata() {
    for (const kind of KINDS) prepareCatalogue(kind);
    ImageMaps.gradientData = catalogue.gradients.map((gradient) => ({ ...gradient, map: null }));
    ImageMaps.alphaBrushes = catalogue.alphaBrushes.map((brush) => ({ ...brush }));
    ImageMaps.customTextures = Object.create(null);
    ImageMaps.customEnvironmentMaps = Object.create(null);
  },

  // The built-in pictures are not part of the program yet: their entries are there, so that projects keep their ids.
  loadTexturesMedia: async () => {},

  async addCustomTexture(id, url, customIndex, color) {
    const entries = CUSTOM_KINDS.map((kind) => {
      const categoryId = ImageMaps[`${kind}Categories`].length - 1;
      const elementId = ImageMaps[`${kind}Categories`][categoryId].elements.length;
      const entry: CatalogueEntry = {
        ...{ id, label: id, url, categoryId, elementId, map: null, active: false, highlightedByTutorial: false },
        ...(kind === 'matcap' ? {} : { color }),
      };
      register(kind, entry);
      return entry;
    });
    ImageMaps.customTextures[id] = { id, customIndex };
    const texture = await new TextureLoader().loadAsync(url);
    texture.name = id;
    texture.wrapS = RepeatWrapping;
    texture.wrapT = RepeatWrapping;
    texture.anisotropy = 8;
    // Pictures are shown as they are stored, like colours.
    texture.colorSpace = NoColorSpace;
    for (const entry of entries) entry.map = texture;
    return texture;
  },

  getCustomData: () => ({
    customTextures: ImageMaps.customTextures,
    customEnvironmentMaps: ImageMaps.customEnvironmentMaps,
  }),

  clearCustomData() {
    for (const kind of KINDS) cutToBuiltIn(kind);
    ImageMaps.customTextures = Object.create(null);
    ImageMaps.customEnvironmentMaps = Object.create(null);
  },
};

Object.assign(ImageMaps, operations);
ImageMaps.prepareMetadata();
THREEkv.ImageMaps = ImageMaps;
