import { unzipSync } from 'fflate';
import type { Bytes } from '../../native/messages';

const MOST_BYTES = 2 ** 31;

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
    throw new Error(`The archive could not be unpacked: ${error instanceof Error ? error.message : error}.`);
  }
}
