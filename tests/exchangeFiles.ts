import { BoxGeometry, type BufferGeometry } from 'three';
import type { ModelMesh } from '../libs/assimp/core/model';
import { writeBinaryStl } from '../libs/assimp/core/writeStl';

/** A box of 10 by 20 by 30 mm around the origin. */
export const makeBox = (): BufferGeometry => new BoxGeometry(10, 20, 30);

export const toModelMesh = ({ attributes, index }: BufferGeometry, name = 'Box'): ModelMesh => ({
  name,
  positions: attributes['position'].array as Float32Array,
  index: index ? Uint32Array.from(index.array) : undefined,
});

export const makeBoxStl = (): Uint8Array<ArrayBuffer> => writeBinaryStl({ meshes: [toModelMesh(makeBox())] });
