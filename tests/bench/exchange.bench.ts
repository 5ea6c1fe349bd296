import { describe } from 'vitest';
import { Companions } from '../../libs/assimp/core/companions';
import { readObj } from '../../libs/assimp/core/readers/readObj';
import { readPly } from '../../libs/assimp/core/readers/readPly';
import { readStl, runThrough } from '../../libs/assimp/core/readers/readStl';
import { writeFbx } from '../../libs/assimp/core/writers/writeFbx';
import { writeGlb } from '../../libs/assimp/core/writers/writeGltf';
import { writeObj } from '../../libs/assimp/core/writers/writeObj';
import { writeBinaryStl } from '../../libs/assimp/core/writers/writeStl';
import { packTriangles, unpackTriangles } from '../../libs/native/geometry';
import { bytesOf } from '../../libs/native/messages';
import { InputMessage } from '../../libs/qeec/messages';
import { simplify, startSimplifier } from '../../libs/qeec/simplify';
import { restoreLook } from '../../scripts/exchange/simplifiedLook';
import { toModelMesh } from '../exchangeFiles';
import { bench } from './figures';
import { aimAtMillion, MODEL_SIZES, makeRoughScan, makeTriangleSoup } from './models';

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
    const measure = (name: string, aim: number, work: () => unknown) =>
      bench(name, work, { aim: aimAtMillion(size, aim) });
    measure('read binary STL', 1000, () => runThrough(readStl(stl)));
    measure('read OBJ', 1000, () => readObj(obj, NOTHING, 'a'));
    measure('read binary PLY', 1000, () => readPly(ply, NOTHING, 'a'));
    measure('write binary STL', 2000, () => writeBinaryStl(model));
    measure('write binary glTF', 2000, () => writeGlb(model));
    measure('write OBJ', 4000, () => writeObj(model, 'a', true));
    measure('write FBX', 4000, () => writeFbx(model, 'a'));
  });
}

describe('simplifying', async () => {
  await startSimplifier();
  const mesh = packTriangles(makeTriangleSoup(2_000_000));
  const input = InputMessage.decode(InputMessage.encode({ mesh, targetSimplices: 500_000 }));
  bench('2 million triangles to 500,000', () => simplify(input, () => {}), { aim: 3000 });

  const scan = makeRoughScan(1_600_000);
  const scanned = { ...input, mesh: packTriangles(scan), normalCheck: true, preserveBoundary: true };
  const thinned = unpackTriangles(simplify(scanned, () => {}));
  bench('the colours of a rough scan of 1.6 million triangles', () => restoreLook(scan, thinned), { aim: 1500 });
});
