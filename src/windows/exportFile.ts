import type { PageBytes } from '../../platform/desktop/contracts';
import type { Shell } from '../shell';

/** Asks where to put a file that the editor made, and writes it there. */
export async function exportFile({ runtime, log }: Shell, bytes: PageBytes, proposedName: string): Promise<void> {
  const fileName = proposedName.split(/[/\\]/).at(-1) ?? proposedName;
  const extension = fileName.slice(fileName.lastIndexOf('.') + 1);
  try {
    const filter = { name: `*.${extension} file`, extension };
    const target = await runtime.dialogs.save({ fileName, filter, button: 'Export' });
    if (target !== undefined) await runtime.dialogs.write(target, bytes);
  } catch (error) {
    log.error('The file could not be saved:', error);
    await runtime.dialogs.error('Error', error instanceof Error ? error.message : String(error));
  } finally {
    bytes.release();
  }
}
