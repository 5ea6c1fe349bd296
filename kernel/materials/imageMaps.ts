import type { CubeTexture, Texture } from 'three';
import catalogue from '../../data/media-catalogue.json';
import { THREEkv } from '../base/namespace';
import type { SceneObject } from '../geometry/contracts';
import { ALPHAS, onLoadAlphaBrushImage } from '../sculpt/alphaStamps';
import { loadCube, loadMedia, loadSurface, type MediaProgress } from './mediaLoading';
import { MAPS_PER_SLOT } from './slotNumbers';
import { TexturesLoading } from './texturesLoading';

export type MapKind = 'texture' | 'bump' | 'normal' | 'roughness' | 'matcap' | 'environment';

/** The six pictures around the scene, in the order in which they are handed over. */
const SIDES = ['top', 'bottom', 'front', 'back', 'left', 'right'] as const;
const CUBE_ORDER = ['right', 'left', 'top', 'bottom', 'front', 'back'] as const;
/** Slots store a place in one byte. */
const MOST_ENTRIES = 256;

/** From the old place of a user's medium to its new one. */
type ChangeMap = Record<number, number>;

type EnvironmentSides = { [Side in (typeof SIDES)[number]]: string };

export interface CatalogueEntry extends Partial<EnvironmentSides> {
  id: string;
  label: string;
  /** Its category, and its place within it. */
  categoryId: number;
  elementId: number;
  url: string | null;
  /** A small picture for the panel. */
  preview?: string;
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
  /** What the last removal of a picture moved: in the four catalogues of surfaces, and in that of matcaps. */
  textureChangeMap: ChangeMap;
  matcapChangeMap: ChangeMap;
  /** Fills every catalogue with its built-in entries. */
  prepareMetadata(): void;
  loadTexturesMedia(operation: MediaProgress): Promise<void>;
  /** False when the catalogue is full: adding then rejects. */
  hasRoomFor(kind: MapKind): boolean;
  /** Adds a picture of the user's to all five kinds of maps; the places are taken before it has loaded. */
  addCustomTexture(id: string, url: string, customIndex: number, color: number): Promise<Texture>;
  /** Adds an environment of the user's once its pictures have loaded: top, bottom, front, back, left and right. */
  addCustomEnvironmentMap(id: string, customIndex: number, ...sides: string[]): Promise<CubeTexture>;
  /** No slot may use it. Those that use later pictures are renumbered. */
  removeCustomTexture(id: string, meshes: readonly SceneObject[]): void;
  removeCustomEnvironmentMap(id: string, meshes: readonly SceneObject[]): void;
  /** Keeps the place of an environment whose pictures can't be had. */
  reserveCustomEnvironmentMap(id: string, customIndex: number): void;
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

/** In the order in which a slot stores them. */
export const MAP_KINDS: readonly MapKind[] = ['texture', 'bump', 'normal', 'roughness', 'matcap', 'environment'];
const CUSTOM_KINDS: readonly MapKind[] = ['texture', 'bump', 'normal', 'roughness', 'matcap'];

interface StoredCategory {
  title: string;
  elements: { id: string; label: string; url: string | null; preview?: string; color?: string }[];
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
  const { [`${kind}Data` as const]: entries, [`${kind}Map` as const]: places } = ImageMaps;
  for (const { id } of entries.splice(builtInCounts[kind])) delete places[id];
  // A picture of the user's may have had the name of a built-in one.
  for (const [place, { id }] of entries.entries()) places[id] = place;
  const own = ImageMaps[`${kind}Categories`].at(-1);
  if (own) own.elements = [];
}

function forgetCustomMedia(): void {
  ImageMaps.customTextures = Object.create(null);
  ImageMaps.customEnvironmentMaps = Object.create(null);
  ImageMaps.customAlphaBrushes = Object.create(null);
  ImageMaps.customAlphaBrushesLoaded = false;
  ImageMaps.textureChangeMap = {};
  ImageMaps.matcapChangeMap = {};
}

function registerCustom(kind: MapKind, id: string, fields: Partial<CatalogueEntry>): CatalogueEntry {
  const categoryId = ImageMaps[`${kind}Categories`].length - 1;
  const elementId = ImageMaps[`${kind}Categories`][categoryId].elements.length;
  const marks = { active: false, highlightedByTutorial: false };
  const entry: CatalogueEntry = { id, label: id, url: null, map: null, categoryId, elementId, ...marks, ...fields };
  register(kind, entry);
  return entry;
}

function ensureRoom(kind: MapKind, id: string): void {
  if (!ImageMaps.hasRoomFor(kind))
    throw new Error(`"${id}" can't be added: remove other pictures of the project first.`);
}

/** Takes the entry out; the user's entries behind it move up, also in the slots of the meshes. */
function removeCustom(kind: MapKind, id: string, meshes: readonly SceneObject[]): ChangeMap {
  const former = [...ImageMaps[`${kind}Data`]];
  const changes: ChangeMap = {};
  cutToBuiltIn(kind);
  for (let place = builtInCounts[kind]; place < former.length; place++) {
    const entry = former[place];
    if (entry.id === id) continue;
    const newPlace = ImageMaps[`${kind}Data`].length;
    entry.elementId = newPlace - builtInCounts[kind];
    if (newPlace !== place) changes[place] = newPlace;
    register(kind, entry);
  }
  for (const mesh of meshes) {
    const maps = 'getMaterialMaps' in mesh ? mesh.getMaterialMaps() : [];
    for (let at = MAP_KINDS.indexOf(kind); at < maps.length; at += MAPS_PER_SLOT) {
      maps[at] = changes[maps[at]] ?? (maps[at] < former.length ? maps[at] : 0);
    }
  }
  return changes;
}

function renumberRecords(kind: MapKind, records: Record<string, CustomMedium>): void {
  for (const [customIndex, { id }] of ImageMaps[`${kind}Data`].slice(builtInCounts[kind]).entries()) {
    records[id] = { id, customIndex };
  }
}

export const ImageMaps = {} as ImageMapsMembers;

const operations: Partial<ImageMapsMembers> = {
  prepareMetadata() {
    for (const kind of MAP_KINDS) prepareCatalogue(kind);
    ImageMaps.gradientData = catalogue.gradients.map((gradient) => ({ ...gradient, map: null }));
    ImageMaps.alphaBrushes = catalogue.alphaBrushes.map((brush) => ({ ...brush }));
    forgetCustomMedia();
  },

  loadTexturesMedia: (operation) => loadMedia(ImageMaps, operation),

  hasRoomFor: (kind) => ImageMaps[`${kind}Data`].length < MOST_ENTRIES,

  async addCustomTexture(id, url, customIndex, color) {
    ensureRoom('texture', id);
    const entries = CUSTOM_KINDS.map((kind) => registerCustom(kind, id, kind === 'matcap' ? { url } : { url, color }));
    ImageMaps.customTextures[id] = { id, customIndex };
    const texture = await loadSurface(id, url);
    for (const entry of entries) entry.map = texture;
    return texture;
  },

  removeCustomTexture(id, meshes) {
    const changes = CUSTOM_KINDS.map((kind) => removeCustom(kind, id, meshes));
    ImageMaps.textureChangeMap = changes[CUSTOM_KINDS.indexOf('texture')];
    ImageMaps.matcapChangeMap = changes[CUSTOM_KINDS.indexOf('matcap')];
    delete ImageMaps.customTextures[id];
    renumberRecords('texture', ImageMaps.customTextures);
  },

  async addCustomEnvironmentMap(id, customIndex, ...sides) {
    const faces = CUBE_ORDER.map((side) => sides[SIDES.indexOf(side)]);
    const { map, images } = await loadCube(id, faces, 2, `Loading images for${id}`);
    ensureRoom('environment', id);
    const sources = Object.fromEntries(SIDES.map((side, index) => [side, sides[index]]));
    registerCustom('environment', id, { ...sources, map, frontImage: images[CUBE_ORDER.indexOf('front')] });
    ImageMaps.customEnvironmentMaps[id] = { id, customIndex };
    return map;
  },

  reserveCustomEnvironmentMap(id, customIndex) {
    registerCustom('environment', id, {});
    ImageMaps.customEnvironmentMaps[id] = { id, customIndex };
  },

  removeCustomEnvironmentMap(id, meshes) {
    removeCustom('environment', id, meshes);
    delete ImageMaps.customEnvironmentMaps[id];
    renumberRecords('environment', ImageMaps.customEnvironmentMaps);
  },

  async addCustomAlphaBrush(id, url, name) {
    const image = await TexturesLoading.loadTextureImage(url);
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
    for (const kind of MAP_KINDS) cutToBuiltIn(kind);
    for (const { id } of ImageMaps.alphaBrushes.splice(catalogue.alphaBrushes.length)) delete ALPHAS[id];
    forgetCustomMedia();
  },
};

Object.assign(ImageMaps, operations);
ImageMaps.prepareMetadata();
THREEkv.ImageMaps = ImageMaps;
