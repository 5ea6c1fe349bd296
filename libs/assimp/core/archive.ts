import { Unzlib, unzipSync } from 'fflate';
import type { Bytes } from '../../native/messages';

const MOST_BYTES = 2 ** 31;

/** Only the unpacker's own errors have a code; what they say means nothing to users. */
function readError(error: unknown): string {
  if (error instanceof Error && 'code' in error) return 'it is damaged or incomplete';
  return error instanceof Error ? error.message : String(error);
}

/** Unpacks the files that the name test accepts. */
export function unpackArchive(bytes: Bytes, accept: (name: string) => boolean): Record<string, Bytes> {
  let total = 0;
  try {
    const files = unzipSync(bytes, {
      filter({ name, originalSize }) {
        if (!accept(name)) return false;
        total += originalSize;
        if (total > MOST_BYTES) throw new Error('it is larger than 2 GB when unpacked');
        return true;
      },
    });
    return files as Record<string, Bytes>;
  } catch (error) {
    throw new Error(`The archive could not be unpacked: ${readError(error)}.`);
  }
}

/** Some formats come either plain or as the one file of an archive, under the same ending. */
export function unpackIfZipped(bytes: Bytes): Bytes {
  if (String.fromCharCode(...bytes.subarray(0, 2)) !== 'PK') return bytes;
  const files = Object.values(unpackArchive(bytes, () => true));
  return files.sort((one, other) => other.length - one.length)[0] ?? bytes;
}

const PIECE = 2 ** 16;

/** Unpacks one packed stream. */
export function inflate(bytes: Bytes): Bytes {
  const parts: Uint8Array[] = [];
  let total = 0;
  const stream = new Unzlib((part) => {
    total += part.length;
    if (total > MOST_BYTES) throw new Error('it is larger than 2 GB when unpacked');
    parts.push(part);
  });
  try {
    for (let at = 0; at < bytes.length; at += PIECE) {
      stream.push(bytes.subarray(at, at + PIECE), at + PIECE >= bytes.length);
    }
  } catch (error) {
    throw new Error(`The file could not be unpacked: ${readError(error)}.`);
  }
  const content = new Uint8Array(total);
  let at = 0;
  for (const part of parts) {
    content.set(part, at);
    at += part.length;
  }
  return content;
}
