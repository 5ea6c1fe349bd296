import { Texture } from 'three';
import { THREEkv } from '../base/namespace';

declare module '../base/namespace' {
  interface KernelMembers {
    TexturesLoading: typeof TexturesLoading;
  }
}

/** Some views fire neither event for a picture that they had at hand. */
const POLL_INTERVAL = 300;

const cache = new Map<string, HTMLImageElement>();

/** A picture at once: one that was loaded before, or one that is still loading. */
function loadImageForEagerUse(
  url: string,
  onLoaded?: (image: HTMLImageElement) => void,
  onFailed?: (error: unknown) => void,
): HTMLImageElement {
  const known = cache.get(url);
  if (known) {
    onLoaded?.(known);
    return known;
  }
  const image = new Image();
  const listening = new AbortController();
  const stop = () => {
    clearInterval(poll);
    listening.abort();
  };
  const succeed = () => {
    stop();
    // The graphics card refuses an SVG that states no size, unless its element has one.
    Object.assign(image, { width: image.naturalWidth, height: image.naturalHeight });
    // The user's own pictures are their address: kept here, they would outlive their project.
    if (!url.startsWith('data:')) cache.set(url, image);
    onLoaded?.(image);
  };
  const fail = (error: unknown) => {
    stop();
    onFailed?.(error);
  };
  const poll = setInterval(() => {
    if (!image.complete) return;
    if (image.naturalWidth > 0) succeed();
    else fail(new Error(`Unable to load image ${url} but the cause is not available at this moment`));
  }, POLL_INTERVAL);
  image.addEventListener('load', succeed, { signal: listening.signal });
  image.addEventListener('error', (event) => fail(event.error ?? event), { signal: listening.signal });
  image.src = url;
  return image;
}

const loadTextureImage = (url: string): Promise<HTMLImageElement> =>
  new Promise((resolve, reject) => loadImageForEagerUse(url, resolve, reject));

async function loadTextureFromUrl(url: string): Promise<Texture> {
  const texture = new Texture(await loadTextureImage(url));
  texture.needsUpdate = true;
  return texture;
}

/** A texture at once; its picture follows when it has loaded. Outside a page it stays empty. */
function loadTextureForEagerUse(url: string, onLoad?: () => void): Texture {
  const texture = new Texture<HTMLImageElement>();
  if (typeof Image !== 'function') return texture;
  texture.image = loadImageForEagerUse(url, (image) => {
    texture.image = image;
    texture.needsUpdate = true;
    if (onLoad) queueMicrotask(onLoad);
  });
  return texture;
}

/** Another texture on the same picture, which the graphics card keeps once: a plain clone would upload it again. */
export function shareTexture<Kind extends Texture>(texture: Kind): Kind {
  const { version } = texture.source;
  const shared = texture.clone();
  Object.assign(texture.source, { version });
  return shared;
}

export const TexturesLoading = { loadImageForEagerUse, loadTextureImage, loadTextureFromUrl, loadTextureForEagerUse };

THREEkv.TexturesLoading = TexturesLoading;
