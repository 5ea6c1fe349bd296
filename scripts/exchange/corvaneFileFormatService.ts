import { Matrix4 } from 'three';
import { THREEkv } from '../../kernel/base/namespace';
import type { SceneObject } from '../../kernel/geometry/contracts';
import { isMesh } from '../../kernel/geometry/isMesh';
import { isCutOff } from '../../kernel/geometry/packages/container';
import type { UserMediaIds } from '../../kernel/materials/userMediaPlaces';
import { packPartFlags } from '../../kernel/scene/partTree';
import { Services } from '../core/services';
import { text } from '../core/texts';
import { encodeDataUrl } from '../storage/fileContent';
import type { LoadedObjectPackage, ObjectSerializer } from '../storage/objectSerializer';
import { describePictures, type FilePictures } from './filePictures';

/** One object of a project file. */
export interface StoredObject {
  /** Its id where it was exported. */
  uuid: string;
  geometryData: LoadedObjectPackage;
  name: string;
  matrix: Matrix4;
  /** Which of the pictures stand where in its maps. */
  userMediaIds: UserMediaIds;
  /** Which of its parts are hidden or locked. */
  partFlags?: string;
  /** Of a sketch. */
  opacity?: number;
  /** Those of the whole file. */
  pictures: FilePictures;
}

type LeaveOut = (name: string, error: unknown) => void;

/** Writes and reads project files: one JSON text that holds objects whole. */
interface CorvaneFileFormatService {
  getMeshesPackage(objects: readonly SceneObject[]): Promise<string>;
  /** Without `leaveOut` one damaged object fails the whole file. */
  getObjecsPackagesFromData(content: string, leaveOut?: LeaveOut): Promise<StoredObject[]>;
}

declare module '../core/services' {
  interface ServiceMap {
    corvaneFileFormatService: CorvaneFileFormatService;
  }
}

interface PackedMesh {
  name: string;
  /** Column by column, the place in the world. */
  matrix: number[];
  /** A data address; readers skip as many characters as its beginning has and don't look at them. */
  geometryPackage: string;
  userMediaIds?: UserMediaIds;
  partFlags?: string;
  opacity?: number;
}

interface FileContent {
  version?: number;
  packedMeshes?: Record<string, PackedMesh>;
  pictures?: FilePictures;
}

const PREFIX = 'data:application/octet-stream;base64,';
/** Browsers allow texts of some 2^29 characters. */
const LONGEST_TEXT = 500_000_000;

function isPackedMesh(entry: unknown): boolean {
  const { name, matrix, geometryPackage }: Record<string, unknown> = Object(entry);
  const hasPlace = Array.isArray(matrix) && matrix.every(Number.isFinite);
  return hasPlace && typeof name === 'string' && typeof geometryPackage === 'string';
}

/** What neither the geometry nor the materials hold; nothing while it is as usual. */
function describeStates(object: SceneObject): Pick<PackedMesh, 'partFlags' | 'opacity'> {
  const partFlags = packPartFlags(object.geometry._groupObject);
  const opacity = isMesh(object) ? 1 : object.getOpacity();
  return { ...(partFlags && { partFlags }), ...(opacity < 1 && { opacity }) };
}

function isPicture(entry: unknown): boolean {
  return typeof entry === 'string' && entry.startsWith('data:');
}

function parseFile(content: string): FileContent {
  try {
    return Object(JSON.parse(content));
  } catch (cause) {
    throw new Error(text('import/damaged'), { cause });
  }
}

/** The browser decodes the address itself, which is much quicker than a loop over its characters. */
async function decodePackage(address: string): Promise<Blob> {
  const response = await fetch(PREFIX + address.slice(PREFIX.length));
  const bytes = await response.arrayBuffer();
  if (isCutOff(bytes)) throw new Error('An object package breaks off.');
  return new Blob([bytes], { type: 'application/octet-stream' });
}

/** A project file while it is written or read. */
export class PackedMeshesDocument {
  static readonly CURRENT_FORMAT_VERSION = 1;

  readonly #serializer: ObjectSerializer;
  readonly #packedMeshes: Record<string, PackedMesh> = {};
  readonly #pictures: FilePictures = {};

