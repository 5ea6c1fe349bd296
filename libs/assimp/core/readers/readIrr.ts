/*
 * Turns XML meshes and scenes into models whose depth is mirrored. A mesh file gives one mesh for
 * each buffer element found in its tree. A scene is walked node by node, its model files come in
 * through the callback, and each of their meshes is placed by the product of all the places above
 * it.
 */
import type { Bytes } from '../../../native/messages';
import { type Companions, fileNameOf } from '../companions';
import {
  GREY,
  IDENTITY,
  type Matrix,
  type Model,
  type ModelMaterial,
  type ModelMesh,
  multiply,
  placeMesh,
} from '../model';
import { readText } from '../textForm';
import { descend, findChildren, parseXml, type XmlElement } from '../xml';
import { readPicture } from './readMtl';

/** These files count depth away from the viewer. */
const MIRROR: Matrix = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, -1, 0, 0, 0, 0, 1];
const DEGREE = Math.PI / 180;

const readWords = (text: string) => text.split(/[\s,]+/).filter(Boolean);

/** The value of a named attribute, whatever its type. */
const attributeOf = (parent: XmlElement | undefined, name: string): string | undefined =>
  [...(parent ? descend(parent) : [])].find(({ attributes }) => attributes['name'] === name)?.attributes['value'];

function readMaterial(buffer: XmlElement, companions: Companions): ModelMaterial | undefined {
  const [material] = findChildren(buffer, 'material');
  if (!material) return undefined;
  // Without the attribute the empty text parses to NaN, which later selects grey.
  const diffuse = Number.parseInt(attributeOf(material, 'Diffuse') ?? '', 16);
  const texture = attributeOf(material, 'Texture1');
  // The top byte of the eight digits is skipped: ffff8000 gives 255, 128 and 0, so 1, about 0.5
  // and 0.
  const channels = [16, 8, 0].map((shift) => ((diffuse >> shift) & 255) / 255);
  return {
    name: '',
    color: Number.isNaN(diffuse) ? GREY : [channels[0], channels[1], channels[2]],
    map: texture ? readPicture(companions, texture) : undefined,
  };
}

function readBuffer(buffer: XmlElement, companions: Companions, name: string): ModelMesh {
  const [vertices] = findChildren(buffer, 'vertices');
  const [indices] = findChildren(buffer, 'indices');
  // A point needs nine values: 0 to 2 are its position, 3 to 5 its normal, 7 and 8 its texture
  // point. Value 6 is not used.
  const lines = (vertices?.text ?? '')
    .split('\n')
    .map(readWords)
    .filter(({ length }) => length >= 9);
  const index = Uint32Array.from(readWords(indices?.text ?? ''), Number);
  // A negative corner is caught as well, since -1 wraps to 4294967295 in unsigned numbers.
  if (index.some((corner) => corner >= lines.length)) throw new Error('The file names points that it does not hold.');
  return {
    name,
    positions: Float32Array.from(lines.flatMap((line) => line.slice(0, 3).map(Number))),
    normals: Float32Array.from(lines.flatMap((line) => line.slice(3, 6).map(Number))),
    uvs: Float32Array.from(lines.flatMap((line) => line.slice(7, 9).map(Number))),
    index,
    material: readMaterial(buffer, companions),
  };
}

export function readIrrMesh(bytes: Bytes, companions: Companions, name: string): Model {
  const root = parseXml(readText(bytes));
  const buffers = [...descend(root)].filter((element) => element.name === 'buffer');
  return { meshes: buffers.map((buffer) => placeMesh(readBuffer(buffer, companions, name), MIRROR)) };
}

/** Turned about x, then y, then z, in degrees. */
function turning([x = 0, y = 0, z = 0]: number[]): Matrix {
  const [sx, cx, sy, cy, sz, cz] = [x, y, z].flatMap((angle) => [Math.sin(angle * DEGREE), Math.cos(angle * DEGREE)]);
  // Each group of four is where one axis goes. With z at 90 the first is about 0, 1, 0, 0: x turns
  // into y.
  return [
    [cy * cz, cy * sz, -sy, 0],
    [sx * sy * cz - cx * sz, sx * sy * sz + cx * cz, sx * cy, 0],
    [cx * sy * cz + sx * sz, cx * sy * sz - sx * cz, cx * cy, 0],
    [0, 0, 0, 1],
  ].flat();
}

/**
 * A value that is absent or has not exactly three numbers falls back to no shift, no turn or a
 * scale of 1.
 */
function readPlace(attributes: XmlElement | undefined): Matrix {
  const read = (name: string, otherwise: number) => {
    const numbers = readWords(attributeOf(attributes, name) ?? '').map(Number);
    return numbers.length === 3 ? numbers : [otherwise, otherwise, otherwise];
  };
  const [[x, y, z], [sx, sy, sz]] = [read('Position', 0), read('Scale', 1)];
  const scaled = multiply(turning(read('Rotation', 0)), [sx, 0, 0, 0, 0, sy, 0, 0, 0, 0, sz, 0, 0, 0, 0, 1]);
  // The shift replaces the last four numbers after the product, so neither scale nor turn changes
  // it.
  return [...scaled.slice(0, 12), x, y, z, 1];
}

/** A scene names the files of its models; `readFile` reads one of them. */
export async function readIrrScene(
  bytes: Bytes,
  companions: Companions,
  readFile: (name: string) => Promise<Model>,
): Promise<Model> {
  const meshes: ModelMesh[] = [];
  // Each step is awaited before the next, so meshes keep the order of the scene, a node's own
  // before those of its children.
  async function visit(element: XmlElement, parent: Matrix): Promise<void> {
    for (const node of findChildren(element, 'node')) {
      const [attributes] = findChildren(node, 'attributes');
      const place = multiply(parent, readPlace(attributes));
      const file = companions.ask(attributeOf(attributes, 'Mesh') ?? '');
      // The model is mirrored into our space already: its place has to be as well.
      const matrix = multiply(MIRROR, multiply(place, MIRROR));
      // A node without a file adds no mesh, but its children are still visited with its place.
      for (const mesh of file ? (await readFile(file.name)).meshes : []) {
        const name = attributeOf(attributes, 'Name') || mesh.name || fileNameOf(file?.name ?? '');
        meshes.push(placeMesh({ ...mesh, name }, matrix));
      }
      // Children get the place before mirroring, because the mirror is applied once around the
      // whole product.
      await visit(node, place);
    }
  }
  for (const root of findChildren(parseXml(readText(bytes)), 'irr_scene')) await visit(root, IDENTITY);
  return { meshes };
}
