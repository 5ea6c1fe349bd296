import { equipWithRpc, type MessageEndpoint } from '../core/network/RPC';
import { findMiddle, type PictureSize } from './pictureSize';

export interface FrameRequest {
  frame: ImageBitmap;
  sizes: readonly PictureSize[];
}

function encode(frame: ImageBitmap, size: PictureSize): Promise<Blob> {
  const { width, height } = size;
  const canvas = new OffscreenCanvas(width, height);
  const pen = canvas.getContext('2d', { willReadFrequently: true });
  if (pen) pen.imageSmoothingQuality = 'high';
  pen?.drawImage(frame, ...findMiddle(frame, size), 0, 0, width, height);
  return canvas.convertToBlob({ type: 'image/png' });
}

equipWithRpc(globalThis as unknown as MessageEndpoint).api({
  /** Answers a PNG file for each size, or the reason why there is none. */
  async encodeFrame(request, reply) {
    const { frame, sizes } = request as FrameRequest;
    try {
      reply?.(await Promise.all(sizes.map((size) => encode(frame, size))));
    } catch (error) {
      reply?.(String(error));
    } finally {
      frame.close();
    }
  },
});
