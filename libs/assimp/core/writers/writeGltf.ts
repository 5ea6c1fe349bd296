/*
 * Writes a model as glTF, either binary or as JSON with the data inside. GltfWriter grows two
 * things side by side: the JSON document, whose entries refer to each other by their place in a
 * list, and the binary parts, whose padded lengths give the byte offsets. Meshes are added first,
 * then finish closes the document once. The exported functions differ in how they join the parts:
 * at once, in slices with pauses, or as base64 in a data URI.
 */
import { runPass } from '../../../../kernel/base/slices';
import type { Bytes } from '../../../native/messages';
import { type GltfDocument, type GltfMaterial, joinBinaryGltf, openGltfFile, padTo4 } from '../gltfFile';
import {
  convertColors,
  intoLinear,
  type Matrix,
  type Model,
  type ModelMaterial,
  type ModelMesh,
  type Picture,
  type Rgb,
} from '../model';
import type { ColorForm } from '../readers/readGltf';

/**
 * Component types and buffer targets use the numbers known from WebGL.
 */
const FLOAT = 5126;
const UNSIGNED_INT = 5125;
const ARRAY_BUFFER = 34962;
const ELEMENT_ARRAY_BUFFER = 34963;
/** Bytes that are copied in one go while a page has to stay responsive. */
const SLICE = 2_000_000;

/** Puts one value into a list of the document; answers its place there. */
function add<Value>(list: Value[], value: Value): number {
  list.push(value);
  return list.length - 1;
}

/**
 * Gives the bounds that glTF demands for positions. It expects at least one point, since with none
 * the starting infinities would remain.
 */
function findExtremes(positions: Float32Array): { min: number[]; max: number[] } {
  const min = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
  const max = min.map((value) => -value);
  for (let at = 0; at < positions.length; at++) {
    const axis = at % 3;
    if (positions[at] < min[axis]) min[axis] = positions[at];
    if (positions[at] > max[axis]) max[axis] = positions[at];
  }
  return { min, max };
}

class GltfWriter {
  /**
   * Entries are only appended, never moved or removed, because their places serve as references.
   */
  readonly document = {
    asset: { version: '2.0', generator: 'Corvane' },
    scene: 0,
    scenes: [{ nodes: [] as number[] }],
    nodes: [] as NonNullable<GltfDocument['nodes']>,
    meshes: [] as NonNullable<GltfDocument['meshes']>,
    materials: [] as GltfMaterial[],
    textures: [] as NonNullable<GltfDocument['textures']>,
    images: [] as NonNullable<GltfDocument['images']>,
    samplers: [{ wrapS: 10497, wrapT: 10497 }],
    accessors: [] as NonNullable<GltfDocument['accessors']>,
    bufferViews: [] as NonNullable<GltfDocument['bufferViews']>,
    buffers: [] as NonNullable<GltfDocument['buffers']>,
  };
  /**
   * The parts are kept without padding, while length counts each one rounded up to a multiple of
   * 4. Whoever joins them has to leave the same gaps.
   */
  readonly parts: Uint8Array[] = [];
  length = 0;
  readonly #colors: ColorForm;
  readonly #materials = new Map<ModelMaterial, number>();
  readonly #textures = new Map<Picture, number>();

  constructor(colors: ColorForm) {
    this.#colors = colors;
  }

