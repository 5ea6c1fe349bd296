import type { PagePoint, UIHelper } from '../../ui/uiHelper';
import type { PointerLike } from './interactionService';

/** Where the event happened, from the top left corner of its target. */
export function offsetOf(uiHelper: UIHelper, event: PointerLike | Touch | TouchEvent): PagePoint {
  // Of a press it reads only what touches turned into presses have as well.
  return uiHelper.getOffset(event as MouseEvent);
}
