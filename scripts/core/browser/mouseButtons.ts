/** What `buttons` tells of each `button`. */
const BITS = [1, 4, 2, 8, 16];

/** Such a press or release neither begins nor ends a drag: that is up to the button that was pressed first. */
export const isAnotherHeld = ({ button, buttons }: Pick<MouseEvent, 'button' | 'buttons'>): boolean =>
  (buttons & ~BITS[button]) !== 0;
