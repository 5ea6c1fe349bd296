import { THREEkv } from '../../kernel/base/namespace';

export interface TracedImage {
  svg: string;
  src: string;
}

declare module '../../kernel/base/namespace' {
  interface KernelMembers {
    /** Turns pictures into outlines. */
    ImageUtils: {
      imgToBmpArrayBuffer(image: HTMLImageElement): Promise<ArrayBuffer>;
      /** "error" when the picture could not be traced. */
      convertToSVG(bitmap: ArrayBuffer, parameters: object): Promise<TracedImage | 'error'>;
    };
  }
}

THREEkv.ImageUtils = {
  imgToBmpArrayBuffer: async () => new ArrayBuffer(0),
  convertToSVG: async () => 'error',
};
