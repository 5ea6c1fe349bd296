import { copyInSlices } from '../../base/arrays';
import { runInSlices } from '../../base/slices';
import type { EntryDescriptor, ObjectPackageEntries, ObjectPackages } from './contracts';
import { makeRecord, readTypedBytes } from './objectPackage';

const PACKAGE_VERSION = 1;
const PACKAGE_HEADER_BYTES = 8;
const PACKAGE_CHUNK_PREFIX_BYTES = 4;
const SPACE = 0x20;
/** Bytes that are handed over in one go. */
const LARGE_BLOCK = 2_000_000;

export const CONTAINER_TYPE = 'application/octet-stream';

const padded = (length: number) => Math.ceil(length / 4) * 4;
const asBytes = (...numbers: number[]) => {
  const view = new DataView(new ArrayBuffer(numbers.length * 4));
  for (const [place, number] of numbers.entries()) view.setUint32(place * 4, number, true);
  return view.buffer;
};

/** Writes the packages of an object into one file: a description as JSON, then the bytes it describes. */
export async function serializeObjectPackage(packages: ObjectPackages): Promise<Blob> {
  const present = Object.entries(packages).filter(([, one]) => one);
  const blocks = present.flatMap(([, one]) => one.buffers);
  const length = blocks.reduce((sum, block) => sum + block.byteLength, 0);
  const description = JSON.stringify(Object.fromEntries(present.map(([name, one]) => [name, one.json])));
  const text = new TextEncoder().encode(description);
  const json = new Uint8Array(padded(text.length)).fill(SPACE);
  json.set(text);
  const total = PACKAGE_HEADER_BYTES + 2 * PACKAGE_CHUNK_PREFIX_BYTES + json.length + padded(length);
  const parts: BlobPart[] = [asBytes(PACKAGE_VERSION, total, json.length), json, asBytes(padded(length))];
  for (const block of blocks) {
    if (block.byteLength <= LARGE_BLOCK) parts.push(block);
    else
      await runInSlices(block.byteLength, LARGE_BLOCK, (from, to) =>
        parts.push(new Blob([new Uint8Array(block, from, to - from)])),
      );
  }
  parts.push(new Uint8Array(padded(length) - length));
  return new Blob(parts, { type: CONTAINER_TYPE });
}

type Description = Record<string, Record<string, EntryDescriptor>>;

/** Reads the entries of all packages in a file. Entries lie at any byte, so each gets bytes of its own. */
export async function deserializeObjectFromBinary(file: ArrayBuffer): Promise<ObjectPackageEntries> {
  const view = new DataView(file);
  const jsonStart = PACKAGE_HEADER_BYTES + PACKAGE_CHUNK_PREFIX_BYTES;
  if (file.byteLength < jsonStart + PACKAGE_CHUNK_PREFIX_BYTES) {
    throw new Error(`An object package of ${file.byteLength} bytes is too short to be one.`);
  }
  const end = Math.min(view.getUint32(4, true), file.byteLength);
  const jsonEnd = jsonStart + view.getUint32(PACKAGE_HEADER_BYTES, true);
  if (jsonEnd + PACKAGE_CHUNK_PREFIX_BYTES > end) throw new Error('The description of an object package is cut off.');
  const text = new TextDecoder().decode(new Uint8Array(file, jsonStart, jsonEnd - jsonStart));
  const packages: Description = JSON.parse(text);
  const entries = makeRecord<ObjectPackageEntries[string]>();
  let block = jsonEnd + PACKAGE_CHUNK_PREFIX_BYTES;
  for (const descriptors of Object.values(packages)) {
    const start = block + PACKAGE_CHUNK_PREFIX_BYTES;
    const blockEnd = start > end ? end : Math.min(start + view.getUint32(block, true), end);
    let length = 0;
    for (const [name, descriptor] of Object.entries(descriptors)) {
      const from = Math.min(start + descriptor[2], blockEnd);
      const to = Math.max(from, Math.min(from + descriptor[1], blockEnd));
      entries[name] = readTypedBytes(descriptor[0], (await copyInSlices(new Uint8Array(file, from, to - from))).buffer);
      length += descriptor[1];
    }
    block = start + length;
  }
  return entries;
}
