import { CubeTexture, ImageLoader, NoColorSpace, RepeatWrapping, type Texture, TextureLoader } from 'three';
import catalogue from '../../data/media-catalogue.json';
import { hooks } from '../base/hooks';
import { THREEkv } from '../base/namespace';
import { ALPHAS, onLoadAlphaBrushImage } from '../sculpt/alphaStamps';

export type MapKind = 'texture' | 'bump' | 'normal' | 'roughness' | 'matcap' | 'environment';

/** The six pictures around the scene, in the order in which a cube texture takes them. */
const SIDES = ['top', 'bottom', 'front', 'back', 'left', 'right'] as const;
type EnvironmentSides = { [Side in (typeof SIDES)[number]]: string };

export interface CatalogueEntry extends Partial<EnvironmentSides> {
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
  /** The picture that stands for an environment. */
  frontImage?: HTMLImageElement;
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
  customAlphaBrushes: Record<string, { name: string }>;
  /** Whether the brushes of the current project are among `alphaBrushes`; until then only their names are known. */
  customAlphaBrushesLoaded: boolean;
  /** Fills every catalogue with its built-in entries. */
  prepareMetadata(): void;
  loadTexturesMedia(operation: unknown): Promise<void>;
  /** Adds a picture of the user's to all five kinds of maps; the places are taken before it has loaded. */
  addCustomTexture(id: string, url: string, customIndex: number, color: number): Promise<Texture>;
  /** Adds an environment of the user's once its pictures have loaded: top, bottom, front, back, left and right. */
  addCustomEnvironmentMap(id: string, customIndex: number, ...sides: string[]): Promise<CubeTexture>;
  /** An empty picture makes no brush. */
  addCustomAlphaBrush(id: string, url: string, name: string): Promise<'correct' | 'empty'>;
  /** `index` is the brush's place in `alphaBrushes`. */
  removeCustomAlphaBrush(index: number, id: string): void;
  getCustomAlphaBrushes(): Record<string, { name: string }>;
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
        ...rest,
        categoryId,
        elementId,
        map: null,
        active: false,
        highlightedByTutorial: false,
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

function forgetCustomMedia(): void {
  ImageMaps.customTextures = Object.create(null);
  ImageMaps.customEnvironmentMaps = Object.create(null);
  ImageMaps.customAlphaBrushes = Object.create(null);
  ImageMaps.customAlphaBrushesLoaded = false;
}

/** Pictures keep their colours, as everything in the scene does. */
function showAsStored(texture: Texture): void {
  texture.anisotropy = 8;
  texture.colorSpace = NoColorSpace;
}

async function loadBuiltInStamp({ id, label, url }: ImageMapsMembers['alphaBrushes'][number]): Promise<void> {
  if (!url) return;
  try {
    onLoadAlphaBrushImage(await new ImageLoader().loadAsync(hooks.resolveAddress(url)), id);
  } catch (error) {
    hooks.reportWarning(`The picture of the brush "${label}" could not be loaded.`, error);
  }
}

export const ImageMaps = {} as ImageMapsMembers;

const operations: Partial<ImageMapsMembers> = {
  prepareMetadata() {
    for (const kind of KINDS) prepareCatalogue(kind);
    ImageMaps.gradientData = catalogue.gradients.map((gradient) => ({ ...gradient, map: null }));
    ImageMaps.alphaBrushes = catalogue.alphaBrushes.map((brush) => ({ ...brush }));
    forgetCustomMedia();
  },

  // The other built-in pictures are not part of the program yet: their entries are there, so that projects keep their ids.
  async loadTexturesMedia() {
    await Promise.all(catalogue.alphaBrushes.map(loadBuiltInStamp));
  },

  async addCustomTexture(id, url, customIndex, color) {
    const entries = CUSTOM_KINDS.map((kind) => {
      const categoryId = ImageMaps[`${kind}Categories`].length - 1;
      const elementId = ImageMaps[`${kind}Categories`][categoryId].elements.length;
      const entry: CatalogueEntry = {
        id,
        label: id,
        url,
        categoryId,
        elementId,
        map: null,
        active: false,
        highlightedByTutorial: false,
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
    showAsStored(texture);
    for (const entry of entries) entry.map = texture;
    return texture;
  },

  async addCustomEnvironmentMap(id, customIndex, ...sides) {
    const images = await Promise.all(sides.map((url) => new ImageLoader().loadAsync(url)));
    const map = new CubeTexture(images);
    map.name = id;
    map.needsUpdate = true;
    showAsStored(map);
    const categoryId = ImageMaps.environmentCategories.length - 1;
    const elementId = ImageMaps.environmentCategories[categoryId].elements.length;
    register('environment', {
      id,
      label: id,
      url: null,
      categoryId,
      elementId,
      map,
      active: false,
      highlightedByTutorial: false,
      ...Object.fromEntries(SIDES.map((side, index) => [side, sides[index]])),
      frontImage: images[SIDES.indexOf('left')],
    });
    ImageMaps.customEnvironmentMaps[id] = { id, customIndex };
    return map;
  },

  async addCustomAlphaBrush(id, url, name) {
    const image = await new ImageLoader().loadAsync(url);
    if (image.width === 0 || image.height === 0) return 'empty';
    onLoadAlphaBrushImage(image, id);
    ImageMaps.alphaBrushes.push({ id, label: name, url });
    ImageMaps.customAlphaBrushes[id] = { name };
    return 'correct';
  },

  removeCustomAlphaBrush(index, id) {
    delete ALPHAS[id];
    delete ImageMaps.customAlphaBrushes[id];
    ImageMaps.alphaBrushes.splice(index, 1);
  },

  getCustomAlphaBrushes: () => ImageMaps.customAlphaBrushes,

  getCustomData: () => ({
    customTextures: ImageMaps.customTextures,
    customEnvironmentMaps: ImageMaps.customEnvironmentMaps,
  }),

  clearCustomData() {
    for (const kind of KINDS) cutToBuiltIn(kind);
    for (const { id } of ImageMaps.alphaBrushes.splice(catalogue.alphaBrushes.length)) delete ALPHAS[id];
    forgetCustomMedia();
  },
};

Object.assign(ImageMaps, operations);
ImageMaps.prepareMetadata();
THREEkv.ImageMaps = ImageMaps;
