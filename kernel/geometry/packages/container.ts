import { copyInSlices, splitIntoBlobs } from '../../base/arrays';
import type { FileContent } from '../../base/fileBytes';
import type { EntryDescriptor, ObjectPackageEntries, ObjectPackages, PackageBlock } from './contracts';
import { makeRecord, readTypedBytes } from './objectPackage';

const PACKAGE_VERSION = 1;
const PACKAGE_HEADER_BYTES = 8;
const PACKAGE_CHUNK_PREFIX_BYTES = 4;
const SPACE = 0x20;
/** Bytes that are handed over in one go. */
export const LARGE_BLOCK = 2_000_000;
/** Of larger values the browser's database makes Blobs itself. */
const SMALL_FILE = 60_000;

export const CONTAINER_TYPE = 'application/octet-stream';

const padded = (length: number) => Math.ceil(length / 4) * 4;
const asBytes = (...numbers: number[]) => {
  const view = new DataView(new ArrayBuffer(numbers.length * 4));
  for (const [place, number] of numbers.entries()) view.setUint32(place * 4, number, true);
  return view.buffer;
};

const sizeOf = (block: PackageBlock) => (block instanceof Blob ? block.size : block.byteLength);

/** An object's file: a description as JSON, then the bytes it describes. */
async function listParts(packages: ObjectPackages): Promise<BlobPart[]> {
  const present = Object.entries(packages).filter(([, one]) => one);
  const blocks = present.flatMap(([, one]) => one.buffers);
  const length = blocks.reduce((sum, block) => sum + sizeOf(block), 0);
  const description = JSON.stringify(Object.fromEntries(present.map(([name, one]) => [name, one.json])));
  const text = new TextEncoder().encode(description);
  const json = new Uint8Array(padded(text.length)).fill(SPACE);
  json.set(text);
  const total = PACKAGE_HEADER_BYTES + 2 * PACKAGE_CHUNK_PREFIX_BYTES + json.length + padded(length);
  const parts: BlobPart[] = [asBytes(PACKAGE_VERSION, total, json.length), json, asBytes(padded(length))];
  for (const block of blocks) {
    const isWhole = block instanceof Blob || block.byteLength <= LARGE_BLOCK;
    parts.push(...(isWhole ? [block] : await splitIntoBlobs(new Uint8Array(block))));
  }
  parts.push(new Uint8Array(padded(length) - length));
  return parts;
}

/** Writes the packages of an object into one file. */
export async function serializeObjectPackage(packages: ObjectPackages): Promise<Blob> {
  return new Blob(await listParts(packages), { type: CONTAINER_TYPE });
}

/** The same file, as plain bytes where it is small. */
export async function packObjectFile(packages: ObjectPackages): Promise<FileContent> {
  const parts = await listParts(packages);
  const arrays = parts.map((part) => (part instanceof ArrayBuffer ? new Uint8Array(part) : part));
  const size = arrays.reduce(
    (sum, part) => sum + (part instanceof Uint8Array ? part.length : Number.POSITIVE_INFINITY),
    0,
  );
  if (size > SMALL_FILE) return new Blob(parts, { type: CONTAINER_TYPE });
  const bytes = new Uint8Array(size);
  let end = 0;
  for (const part of arrays) {
    if (!(part instanceof Uint8Array)) continue;
    bytes.set(part, end);
    end += part.length;
  }
  return { bytes, type: CONTAINER_TYPE, size };
}

type Description = Record<string, Record<string, EntryDescriptor>>;

export interface ByteSource {
  size: number;
  /** Bytes that nobody else holds: entries lie at any place, and arrays may not. */
  read(from: number, to: number): Promise<ArrayBuffer>;
}

const sourceOfBytes = (bytes: Uint8Array<ArrayBuffer>): ByteSource => ({
  size: bytes.length,
  read: async (from, to) =>
    to - from <= LARGE_BLOCK ? bytes.slice(from, to).buffer : (await copyInSlices(bytes.subarray(from, to))).buffer,
});

/** Large files are read entry by entry, so that they are never whole in the memory beside their entries. */
export async function sourceOf(file: Uint8Array<ArrayBuffer> | ArrayBuffer | Blob): Promise<ByteSource> {
  if (file instanceof Uint8Array) return sourceOfBytes(file);
  if (!(file instanceof Blob)) return sourceOfBytes(new Uint8Array(file));
  if (file.size <= LARGE_BLOCK) return sourceOfBytes(new Uint8Array(await file.arrayBuffer()));
  return { size: file.size, read: (from, to) => file.slice(from, to).arrayBuffer() };
}

/** Reads the entries of all packages in a file. */
export async function deserializeObjectFromBinary(
  file: Uint8Array<ArrayBuffer> | ArrayBuffer | Blob,
): Promise<ObjectPackageEntries> {
  const source = await sourceOf(file);
  const jsonStart = PACKAGE_HEADER_BYTES + PACKAGE_CHUNK_PREFIX_BYTES;
  if (source.size < jsonStart + PACKAGE_CHUNK_PREFIX_BYTES) {
    throw new Error(`An object package of ${source.size} bytes is too short to be one.`);
  }
  const readNumber = async (at: number) => new DataView(await source.read(at, at + 4)).getUint32(0, true);
  const end = Math.min(await readNumber(4), source.size);
  const jsonEnd = jsonStart + (await readNumber(PACKAGE_HEADER_BYTES));
  if (jsonEnd + PACKAGE_CHUNK_PREFIX_BYTES > end) throw new Error('The description of an object package is cut off.');
  const packages: Description = JSON.parse(new TextDecoder().decode(await source.read(jsonStart, jsonEnd)));
  const entries = makeRecord<ObjectPackageEntries[string]>();
  let block = jsonEnd + PACKAGE_CHUNK_PREFIX_BYTES;
  let bytesLeft = end - block;
  for (const descriptors of Object.values(packages)) {
    const start = block + PACKAGE_CHUNK_PREFIX_BYTES;
    const blockEnd = start > end ? end : Math.min(start + (await readNumber(block)), end);
    let length = 0;
    for (const [name, descriptor] of Object.entries(descriptors)) {
      const from = Math.min(start + descriptor[2], blockEnd);
      const to = Math.max(from, Math.min(from + descriptor[1], blockEnd));
      // Entries that share their bytes could make a small file fill the memory.
      bytesLeft -= to - from;
      if (bytesLeft < 0) throw new Error('The entries of an object package overlap.');
      entries[name] = readTypedBytes(descriptor[0], await source.read(from, to));
      length += descriptor[1];
    }
    block = start + length;
  }
  return entries;
}

/** Whether the package holds fewer bytes than its head says. Reading it would give what is left, without a word. */
export const isCutOff = (file: ArrayBuffer): boolean =>
  file.byteLength < PACKAGE_HEADER_BYTES || new DataView(file).getUint32(4, true) > file.byteLength;
