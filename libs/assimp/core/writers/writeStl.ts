import { runPass } from '../../../../kernel/base/slices';
import type { Bytes } from '../../../native/messages';
import { type Matrix, type Model, type ModelMesh, placeMesh } from '../model';
import { formatNumber, TextWriter } from './textWriter';

const HEADER = 84;
const TRIANGLE = 50;
/** Must not begin with "solid", which marks text files. */
const TITLE = 'Binary STL written by Corvane';
/** Triangles that are written in one go while a page has to stay responsive. */
const SLICE = 20_000;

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

function writeHeader(file: Bytes, count: number): void {
  new TextEncoder().encodeInto(TITLE, file);
  new DataView(file.buffer).setUint32(HEADER - 4, count, true);
}

function writeFacets(file: Bytes, start: number, model: Model): void {
  const view = new DataView(file.buffer);
  let at = start;
  visitTriangles(model, (numbers) => {
    for (let place = 0; place < 12; place++) view.setFloat32(at + place * 4, numbers[place], true);
    at += TRIANGLE;
  });
}

export function writeBinaryStl(model: Model): Bytes {
  const count = model.meshes.reduce((sum, mesh) => sum + countTriangles(mesh), 0);
  const file = new Uint8Array(HEADER + count * TRIANGLE);
  writeHeader(file, count);
  writeFacets(file, HEADER, model);
  return file;
}

/** The same file while the page stays responsive, of loose triangles that are yet to be placed. */
export async function writeBinaryStlInTurns(positions: Float32Array, matrix: Matrix): Promise<Blob> {
  const count = Math.floor(positions.length / 9);
  const header = new Uint8Array(HEADER);
  writeHeader(header, count);
  const pieces = [new Blob([header])];
  await runPass(count, SLICE, (first, end) => {
    const piece = new Uint8Array((end - first) * TRIANGLE);
    const mesh = placeMesh({ name: '', positions: positions.subarray(first * 9, end * 9) }, matrix);
    writeFacets(piece, 0, { meshes: [mesh] });
    pieces.push(new Blob([piece]));
  });
  return new Blob(pieces);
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
