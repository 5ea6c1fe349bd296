import { mkdir, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { type BufferGeometry, Vector3 } from 'three';
import { SHAPES } from './shapes';

const folder = fileURLToPath(new URL('../../data/stl-files/gizmos', import.meta.url));

const HEADER = 80;
const PER_TRIANGLE = 50;

/** A binary file whose header gives one colour for all triangles: white. */
function writeStl(shape: BufferGeometry): Buffer {
  const positions = shape.getAttribute('position');
  const file = Buffer.alloc(HEADER + 4 + (positions.count / 3) * PER_TRIANGLE);
  file.write('COLOR=\xff\xff\xff\xff', 'latin1');
  file.writeUInt32LE(positions.count / 3, HEADER);
  const corners = [new Vector3(), new Vector3(), new Vector3()];
  const [a, b, c] = corners;
  for (let triangle = 0; triangle < positions.count / 3; triangle++) {
    for (const [index, corner] of corners.entries()) corner.fromBufferAttribute(positions, triangle * 3 + index);
    const normal = new Vector3().subVectors(b, a).cross(new Vector3().subVectors(c, a)).normalize();
    const at = HEADER + 4 + triangle * PER_TRIANGLE;
    for (const [place, value] of [normal, a, b, c].flatMap((vector) => vector.toArray()).entries()) {
      file.writeFloatLE(value, at + place * 4);
    }
    // Bit 15 set: the triangle has no colour of its own.
    file.writeUInt16LE(0x8000, at + 48);
  }
  return file;
}

await mkdir(folder, { recursive: true });
for (const [name, make] of Object.entries(SHAPES)) await writeFile(path.join(folder, `${name}.stl`), writeStl(make()));
