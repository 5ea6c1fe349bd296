import { Services } from '../../core/services';
import { toPercent, viewsMoved } from './viewLayout';

const IDS = ['slider-viewports', 'vertical-first-line', 'vertical-second-line', 'vertical-third-line'];
/** The least share of the height that a row of views keeps. */
const LEAST_HEIGHT = 1 / 2.6;
const MIDDLE = 0.5;
/** In pixels. */
const RIGHT_MARGIN = 20;

/** The lines between the views, of which all but the middle one can be dragged. */
export class ViewDividers {
  readonly #area: HTMLElement;
  readonly #lines: HTMLElement[];
  #left = 0;
  #right = 1;
  #top = MIDDLE;

  constructor(area: HTMLElement) {
    this.#area = area;
    this.#lines = IDS.flatMap((id) => document.getElementById(id) ?? []);
    const [slider, first, , third] = this.#lines;
    this.#listen(slider, (_, y) => {
      if (y >= LEAST_HEIGHT && y <= 1 - LEAST_HEIGHT) this.#top = y;
    });
    this.#listen(first, (x) => {
      if (x <= 1 / 4) this.#left = Math.max(0, x);
    });
    this.#listen(third, (x) => {
      if (x >= 3 / 4 && x < 1 - RIGHT_MARGIN / area.offsetWidth) this.#right = x;
    });
  }

  reset(): void {
    this.#left = 0;
    this.#right = 1;
    this.#top = MIDDLE;
    this.#apply();
  }

  /** The line keeps the pointer, so that the drag ends wherever the button is released. */
  #listen(line: HTMLElement, moveTo: (x: number, y: number) => void): void {
    line.addEventListener('pointerdown', (event) => {
      event.preventDefault();
      line.setPointerCapture(event.pointerId);
    });
    line.addEventListener('pointermove', ({ pointerId, clientX, clientY }) => {
      if (!line.hasPointerCapture(pointerId)) return;
      const { left, top, width, height } = this.#area.getBoundingClientRect();
      moveTo((clientX - left) / width, (clientY - top) / height);
      this.#apply();
    });
  }

  #apply(): void {
    const viewport = Services.mainService.getViewport();
    const { amount } = viewport;
    viewport.setSideDividers(this.#left, MIDDLE, this.#right);
    viewport.setTopDivider(this.#top);
    const [slider, ...uprights] = this.#lines;
    for (const [index, place] of [this.#left, MIDDLE, this.#right].entries()) {
      uprights[index].hidden = amount < 2;
      uprights[index].style.left = toPercent(place);
    }
    slider.hidden = amount < 3;
    slider.style.top = toPercent(this.#top);
    slider.style.left = toPercent(amount === 3 ? MIDDLE : this.#left);
    slider.style.right = toPercent(1 - this.#right);
    viewsMoved.call(undefined);
  }
}
