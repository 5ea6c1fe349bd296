import { NativeClient } from '../native/client';
import { bytesOf, readArray } from '../native/messages';
import { InputMessage, OutputMessage } from './messages';

export interface Triangulation {
  points: Float32Array;
  /** Three for each triangle. */
  indices: Uint32Array;
}

/** Triangulates one set of polygons, in a worker. */
export class Triangulator2D extends NativeClient {
  readonly polygons: Float32Array[] = [];

  /** x and y of each point. */
  add_polygon(points: Float32Array): void {
    this.polygons.push(points);
  }

  async triangulate(): Promise<Triangulation> {
    const buffer = InputMessage.encode({ polygons: this.polygons.map((points) => ({ points: bytesOf(points) })) });
    const { points, indices } = OutputMessage.decode(
      await this.call({ typeName: 'proto.Input', buffer }, 'proto.Output'),
    );
    return { points: readArray(Float32Array, points), indices: readArray(Uint32Array, indices) };
  }
}
