/*
 * Declares the messages of the remesher, with meshes carried as bytes.
 */
import { bytes, message, real } from '../native/messages';

export const InputMessage = message({ vertices: bytes, triangles: bytes, voxelSize: real });
export const OutputMessage = message({ vertices: bytes, triangles: bytes });
