// @address scripts/worker/gpuSelection
import { decodeFaces, encodeFaceColors, type FaceRange } from '../../kernel/region/colorIds';
import { equipWithRpc, type MessageEndpoint } from '../core/network/RPC';

/** A worker serves one pick. */
const ranges: Record<string, FaceRange> = {};

equipWithRpc(globalThis as unknown as MessageEndpoint).api({
  encodeFaces(data, reply) {
    const colors: Record<string, Float32Array<ArrayBuffer>> = {};
    let from = 0;
    for (const [uuid, faceTriangles] of Object.entries(data as Record<string, Int32Array>)) {
      colors[uuid] = encodeFaceColors(faceTriangles, from);
      ranges[uuid] = { from, to: from + faceTriangles.length / 2 - 1 };
      from = ranges[uuid].to + 1;
    }
    const buffers = Object.values(colors).map(({ buffer }) => buffer);
    reply?.(colors, buffers);
  },
  decodeFaces: (pixels, reply) => reply?.(decodeFaces(pixels as Uint8Array, ranges)),
});
