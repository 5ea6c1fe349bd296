import { isRecord, readText } from '../outsideValues';
import { ContentError } from './contentError';

/**
 * Many small files in one body, since a request takes longer than such a file: how many bytes their list has (a number
 * of four bytes, the lowest first), the list as JSON, and the files one after the other.
 */
export interface SmallFile {
  relation: string;
  tag: string;
  type: string;
  bytes: Buffer;
}

const LENGTH_BYTES = 4;

export function joinFiles(files: readonly SmallFile[]): Buffer {
  const list = files.map(({ bytes, ...file }) => ({ ...file, size: bytes.length }));
  const text = Buffer.from(JSON.stringify(list));
  const length = Buffer.alloc(LENGTH_BYTES);
  length.writeUInt32LE(text.length);
  return Buffer.concat([length, text, ...files.map(({ bytes }) => bytes)]);
}

function readList(body: Buffer): { files: unknown[]; end: number } {
  const end = body.length < LENGTH_BYTES ? Number.POSITIVE_INFINITY : LENGTH_BYTES + body.readUInt32LE();
  if (end > body.length) throw new ContentError(400, 'The list of the files is cut off.');
  let files: unknown;
  try {
    files = JSON.parse(body.toString('utf8', LENGTH_BYTES, end));
  } catch {
    // No list, as is any other value.
  }
  if (!Array.isArray(files)) throw new ContentError(400, 'The body begins with no list of files.');
  return { files, end };
}

export function splitFiles(body: Buffer): SmallFile[] {
  const { files, end } = readList(body);
  let at = end;
  return files.map((file) => {
    const size = isRecord(file) ? Number(file['size']) : Number.NaN;
    if (!isRecord(file) || !(size >= 0 && at + size <= body.length)) {
      throw new ContentError(400, 'The files are not as long as their list says.');
    }
    at += size;
    return {
      relation: readText(file['relation']),
      tag: readText(file['tag']),
      type: readText(file['type']) || 'application/octet-stream',
      bytes: body.subarray(at - size, at),
    };
  });
}
