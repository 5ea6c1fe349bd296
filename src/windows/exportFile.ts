import type { PageBytes } from '../../platform/desktop/contracts';
import type { Shell } from '../shell';

/** Asks where to put a file that the editor made, and writes it there; answers whether it did. */
export async function exportFile({ runtime, log }: Shell, bytes: PageBytes, proposedName: string): Promise<boolean> {
  const fileName = proposedName.split(/[/\\]/).at(-1) ?? proposedName;
  const extension = fileName.slice(fileName.lastIndexOf('.') + 1);
  try {
    const filter = { name: `*.${extension} file`, extension };
    const target = await runtime.dialogs.save({ fileName, filter, button: 'Export' });
    if (target === undefined) return false;
    await runtime.dialogs.write(target, bytes);
    return true;
  } catch (error) {
    log.error('The file could not be saved:', error);
    await runtime.dialogs.error('Error', error instanceof Error ? error.message : String(error));
    return false;
  } finally {
    bytes.release();
  }
}
