import type { BufferGeometry } from 'three';
import { NativeClient } from '../native/client';
import { packTriangles, readIndex, unpackTriangles } from '../native/geometry';
import { FLAGS, InputMessage, MODE, OutputMessage } from './messages';

interface ContouringRequest {
  geometry: BufferGeometry;
  mode?: (typeof MODE)[keyof typeof MODE];
  /** The grid has two to this power cells each way. */
  depth?: number;
  /** Pieces with fewer faces than this share of the largest count as disconnected. */
  threshold?: number;
  /** How many cells a sharp corner may lie outside its own. */
  sharpness?: number;
  /** The share of the grid that the model fills. */
  scale?: number;
  use_remove_disconnected?: boolean;
}

/** Rebuilds a mesh on a grid of cells, in a worker. */
export class DualContouring extends NativeClient {
  static readonly MODE = MODE;
  static readonly FLAGS = FLAGS;

  async run({
    geometry,
    mode = MODE.SHARP_FEATURES,
    depth = 4,
    threshold = 1,
    sharpness = 1,
    scale = 0.9,
    use_remove_disconnected = true,
  }: ContouringRequest): Promise<{ geometry: BufferGeometry; quads: Uint32Array | Uint16Array }> {
    const flags = use_remove_disconnected ? FLAGS.FLOOD_FILL : 0;
    const op = InputMessage.encode({
      mesh: packTriangles(geometry),
      flags,
      mode,
      depth,
      threshold,
      hermiteNum: sharpness,
      scale,
    });
    const { mesh, quads } = OutputMessage.decode(await this.call({ type: 'run', op }, 'proto.Output'));
    return { geometry: unpackTriangles(mesh), quads: readIndex(quads.buffer, quads.bytesPerIndex) };
  }
}