  /**
   * The view shares memory with the data instead of copying it, so an array must not change
   * between being added and being joined. A part of 5 bytes is recorded with byteLength 5 but
   * moves the next offset on by 8, which keeps 4-byte numbers aligned.
   */
  #addView(data: ArrayBufferView, target?: number): number {
    const bytes = new Uint8Array(data.buffer, data.byteOffset, data.byteLength);
    const byteOffset = this.length;
    this.parts.push(bytes);
    this.length += (bytes.length + 3) & ~3;
    return add(this.document.bufferViews, {
      buffer: 0,
      byteOffset,
      byteLength: bytes.length,
      ...(target && { target }),
    });
  }

  /**
   * The count is in points, not in numbers: 12 numbers make 4 points as VEC3 and 6 as VEC2.
   */
  #addNumbers(numbers: Float32Array, type: 'VEC2' | 'VEC3', extremes?: { min: number[]; max: number[] }): number {
    const bufferView = this.#addView(numbers, ARRAY_BUFFER);
    const count = numbers.length / (type === 'VEC2' ? 2 : 3);
    return add(this.document.accessors, { bufferView, componentType: FLOAT, count, type, ...extremes });
  }

  /**
   * A picture without a MIME type is left out, since an image inside a buffer view must state one.
   * The comparison with undefined matters because 0 is a valid place.
   */
  #addTexture(picture: Picture | undefined): { index: number } | undefined {
    if (!picture?.mimeType) return undefined;
    let index = this.#textures.get(picture);
    if (index === undefined) {
      const { name, mimeType, bytes } = picture;
      const source = add(this.document.images, { name, mimeType, bufferView: this.#addView(bytes) });
      index = add(this.document.textures, { source, sampler: 0 });
      this.#textures.set(picture, index);
    }
    return { index };
  }

  #addMaterial(material: ModelMaterial): number {
    const known = this.#materials.get(material);
    if (known !== undefined) return known;
    const { name, color, emissive, opacity = 1, bumpScale } = material;
    // Colours are converted for 'linear' and pass unchanged for 'stored'. Opacity is no colour and
    // is appended as it is.
    const toFile = (rgb: Rgb) => [...(this.#colors === 'linear' ? intoLinear(rgb) : rgb)];
    const baseColorTexture = this.#addTexture(material.map);
    const bumpTexture = this.#addTexture(material.bumpMap);
    // Emissive parts are cut at 1, the upper limit of the format. A picture alone already asks for
    // BLEND, as it may hold alpha, unless the material says to ignore that. Fields left undefined
    // vanish when the document becomes JSON.
    const definition: GltfMaterial = {
      name,
      pbrMetallicRoughness: {
        baseColorFactor: [...toFile(color), opacity],
        ...(baseColorTexture && { baseColorTexture }),
        metallicFactor: 0,
        roughnessFactor: 0.8,
      },
      normalTexture: this.#addTexture(material.normalMap),
      emissiveTexture: this.#addTexture(material.emissiveMap),
      emissiveFactor: emissive && toFile(emissive).map((value) => Math.min(1, value)),
      alphaMode: opacity < 1 || (material.map && !material.ignoresAlpha) ? 'BLEND' : undefined,
      extensions: bumpTexture && { EXT_materials_bump: { bumpTexture, bumpFactor: bumpScale } },
    };
    const id = add(this.document.materials, definition);
    this.#materials.set(material, id);
    return id;
  }

  /** With a matrix it is the reader who places the mesh. */
  addMesh({ name, positions, normals, uvs, colors, index, material }: ModelMesh, matrix?: Matrix): void {
    // Texture points go out unflipped, unlike in the writers that turn v round: glTF counts v
    // downwards, as the model does.
    const attributes: Record<string, number> = {
      POSITION: this.#addNumbers(positions, 'VEC3', findExtremes(positions)),
    };
    if (normals) attributes['NORMAL'] = this.#addNumbers(normals, 'VEC3');
    if (uvs) attributes['TEXCOORD_0'] = this.#addNumbers(uvs, 'VEC2');
    if (colors) {
      // The conversion gets a copy, so the colours of the mesh itself stay untouched.
      const written = this.#colors === 'linear' ? convertColors(colors.slice(), intoLinear) : colors;
      attributes['COLOR_0'] = this.#addNumbers(written, 'VEC3');
    }
    // Without an index no accessor is made, and the corners are then taken in the order of the
    // positions.
    const indices =
      index &&
      add(this.document.accessors, {
        bufferView: this.#addView(index, ELEMENT_ARRAY_BUFFER),
        componentType: UNSIGNED_INT,
        count: index.length,
        type: 'SCALAR',
      });
    const primitive = { attributes, indices, material: material && this.#addMaterial(material) };
    const mesh = add(this.document.meshes, { name, primitives: [primitive] });
    // Every mesh gets a node of its own, entered directly in the scene. The matrix is spread into
    // a plain list for the JSON.
    this.document.scenes[0].nodes.push(
      add(this.document.nodes, { name, mesh, ...(matrix && { matrix: [...matrix] }) }),
    );
  }

  /** The format allows no empty lists. */
  finish(uri?: string): GltfDocument {
    // To be called once, after the last mesh: the byte length is fixed here, and a second call
    // would add a second buffer. A buffer without a URI stands for the binary chunk of the same
    // file.
    this.document.buffers.push({ byteLength: this.length, ...(uri && { uri }) });
    const hasBumps = this.document.materials.some(({ extensions }) => extensions);
    const { asset, samplers, ...lists } = this.document;
    // The scene number is no list and has to pass the filter. Samplers are held back beforehand,
    // because their list is never empty but is of use only with textures.
    const filled = Object.entries(lists).filter(([, value]) => !Array.isArray(value) || value.length > 0);
    return {
      asset,
      ...(Object.fromEntries(filled) as Partial<typeof lists>),
      ...(this.document.textures.length > 0 && { samplers }),
      ...(hasBumps && { extensionsUsed: ['EXT_materials_bump'] }),
    };
  }
}

function build(model: Model, colors: ColorForm): GltfWriter {
  const writer = new GltfWriter(colors);
  for (const mesh of model.meshes) writer.addMesh(mesh);
  return writer;
}

export function writeGlb(model: Model, colors: ColorForm = 'linear'): Bytes {
  const writer = build(model, colors);
  return joinBinaryGltf(writer.finish(), writer.parts, writer.length);
}

/** The same while the page stays responsive, of meshes that are yet to be placed. */
export async function writeGlbInTurns(meshes: readonly [mesh: ModelMesh, matrix: Matrix][]): Promise<Bytes> {
  const writer = new GltfWriter('stored');
  for (const [mesh, matrix] of meshes) writer.addMesh(mesh, matrix);
  // The document must be finished before a byte is copied, since its size decides where the data
  // starts.
  const { file, start } = openGltfFile(writer.finish(), writer.length);
  let at = start;
  for (const part of writer.parts) {
    // The bounds count within the part, so the place in the file is at + from. Waiting for each
    // part keeps at unchanged while its slices are copied.
    await runPass(part.length, SLICE, (from, to) => file.set(part.subarray(from, to), at + from));
    at += padTo4(part.length);
  }
  return file;
}

/** Base64 of the parts as if they lay one behind the other, each at a multiple of 4. */
function encodeParts(parts: readonly Uint8Array[], length: number): string {
  // A new array is filled with zeros, so the gaps between the parts need no writing.
  const joined = new Uint8Array(length);
  let at = 0;
  for (const part of parts) {
    joined.set(part, at);
    at += (part.length + 3) & ~3;
  }
  const pieces: string[] = [];
  // A multiple of 3, so that only the last piece needs padding.
  const size = 0x6000;
  // Each full piece turns 24576 bytes into 32768 characters without padding, so the pieces can
  // simply be joined. Short pieces also keep the number of arguments to fromCharCode within what
  // engines accept.
  for (let from = 0; from < length; from += size) {
    pieces.push(btoa(String.fromCharCode(...joined.subarray(from, from + size))));
  }
  return pieces.join('');
}

/** One file with everything inside. */
export function writeGltf(model: Model): Bytes {
  const writer = build(model, 'linear');
  // The parts are encoded before finish, which needs the complete URI for the buffer.
  const data = encodeParts(writer.parts, writer.length);
  const document = writer.finish(`data:application/octet-stream;base64,${data}`);
  return new TextEncoder().encode(JSON.stringify(document));
}
