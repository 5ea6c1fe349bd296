import { bench, describe } from 'vitest';
import { Companions } from '../../libs/assimp/core/companions';
import { readObj } from '../../libs/assimp/core/readObj';
import { readPly } from '../../libs/assimp/core/readPly';
import { readStl, runThrough } from '../../libs/assimp/core/readStl';
import { writeFbx } from '../../libs/assimp/core/writeFbx';
import { writeGlb } from '../../libs/assimp/core/writeGltf';
import { writeObj } from '../../libs/assimp/core/writeObj';
import { writeBinaryStl } from '../../libs/assimp/core/writeStl';
import { packTriangles } from '../../libs/native/geometry';
import { bytesOf } from '../../libs/native/messages';
import { InputMessage } from '../../libs/qeec/messages';
import { simplify, startSimplifier } from '../../libs/qeec/simplify';
import { toModelMesh } from '../exchangeFiles';
import { MODEL_SIZES, makeTriangleSoup } from './models';

const OPTIONS = { iterations: 2, warmupIterations: 1, time: 0 };
const NOTHING = new Companions({}, '');

/** A closed mesh as most programs write it: binary, little end first. */
function makePly(triangles: number): Uint8Array<ArrayBuffer> {
  const { positions } = toModelMesh(makeTriangleSoup(triangles));
  const count = positions.length / 9;
  const header = new TextEncoder().encode(
    `ply\nformat binary_little_endian 1.0\nelement vertex ${count * 3}\nproperty float x\nproperty float y\nproperty float z\n` +
      `element face ${count}\nproperty list uchar int vertex_indices\nend_header\n`,
  );
  const file = new Uint8Array(header.length + positions.byteLength + count * 13);
  file.set(header);
  file.set(bytesOf(positions), header.length);
  const faces = new DataView(file.buffer, header.length + positions.byteLength);
  for (let face = 0; face < count; face++) {
    faces.setUint8(face * 13, 3);
    for (let corner = 0; corner < 3; corner++) faces.setInt32(face * 13 + 1 + corner * 4, face * 3 + corner, true);
  }
  return file;
}

for (const size of MODEL_SIZES) {
  describe(`exchange of ${size} triangles`, () => {
    const model = { meshes: [toModelMesh(makeTriangleSoup(size))] };
    const stl = writeBinaryStl(model);
    const obj = writeObj(model, 'a', false)['a.obj'];
    const ply = makePly(size);
    bench('read binary STL', () => void runThrough(readStl(stl)), OPTIONS);
    bench('read OBJ', () => void readObj(obj, NOTHING, 'a'), OPTIONS);
    bench('read binary PLY', () => void readPly(ply, NOTHING, 'a'), OPTIONS);
    bench('write binary STL', () => void writeBinaryStl(model), OPTIONS);
    bench('write binary glTF', () => void writeGlb(model), OPTIONS);
    bench('write OBJ', () => void writeObj(model, 'a', true), OPTIONS);
    bench('write FBX', () => void writeFbx(model, 'a'), OPTIONS);
  });
}

describe('simplifying', async () => {
  await startSimplifier();
  const mesh = packTriangles(makeTriangleSoup(2_000_000));
  const input = InputMessage.decode(InputMessage.encode({ mesh, targetSimplices: 500_000 }));
  bench('2 million triangles to 500,000', () => void simplify(input, () => {}), OPTIONS);
});
