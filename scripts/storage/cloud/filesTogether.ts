import type { FileBytes, FileContent } from '../../../kernel/base/fileBytes';
import { isRecord } from '../../../kernel/base/isRecord';

/** A file of an item, as the service names it. */
export interface NamedFile {
  relation: string;
  tag: string;
  content: FileContent;
}

const LENGTH_BYTES = 4;

const bytesOf = async (content: FileContent) =>
  content instanceof Blob ? new Uint8Array(await content.arrayBuffer()) : content.bytes;

/**
 * Many small files in one body, since a request takes longer than such a file: how many bytes their list has (a number
 * of four bytes, the lowest first), the list as JSON, and the files one after the other.
 */
export async function joinFiles(files: readonly NamedFile[]): Promise<FileBytes> {
  const contents = await Promise.all(files.map(({ content }) => bytesOf(content)));
  const list = files.map(({ relation, tag, content: { type, size } }) => ({ relation, tag, type, size }));
  const text = new TextEncoder().encode(JSON.stringify(list));
  const length = new Uint8Array(LENGTH_BYTES);
  new DataView(length.buffer).setUint32(0, text.length, true);
  const parts = [length, text, ...contents];
  const bytes = new Uint8Array(parts.reduce((sum, part) => sum + part.length, 0));
  let at = 0;
  for (const part of parts) {
    bytes.set(part, at);
    at += part.length;
  }
  return { bytes, type: 'application/octet-stream', size: bytes.length };
}

/** The files of such a body by their tags. */
export function splitFiles(body: Uint8Array<ArrayBuffer>): Map<string, FileBytes> {
  const end = LENGTH_BYTES + new DataView(body.buffer, body.byteOffset).getUint32(0, true);
  const list: unknown = JSON.parse(new TextDecoder().decode(body.subarray(LENGTH_BYTES, end)));
  const files = new Map<string, FileBytes>();
  let at = end;
  for (const file of Array.isArray(list) ? list.filter(isRecord) : []) {
    const size = Number(file['size']);
    if (!(at + size <= body.length)) throw new Error('Some files of an answer are cut off.');
    files.set(String(file['tag']), { bytes: body.slice(at, at + size), type: String(file['type']), size });
    at += size;
  }
  return files;
}
