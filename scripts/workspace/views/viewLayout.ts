import type { View } from '../../../kernel/scene/viewport';
import { Delegate } from '../../core/delegate';

/** Told when a divider has moved. */
export const viewsMoved = new Delegate<[]>();

export const toPercent = (share: number): string => `${share * 100}%`;

/** Hands an element its view's edges, as shares of the area: it then follows the sidebars without being measured. */
export function layOverView({ style }: HTMLElement, { left, top, width, height }: View): void {
  for (const [name, share] of Object.entries({ left, top, width, height })) {
    style.setProperty(`--view-${name}`, toPercent(share));
  }
}
