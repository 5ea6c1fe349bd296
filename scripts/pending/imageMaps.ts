import { THREEkv } from '../../kernel/base/namespace';

declare module '../../kernel/base/namespace' {
  interface KernelMembers {
    /** The pictures that textures are made of. */
    ImageMaps: { loadTexturesMedia(operation: unknown): Promise<void> };
  }
}

THREEkv.ImageMaps = { loadTexturesMedia: async () => {} };
