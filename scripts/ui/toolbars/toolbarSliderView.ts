import { MathUtils } from 'three';
import { Services } from '../../core/services';
import { registerBinder } from '../binding/registry';
import { dropState, findState, keepState } from '../controls/controlTemplate';
import { draggable_nav } from './draggableNav';

const DRAG_TOLERANCE = 20;
const FLAG_REST = 200;

/** A strip of tools that can be wider than its place: it is dragged sideways, or moved to its ends by two buttons. */
export class ToolbarSliderView {
  readonly #strip: HTMLElement;
  readonly #listeners = new AbortController();
  #offset = 0;
  #smallestOffset = 0;

  constructor(strip: HTMLElement) {
    this.#strip = strip;
  }

  initialize(): void {
    const { signal } = this.#listeners;
    draggable_nav([this.#strip], {
      draggable_nav_calc: () => this.#measure(),
      draggable_nav_check: () => this.#moveTo(this.#offset),
      signal,
    });
    this.#findButton('left')?.addEventListener('click', () => this.#moveTo(0), { signal });
    this.#findButton('right')?.addEventListener('click', () => this.#moveTo(this.#smallestOffset), { signal });
    this.#strip.addEventListener('pointerdown', (event) => this.#drag(event), { signal });
    this.#strip.addEventListener('focusin', (event) => this.#showFocused(event), { signal });
  }

  destroy(): void {
    this.#listeners.abort();
  }

  get #parent(): HTMLElement {
    return this.#strip.parentElement ?? document.body;
  }

  #findButton(side: 'left' | 'right'): HTMLElement | null {
    return this.#parent.querySelector<HTMLElement>(`:scope > .top-toolbar-${side}-btn`);
  }

  #measure(): void {
    this.#smallestOffset = Math.min(0, this.#parent.clientWidth - this.#strip.offsetWidth);
  }

  /** Keeps the strip in its place and shows the buttons behind which there is more. */
  #moveTo(offset: number): void {
    const smallest = this.#smallestOffset;
    this.#offset = MathUtils.clamp(offset, smallest, 0);
    this.#strip.style.left = `${this.#offset}px`;
    this.#findButton('left')?.toggleAttribute('hidden', this.#offset >= 0);
    this.#findButton('right')?.toggleAttribute('hidden', this.#offset <= smallest);
  }

  /** Tab also leads to tools beyond the ends. The browser scrolls the strip's place then, and no button would lead back. */
  #showFocused({ target }: FocusEvent): void {
    const tool = target instanceof Element && target.matches(':focus-visible') && target.closest('.tool-group');
    if (!tool) return;
    this.#parent.scrollLeft = 0;
    const place = this.#parent.getBoundingClientRect();
    const { left, right, width } = tool.getBoundingClientRect();
    this.#moveTo(this.#offset + MathUtils.clamp(0, place.left + width - left, place.right - width - right));
  }

  #drag(start: PointerEvent): void {
    const { flagsManager } = Services;
    if (start.button !== 0 || this.#smallestOffset === 0) return;
    const from = this.#offset;
    let way = 0;
    let hasMoved = false;
    const move = (event: PointerEvent) => {
      if (flagsManager.isFlagOn('dndInProgress', true)) return;
      way = event.clientX - start.clientX;
      // A click that trembles would leave the first tool under the button that leads back to it.
      hasMoved ||= Math.abs(way) > DRAG_TOLERANCE;
      if (hasMoved) this.#moveTo(from + way);
    };
    const release = () => {
      document.removeEventListener('pointermove', move);
      document.removeEventListener('pointerup', release);
      document.removeEventListener('pointercancel', release);
      if (Math.abs(way) <= DRAG_TOLERANCE) return;
      // The click that follows the release belongs to the drag.
      flagsManager.setFlagOn('toolbarDragInProgress');
      setTimeout(() => flagsManager.setFlagOff('toolbarDragInProgress'), FLAG_REST);
    };
    document.addEventListener('pointermove', move);
    document.addEventListener('pointerup', release);
    document.addEventListener('pointercancel', release);
  }
}

const STATE = 'toolbarSlider';

registerBinder<unknown>('top-panel-slider', {
  bind(strip: HTMLElement) {
    keepState(strip, STATE, new ToolbarSliderView(strip)).initialize();
  },
  unbind(strip) {
    findState<ToolbarSliderView>(strip, STATE)?.destroy();
    dropState(strip, STATE);
  },
});
