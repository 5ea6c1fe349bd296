import { swallowKeyUp } from '../widgets/floating';

/** While something is dragged or drawn, Escape gives that up, and leaves tool and selection alone. */
export function giveUpOnEscape(signal: AbortSignal, giveUp: () => void): void {
  const followKey = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return;
    event.stopPropagation();
    swallowKeyUp(event.key);
    giveUp();
  };
  window.addEventListener('keydown', followKey, { signal, capture: true });
}
