import { Services } from '../core/services';
import type { PointerLike } from '../scene/pointer/interactionService';

/** For the length of a drag keys rest, and a window that loses the focus ends it. Answers what lets go. */
export function holdPointer(press: PointerLike): () => void {
  const end = () => Services.interactionService.callMouseOutFunctions(press);
  const wakeKeys = Services.hotKeysService.enterModalMode();
  globalThis.addEventListener('blur', end);
  return () => {
    wakeKeys();
    globalThis.removeEventListener('blur', end);
  };
}
