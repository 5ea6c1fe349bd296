import { strToU8, zipSync } from 'fflate';
import { BoxGeometry, type BufferGeometry } from 'three';
import type { ModelMesh } from '../libs/assimp/core/model';
import { writeBinaryStl } from '../libs/assimp/core/writers/writeStl';
import { type TriangleMessage, unpackTriangles } from '../libs/native/geometry';

/** A box of 10 by 20 by 30 mm around the origin. */
export const makeBox = (): BufferGeometry => new BoxGeometry(10, 20, 30);

export const toModelMesh = ({ attributes, index }: BufferGeometry, name = 'Box'): ModelMesh => ({
  name,
  positions: attributes['position'].array as Float32Array,
  index: index ? Uint32Array.from(index.array) : undefined,
});

export const makeBoxStl = (): Uint8Array<ArrayBuffer> => writeBinaryStl({ meshes: [toModelMesh(makeBox())] });

/** Counts and measures what a geometry module answers. */
export function solidFacts(message: TriangleMessage): { faces: number; volume: number; isClosed: boolean } {
  const { index, attributes } = unpackTriangles(message);
  const p = attributes['position'].array;
  const ids = index?.array ?? [];
  const sides = new Set<string>();
  let volume = 0;
  for (let at = 0; at < ids.length; at += 3) {
    const [a, b, c] = [ids[at], ids[at + 1], ids[at + 2]];
    for (const side of [`${a} ${b}`, `${b} ${c}`, `${c} ${a}`]) sides.add(side);
    const [i, j, k] = [a * 3, b * 3, c * 3];
    volume += p[i] * (p[j + 1] * p[k + 2] - p[j + 2] * p[k + 1]) - p[i + 1] * (p[j] * p[k + 2] - p[j + 2] * p[k]);
    volume += p[i + 2] * (p[j] * p[k + 1] - p[j + 1] * p[k]);
  }
  const isClosed =
    sides.size === ids.length && [...sides].every((side) => sides.has(side.split(' ').reverse().join(' ')));
  return { faces: ids.length / 3, volume: volume / 6, isClosed };
}

const CUBE_SIDES = ['0 2 3 1', '4 5 7 6', '0 1 5 4', '2 6 7 3', '0 4 6 2', '1 3 7 5'].map((side) =>
  side.split(' ').map(Number),
);
const CUBE_POINTS = Array.from({ length: 8 }, (_, at) => [at & 1, (at >> 1) & 1, at >> 2].map((bit) => bit * 50));
const SIX_COLORS = ['ff0000', '00ff00', '0000ff', 'ffff00', '00ffff', 'ff00ff'];
const partsOf = (color: string) => [0, 2, 4].map((at) => Number.parseInt(color.slice(at, at + 2), 16) / 255);
const halves = ([a, b, c, d]: number[]) => [
  [a, b, c],
  [a, c, d],
];

function writeColoredGltf(): string {
  const numbers = new Float32Array(CUBE_POINTS.flat());
  const corners = new Uint16Array(CUBE_SIDES.flatMap((side) => halves(side).flat()));
  const data = Buffer.concat([new Uint8Array(numbers.buffer), new Uint8Array(corners.buffer)]);
  const sides = CUBE_SIDES.map((_, side) => side);
  return JSON.stringify({
    asset: { version: '2.0' },
    scenes: [{ nodes: [0] }],
    nodes: [{ mesh: 0, name: 'Dice' }],
    meshes: [{ primitives: sides.map((side) => ({ attributes: { POSITION: 0 }, indices: side + 1, material: side })) }],
    materials: SIX_COLORS.map((color) => ({ pbrMetallicRoughness: { baseColorFactor: [...partsOf(color), 1] } })),
    accessors: [
      { bufferView: 0, componentType: 5126, count: 8, type: 'VEC3', min: [0, 0, 0], max: [50, 50, 50] },
      ...sides.map((side) => ({ bufferView: 1, byteOffset: side * 12, componentType: 5123, count: 6, type: 'SCALAR' })),
    ],
    bufferViews: [
      { buffer: 0, byteLength: numbers.byteLength },
      { buffer: 0, byteOffset: numbers.byteLength, byteLength: corners.byteLength },
    ],
    buffers: [{ byteLength: data.length, uri: `data:application/octet-stream;base64,${data.toString('base64')}` }],
  });
}

function writeColored3mf(): Uint8Array {
  const points = CUBE_POINTS.map(([x, y, z]) => `<vertex x="${x}" y="${y}" z="${z}"/>`).join('');
  const triangles = CUBE_SIDES.flatMap((side, place) =>
    halves(side).map(([a, b, c]) => `<triangle v1="${a}" v2="${b}" v3="${c}" pid="1" p1="${place}"/>`),
  ).join('');
  const colors = SIX_COLORS.map((color) => `<base name="${color}" displaycolor="#${color}"/>`).join('');
  const mesh = `<mesh><vertices>${points}</vertices><triangles>${triangles}</triangles></mesh>`;
  const model = `<model><resources><basematerials id="1">${colors}</basematerials>
    <object id="2" name="Dice" pid="1" pindex="0">${mesh}</object></resources><build><item objectid="2"/></build></model>`;
  return zipSync({ '3D/3dmodel.model': strToU8(model) });
}

function writeColoredObj(nameOfSide = (_side: number) => 'Dice') {
  const points = CUBE_POINTS.map((point) => `v ${point.join(' ')}`);
  const faces = CUBE_SIDES.map(
    (side, place) => `o ${nameOfSide(place)}\nusemtl m${place}\nf ${side.map((at) => at + 1).join(' ')}`,
  );
  const looks = SIX_COLORS.map((color, place) => `newmtl m${place}\nKd ${partsOf(color).join(' ')}`);
  return [
    { name: 'Dice.obj', content: ['mtllib Dice.mtl', ...points, ...faces].join('\n') },
    { name: 'Dice.mtl', content: looks.join('\n') },
  ];
}

/** A cube of 50 mm with a material for each side. */
export const SIX_COLORED_CUBES: Record<string, () => { name: string; content: string | Uint8Array }[]> = {
  obj: writeColoredObj,
  'obj, with a name for each side': () => writeColoredObj((side) => `Dice_Fläche${side}`),
  '3mf': () => [{ name: 'Dice.3mf', content: writeColored3mf() }],
  gltf: () => [{ name: 'Dice.gltf', content: writeColoredGltf() }],
};