  constructor(serializer: ObjectSerializer) {
    this.#serializer = serializer;
  }

  async pack(objects: readonly SceneObject[]): Promise<void> {
    const packages = await Promise.all(objects.map((object) => this.#serialize(object)));
    const described = objects.map(describePictures);
    for (const { pictures } of described) Object.assign(this.#pictures, pictures);
    const pictureLength = Object.values(this.#pictures).reduce((sum, picture) => sum + picture.length, 0);
    const length = packages.reduce((sum, { size }) => sum + (size * 4) / 3, pictureLength);
    if (length > LONGEST_TEXT) throw new Error('The objects are too large for a project file. Export fewer at once.');
    await Promise.all(
      objects.map(async (object, place) => {
        const { uuid, name, matrixWorld } = object;
        const geometryPackage = await encodeDataUrl(packages[place]);
        const { ids } = described[place];
        const look = { ...describeStates(object), ...(Object.keys(ids).length > 0 && { userMediaIds: ids }) };
        this.#packedMeshes[uuid] = { name, matrix: matrixWorld.toArray(), geometryPackage, ...look };
      }),
    );
  }

  getDataPackage(): string {
    const pictured = Object.keys(this.#pictures).length > 0 && { pictures: this.#pictures };
    const version = PackedMeshesDocument.CURRENT_FORMAT_VERSION;
    return JSON.stringify({ version, packedMeshes: this.#packedMeshes, ...pictured });
  }

  unpack(content: string, leaveOut?: LeaveOut): Promise<StoredObject[]> {
    const { version, packedMeshes, pictures } = parseFile(content);
    if ((version || 0) !== PackedMeshesDocument.CURRENT_FORMAT_VERSION) {
      throw new Error('Unknown Corvane file structure version');
    }
    if (!packedMeshes || !Object.values(packedMeshes).every(isPackedMesh)) {
      throw new Error('The project file is damaged: an object lacks its name, its place or its geometry.');
    }
    const whole = Object.entries(Object(pictures)).filter(([, picture]) => isPicture(picture));
    return this.unpackV1(packedMeshes, leaveOut, Object.fromEntries(whole) as FilePictures);
  }

  async unpackV1(
    packedMeshes: Record<string, PackedMesh>,
    leaveOut?: LeaveOut,
    pictures: FilePictures = {},
  ): Promise<StoredObject[]> {
    const unpacked = Object.entries(packedMeshes).map(([uuid, packed]) =>
      this.#unpackOne(uuid, packed, pictures).catch((cause: unknown) => {
        if (!leaveOut) throw new Error(text('import/damaged'), { cause });
        leaveOut(packed.name, cause);
        return [];
      }),
    );
    return (await Promise.all(unpacked)).flat();
  }

  async #unpackOne(uuid: string, packed: PackedMesh, pictures: FilePictures): Promise<StoredObject> {
    const { name, matrix, geometryPackage, userMediaIds = {}, partFlags, opacity } = packed;
    const elements = new Matrix4().toArray();
    for (const [place, value] of matrix.slice(0, 16).entries()) elements[place] = value;
    const geometryData = await this.#serializer.deserializeObjectPackage(await decodePackage(geometryPackage));
    if (!geometryData) throw new Error(`The project file holds no geometry for "${name}".`);
    const matrixInWorld = new Matrix4().fromArray(elements);
    return { uuid, geometryData, name, matrix: matrixInWorld, userMediaIds, partFlags, opacity, pictures };
  }

  async #serialize(object: SceneObject): Promise<Blob> {
    object.updateMatrixWorld();
    return this.#serializer.serializeObjectPackage(await THREEkv.GeometryUtils.extractGeometryData(object));
  }
}

Services.addFactory('corvaneFileFormatService', [
  'objectSerializer',
  (serializer) => ({
    async getMeshesPackage(objects) {
      const document = new PackedMeshesDocument(serializer);
      await document.pack(objects);
      return document.getDataPackage();
    },
    getObjecsPackagesFromData: (content, leaveOut) => new PackedMeshesDocument(serializer).unpack(content, leaveOut),
  }),
]);
