import type { SlicerHandoffMessage } from '../libs/assimp/handoff';
import { FileSource, filesStorage } from './objects/filesStorage';

const source = FileSource.CORVANE_WITH_EXPORT;

function isHandoff(data: unknown): data is SlicerHandoffMessage {
  const { id, files, error } = Object(data);
  if (typeof id !== 'string') return false;
  if (files === undefined) return typeof error === 'string';
  return files instanceof Object && Object.values(files).every((bytes) => bytes instanceof Uint8Array);
}

async function storeHandoff({ id, files = {}, error }: SlicerHandoffMessage): Promise<void> {
  try {
    await filesStorage.write({ id, files, source, error: error ?? null });
  } catch {
    // The slicer's window waits for this id, and is the one place where the user looks.
    const reason =
      "The objects could not be handed over: the browser's storage is full. Free some space and try again.";
    await filesStorage.write({ id, files: {}, source, error: reason });
  }
}

filesStorage.open().catch(console.warn);
window.addEventListener('message', ({ source: sender, origin, data }) => {
  if (sender === window.parent && origin === location.origin && isHandoff(data)) storeHandoff(data).catch(console.warn);
});
