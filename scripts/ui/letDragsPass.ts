import { isAnotherHeld } from '../core/browser/mouseButtons';

/** A drag that begins in the view passes under the element that lies over it. */
export function letDragsPass(cover: HTMLElement, view: HTMLElement): void {
  const takePointer = () => {
    cover.style.pointerEvents = '';
  };
  view.addEventListener('mousedown', () => {
    cover.style.pointerEvents = 'none';
  });
  view.addEventListener('mouseup', (event) => isAnotherHeld(event) || takePointer());
  view.addEventListener('mouseleave', takePointer);
}
