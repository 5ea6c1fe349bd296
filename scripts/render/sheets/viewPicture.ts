import { Services } from '../../core/services';
import { reasonOf, text } from '../../core/texts';
import type { Pen } from './sheetObject';

const PAUSE = 300;

/** The white around a view lets other views, the frame and the title block show through. */
export const VIEW_BLENDING = 'multiply';

export function tellFailedRender(error: unknown): void {
  globalThis.reportAppWarning('A view of a drawing sheet failed', error);
  const reason = reasonOf(error);
  Services.notificationsManager.error(text('projections/renderFailed', { reason }), undefined, true);
}

/** The rendered image of a view. */
export class ViewPicture {
  image: HTMLImageElement | undefined;
  timer: ReturnType<typeof setTimeout> | undefined;
  readonly #shown: () => void;
  #loading: HTMLImageElement | undefined;
  /** The image as large as it is drawn: shrinking it at every step of a drag would take too long. */
  #fitted: HTMLCanvasElement | undefined;

  constructor(shown: () => void) {
    this.#shown = shown;
  }

  get isWaiting(): boolean {
    return this.timer !== undefined || this.#loading !== undefined;
  }

  load(address: string): void {
    const image = new Image();
    const take = () => {
      if (this.#loading !== image) return;
      this.#loading = this.#fitted = undefined;
      if (image.naturalWidth > 0) this.image = image;
      this.#shown();
    };
    this.#loading = Object.assign(image, { onload: take, onerror: take, src: address });
  }

  /** Renders once the changes have come to rest. */
  renderSoon(render: () => void): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => {
      this.timer = undefined;
      try {
        render();
      } catch (error) {
        tellFailedRender(error);
      }
    }, PAUSE);
  }

  clear(): void {
    clearTimeout(this.timer);
    this.timer = this.image = this.#loading = this.#fitted = undefined;
  }

  paint(pen: Pen, side: number): void {
    const { a, b } = pen.getTransform();
    if (this.image) pen.drawImage(this.#fit(this.image, side * Math.hypot(a, b)), 0, 0, side, side);
    else {
      pen.fillStyle = '#eeeeee';
      pen.fillRect(0, 0, side, side);
    }
  }

  #fit(image: HTMLImageElement, side: number): HTMLCanvasElement {
    const pixels = Math.min(image.width, Math.ceil(side));
    if (this.#fitted?.width === pixels) return this.#fitted;
    this.#fitted = Object.assign(document.createElement('canvas'), { width: pixels, height: pixels });
    const pen = this.#fitted.getContext('2d');
    if (pen) pen.imageSmoothingQuality = 'high';
    pen?.drawImage(image, 0, 0, pixels, pixels);
    return this.#fitted;
  }
}
