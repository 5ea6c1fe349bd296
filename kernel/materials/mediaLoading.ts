/*
 * Loads the built-in pictures and puts each where its users look for it: surfaces, cubes and
 * gradients on the map of their catalogue entry, brush stamps with the alpha brush code under the
 * entry's id. loadMedia takes the lists one after another, and hooks.processList works through
 * each with its own number of threads. The small loaders differ in how they set up the texture;
 * the fetching itself is left to TexturesLoading. Progress moves on one step after an entry has
 * loaded.
 */
import { CubeTexture, NearestFilter, NoColorSpace, RepeatWrapping, type Texture } from 'three';
import { hooks } from '../base/hooks';
import { onLoadAlphaBrushImage } from '../sculpt/alphaStamps';
import type { CatalogueEntry, ImageMapsMembers } from './imageMaps';
import { TexturesLoading } from './texturesLoading';

/** The start-up's progress, as the loading of the pictures tells it. */
export interface MediaProgress {
  startFiniteOperation(name: string, total: number, cancellable: boolean): unknown;
  addFiniteProgress(): unknown;
}

/**
 * CubeTexture takes its six images in this order, so moving a name here would put a picture on the
 * wrong side of the surroundings.
 */
const CUBE_FILES = ['px', 'nx', 'py', 'ny', 'pz', 'nz'];
const BUILT_IN_REPEAT = 4;

/** Pictures keep their colours, as everything in the scene does. */
function showAsStored<Kind extends Texture>(texture: Kind, name: string): Kind {
  return Object.assign(texture, { name, anisotropy: 8, colorSpace: NoColorSpace });
}

/**
 * The repeat counts tiles along each side: 1 shows the picture once over the UV square, the 4 of
 * the built-in lists shows it 4 × 4 times.
 */
export async function loadSurface(name: string, url: string, repeat = 1): Promise<Texture> {
  const texture = showAsStored(await TexturesLoading.loadTextureFromUrl(url), name);
  // The library clamps at the border by default, which would stretch the edge pixels instead of
  // repeating the picture once the repeat is above 1.
  texture.wrapS = RepeatWrapping;
  texture.wrapT = RepeatWrapping;
  texture.repeat.set(repeat, repeat);
  return texture;
}

/** The faces in the order +X, −X, +Y, −Y, +Z, −Z. */
export async function loadCube(name: string, urls: readonly string[], threads: number, processName: string) {
  const images = await hooks.processList(urls, TexturesLoading.loadTextureImage, threads, processName);
  const map = showAsStored(new CubeTexture(images), name);
  // A cube built straight from images is not yet marked for upload, and the renderer would draw
  // without it.
  map.needsUpdate = true;
  return { map, images };
}

async function loadTextureEntry(entry: CatalogueEntry, url: string): Promise<void> {
  entry.map = await loadSurface(entry.id, url, BUILT_IN_REPEAT);
}

async function loadEnvironmentEntry(entry: CatalogueEntry, url: string): Promise<void> {
  // A slash at the end of the address is dropped first, so that both sky and sky/ give sky/px.jpg.
  const files = CUBE_FILES.map((face) => `${url.replace(/\/$/, '')}/${face}.jpg`);
  const { map, images } = await loadCube(entry.id, files, 1, `environment ${entry.id} images`);
  Object.assign(entry, { map, frontImage: images[0] });
}

async function loadGradient(entry: { map: Texture | null }, url: string): Promise<void> {
  const texture = await TexturesLoading.loadTextureFromUrl(url);
  // Without blending between neighbouring pixels the steps of a gradient stay sharp.
  entry.map = Object.assign(texture, { minFilter: NearestFilter, magFilter: NearestFilter });
}

async function loadStamp({ id }: { id: string }, url: string): Promise<void> {
  onLoadAlphaBrushImage(await TexturesLoading.loadTextureImage(url), id);
}

/** Loads the built-in pictures; they go to the graphics card when they are first drawn. */
export async function loadMedia(maps: ImageMapsMembers, progress: MediaProgress): Promise<void> {
  const { textureData, bumpData, normalData, roughnessData, matcapData, environmentData, gradientData } = maps;
  const lists = [
    textureData,
    bumpData,
    normalData,
    roughnessData,
    matcapData,
    environmentData,
    gradientData,
    maps.alphaBrushes,
  ];
  const patience =
    'desktopBridge' in globalThis ? '' : '. it may take a minute first time. If stuck for too long - reload page.';
  progress.startFiniteOperation(`Loading textures and other media${patience}`, lists.flat().length, false);

  function loadList<Entry extends { url: string | null }>(
    entries: readonly Entry[],
    threads: number,
    name: string,
    load: (entry: Entry, url: string) => Promise<unknown>,
  ): Promise<unknown> {
    const loadEntry = async (entry: Entry) => {
      if (!entry.url) return;
      await load(entry, hooks.resolveAddress(entry.url));
      progress.addFiniteProgress();
    };
    return hooks.processList(entries, loadEntry, threads, name);
  }

  // The lists wait for each other. If one of them rejects, those after it are not started and the
  // error goes to the caller of loadMedia.
  await loadList(textureData, 3, 'loading textureData', loadTextureEntry);
  await loadList(bumpData, 3, 'loading bumpData', loadTextureEntry);
  await loadList(normalData, 3, 'loading normalData', loadTextureEntry);
  await loadList(roughnessData, 3, 'roughnessData', loadTextureEntry);
  await loadList(matcapData, 5, 'loading matcapData', loadTextureEntry);
  await loadList(environmentData, 1, 'loading environmentData', loadEnvironmentEntry);
  await loadList(gradientData, 1, 'gradientData', loadGradient);
  await loadList(maps.alphaBrushes, 2, 'Loading alpha brushes', loadStamp);
}
