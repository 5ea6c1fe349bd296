import { NativeClient } from '../native/client';
import { bytesOf, readArray } from '../native/messages';
import type { VolumeMesh } from './core';
import { InputMessage, OutputMessage } from './messages';

/** Rebuilds a mesh through a volume of voxels, in a worker. */
export class OpenVDB extends NativeClient {
  async run({ vertices, triangles, voxel_size }: VolumeMesh & { voxel_size: number }): Promise<VolumeMesh> {
    const buffer = InputMessage.encode({
      vertices: bytesOf(vertices),
      triangles: bytesOf(triangles),
      voxelSize: voxel_size,
    });
    const reply = OutputMessage.decode(await this.call({ typeName: 'proto.Input', buffer }, 'proto.Output'));
    return { vertices: readArray(Float32Array, reply.vertices), triangles: readArray(Uint32Array, reply.triangles) };
  }
}
