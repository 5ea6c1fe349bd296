import type { Bytes } from '../../../native/messages';
import type { Model, ModelMesh } from '../model';
import { formatNumber, TextWriter } from './textWriter';

const HEADER = 84;
const TRIANGLE = 50;
/** Must not begin with "solid", which marks text files. */
const TITLE = 'Binary STL written by Corvane';

const countTriangles = ({ positions, index }: ModelMesh) => Math.floor((index?.length ?? positions.length / 3) / 3);

/** Calls back with normal and corners of every triangle, twelve numbers in an array that is used again. */
function visitTriangles({ meshes }: Model, visit: (numbers: Float32Array) => void): void {
  const numbers = new Float32Array(12);
  for (const mesh of meshes) {
    const { positions, index } = mesh;
    const count = countTriangles(mesh);
    for (let triangle = 0; triangle < count; triangle++) {
      for (let corner = 0; corner < 3; corner++) {
        const from = (index ? index[triangle * 3 + corner] : triangle * 3 + corner) * 3;
        for (let axis = 0; axis < 3; axis++) numbers[3 + corner * 3 + axis] = positions[from + axis];
      }
      setNormal(numbers);
      visit(numbers);
    }
  }
}

function setNormal(n: Float32Array): void {
  const ux = n[6] - n[3];
  const uy = n[7] - n[4];
  const uz = n[8] - n[5];
  const vx = n[9] - n[3];
  const vy = n[10] - n[4];
  const vz = n[11] - n[5];
  const x = uy * vz - uz * vy;
  const y = uz * vx - ux * vz;
  const z = ux * vy - uy * vx;
  const length = Math.sqrt(x * x + y * y + z * z) || 1;
  n[0] = x / length;
  n[1] = y / length;
  n[2] = z / length;
}

export function writeBinaryStl(model: Model): Bytes {
  const count = model.meshes.reduce((sum, mesh) => sum + countTriangles(mesh), 0);
  const file = new Uint8Array(HEADER + count * TRIANGLE);
  const view = new DataView(file.buffer);
  new TextEncoder().encodeInto(TITLE, file);
  view.setUint32(HEADER - 4, count, true);
  let at = HEADER;
  visitTriangles(model, (numbers) => {
    for (let place = 0; place < 12; place++) view.setFloat32(at + place * 4, numbers[place], true);
    at += TRIANGLE;
  });
  return file;
}

export function writeTextStl(model: Model, name: string): Bytes {
  const writer = new TextWriter();
  const join = (numbers: Float32Array, from: number) =>
    `${formatNumber(numbers[from])} ${formatNumber(numbers[from + 1])} ${formatNumber(numbers[from + 2])}`;
  writer.write(`solid ${name}\n`);
  visitTriangles(model, (numbers) => {
    writer.write(`facet normal ${join(numbers, 0)}\nouter loop\n`);
    for (const from of [3, 6, 9]) writer.write(`vertex ${join(numbers, from)}\n`);
    writer.write('endloop\nendfacet\n');
  });
  writer.write(`endsolid ${name}\n`);
  return writer.finish();
}
