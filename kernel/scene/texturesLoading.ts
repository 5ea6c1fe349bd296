import { Texture, TextureLoader } from 'three';
import { hooks } from '../base/hooks';
import { THREEkv } from '../base/namespace';

declare module '../base/namespace' {
  interface KernelMembers {
    TexturesLoading: TexturesLoadingMembers;
  }
}

export interface TexturesLoadingMembers {
  /** A texture at once; its picture follows when it has loaded. */
  loadTextureForEagerUse(url: string, onLoad?: () => void): Texture;
}

const canLoadPictures = typeof Image === 'function';

export const TexturesLoading: TexturesLoadingMembers = {
  loadTextureForEagerUse(url, onLoad) {
    if (!canLoadPictures) return new Texture();
    return new TextureLoader().load(url, onLoad, undefined, () => {
      hooks.reportWarning(`Unable to load the picture ${url}`);
    });
  },
};

THREEkv.TexturesLoading = TexturesLoading;
