import type { DrawingMode, PlainPoint } from '../contracts';

export type ArrayTypeName =
  | 'Int8Array'
  | 'Uint8Array'
  | 'Int16Array'
  | 'Uint16Array'
  | 'Int32Array'
  | 'Uint32Array'
  | 'Float32Array'
  | 'Float64Array'
  | 'ArrayBuffer';

export type PackageArray =
  Int8Array | Uint8Array | Int16Array | Uint16Array | Int32Array | Uint32Array | Float32Array | Float64Array;

export type PackageValue = PackageArray | ArrayBuffer;

/** Array type, byte length, byte offset within its package. */
export interface EntryDescriptor {
  0: ArrayTypeName;
  1: number;
  2: number;
}

/** The bytes of an entry; those of a large one are a file already. */
export type PackageBlock = ArrayBuffer | Blob;

/** One package on its way into the stored form of an object. */
export interface ObjectPackage {
  json: Record<string, EntryDescriptor>;
  buffers: PackageBlock[];
  buffersCount: number;
  buffersByteOffset: number;
  currentPackerName: string;
  createEntry(name: string, data: PackageValue | string): void;
}

/** A whole object as `serializeObjectPackage` takes it; the third name is spelled so in every stored file. */
export interface ObjectPackages {
  geometryPackage?: ObjectPackage | null;
  materialPackage?: ObjectPackage | null;
  dimensioPackage?: ObjectPackage | null;
}

/** The entries of a stored object by name, as they are read back. */
export type ObjectPackageEntries = Record<string, PackageValue>;

/** A geometry as the undo log keeps it: plain data, readable any number of times. */
export interface UndoRedoGeometryPackage {
  geometryType: number;
  verticesCount: number;
  facesCount: number;
  vertexColorsUsed: boolean;
  /** 24-bit colour of a profile, false when it has none. */
  globalColor: number | false;
  groupIndex: number;
  groupObject: string;
  prevPoint: PlainPoint | null;
  lastPoint: PlainPoint | null;
  lastSymmetricalPoint: PlainPoint | null;
  lastMode: DrawingMode | null;
  blob: Blob;
  /** Of a mesh: tells whether another holds the same. */
  fingerprint?: string;
  faceTextures?: Uint8Array;
  /** A file once the record has been in the browser's database: only a geometry that is built again needs it. */
  faceUVs?: Float32Array | Blob;
  vertices?: Float64Array;
  edges?: Uint32Array;
  edgeGroups?: Uint32Array;
  splines?: Float32Array;
  splineVertexStartCount?: Uint32Array;
  splineVertexIds?: Uint32Array;
  splineGroups?: Uint32Array;
  arcs?: Float32Array;
  arcGroups?: Uint32Array;
  storedGeometryDataForAnimations?: ArrayLike<number>;
  animations?: (string | number | boolean)[];
  immutable: boolean;
}
