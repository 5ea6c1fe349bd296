import type { PageBytes } from './contracts';
import type { ProtocolSession } from './protocol';

const SLICE = 4 * 1024 * 1024;

/** A blob of a page, fetched slice by slice, so that no file ever becomes one long text. */
export function createPageBytes(
  session: ProtocolSession,
  contextId: number,
  expressions: { blob: string; release: string },
  size: number,
): PageBytes {
  return {
    size,
    async *read() {
      const { result } = await session.send('Runtime.evaluate', { expression: expressions.blob, contextId });
      if (!result.objectId) throw new Error('The page no longer has the bytes it sent.');
      const { uuid } = await session.send('IO.resolveBlob', { objectId: result.objectId });
      const handle = `blob:${uuid}`;
      try {
        for (let offset = 0; offset < size; ) {
          const slice = await session.send('IO.read', { handle, offset, size: SLICE });
          const bytes = Buffer.from(slice.data, slice.base64Encoded ? 'base64' : 'latin1');
          if (bytes.length === 0) throw new Error(`The page sent ${offset} of ${size} bytes.`);
          offset += bytes.length;
          yield bytes;
        }
      } finally {
        await session.send('IO.close', { handle }).catch(() => {});
      }
    },
    release() {
      session.send('Runtime.evaluate', { expression: expressions.release, contextId }).catch(() => {});
    },
  };
}
