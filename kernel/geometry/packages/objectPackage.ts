import { THREEkv } from '../../base/namespace';
import { NUMBER_ARRAYS } from '../../base/numberArrays';
import type {
  ArrayTypeName,
  EntryDescriptor,
  ObjectPackage as ObjectPackageContract,
  ObjectPackageEntries,
  PackageArray,
  PackageBlock,
  PackageValue,
} from './contracts';

/** A record whose names come from a file: one without a prototype cannot be tricked. */
export const makeRecord = <Value>(): Record<string, Value> => Object.create(null);

/** Makes an array of the type that a package names, over bytes that nobody else holds. */
export function readTypedBytes(type: string, bytes: ArrayBuffer): PackageValue {
  if (type === 'ArrayBuffer') return bytes;
  if (!Object.hasOwn(NUMBER_ARRAYS, type)) throw new Error(`Unknown array type in an object package: ${type}`);
  const Numbers = NUMBER_ARRAYS[type as keyof typeof NUMBER_ARRAYS];
  if (bytes.byteLength % Numbers.BYTES_PER_ELEMENT !== 0) {
    throw new Error(`An entry of type ${type} in an object package has ${bytes.byteLength} bytes.`);
  }
  return new Numbers(bytes);
}

/** Answers the block of a package that keeps these bytes; `place` is its place among the blocks. */
export type TakeBytes = (bytes: Uint8Array<ArrayBuffer>, place: number) => PackageBlock;

export const copyBytes: TakeBytes = (bytes) => bytes.slice().buffer;

/** One package of named arrays and texts, while it is written. Block 0 is kept for its size. */
export class ObjectPackage implements ObjectPackageContract {
  json = makeRecord<EntryDescriptor>();
  buffers: PackageBlock[] = [];
  buffersCount = 0;
  buffersByteOffset = 0;
  currentPackerName = '';
  readonly #takeBytes: TakeBytes;

  constructor(takeBytes = copyBytes) {
    this.#takeBytes = takeBytes;
  }

  createEntry(name: string, data: PackageValue | string): void {
    const array = typeof data === 'string' ? new TextEncoder().encode(data) : data;
    const isNumbers = typeof data !== 'string' && ArrayBuffer.isView(data);
    const type: ArrayTypeName = isNumbers ? (data[Symbol.toStringTag] as ArrayTypeName) : 'ArrayBuffer';
    const bytes = bytesOf(array);
    this.json[name] = { 0: type, 1: bytes.byteLength, 2: this.buffersByteOffset };
    this.buffers.push(this.#takeBytes(bytes, this.buffers.length));
    this.buffersCount = this.buffers.length;
    this.buffersByteOffset += bytes.byteLength;
  }
}

/** Arrays of geometries never share their memory with other threads. */
const bytesOf = (array: PackageValue) =>
  ArrayBuffer.isView(array)
    ? new Uint8Array(array.buffer as ArrayBuffer, array.byteOffset, array.byteLength)
    : new Uint8Array(array);

/** What older programs stored: the same names, their values as lists or texts. */
export interface OldObjectPackage extends ObjectPackage {
  packageStructureVersion: number;
  packerName?: string;
  geometryType: number;
  [name: string]: unknown;
}

export type LoadedObjectPackage = ObjectPackageEntries | ObjectPackageContract;

const memberOf = (source: LoadedObjectPackage, name: string): unknown => (source as Record<string, unknown>)[name];

/** A list of numbers, in whatever form the package holds it. */
export function readNumbers(source: LoadedObjectPackage, name: string): ArrayLike<number> | undefined {
  const value = memberOf(source, name);
  if (Array.isArray(value)) return value.map(Number);
  if (value instanceof ArrayBuffer || typeof value !== 'object' || value === null) return undefined;
  if (ArrayBuffer.isView(value)) return value as PackageArray;
  // Typed arrays that went through JSON are records of numbered members.
  return Object.values(value).map(Number);
}

export interface NumberArrayClass<Kind> {
  new (length: number): Kind;
  from(values: ArrayLike<number>): Kind;
}

/** A list as the wanted kind of array: the package's own array where it is of that kind. */
export function takeNumbers<Kind extends PackageArray>(
  source: LoadedObjectPackage,
  name: string,
  Numbers: NumberArrayClass<Kind>,
): Kind | undefined {
  const values = readNumbers(source, name);
  return values && (values instanceof Numbers ? values : Numbers.from(values));
}

/** The same package with arrays of its own. */
export function copyArrays(source: LoadedObjectPackage): LoadedObjectPackage {
  const copied = makeRecord<unknown>();
  for (const [name, value] of Object.entries(source)) {
    copied[name] = ArrayBuffer.isView(value) ? (value as PackageArray).slice() : value;
  }
  return copied as LoadedObjectPackage;
}

export function readNumber(source: LoadedObjectPackage, name: string): number | undefined {
  const value = memberOf(source, name);
  const number = typeof value === 'string' && value !== '' ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined;
}

export function readText(source: LoadedObjectPackage, name: string): string | undefined {
  const value = memberOf(source, name);
  if (typeof value === 'string') return value;
  if (Array.isArray(value)) return value.join(',');
  return value instanceof ArrayBuffer ? new TextDecoder().decode(value) : undefined;
}

export function readBytes(source: LoadedObjectPackage, name: string): Uint8Array | undefined {
  const value = memberOf(source, name);
  return value instanceof ArrayBuffer ? new Uint8Array(value) : undefined;
}

declare module '../../base/namespace' {
  interface KernelMembers {
    ObjectPackage: typeof ObjectPackage;
  }
}

THREEkv.ObjectPackage = ObjectPackage;
