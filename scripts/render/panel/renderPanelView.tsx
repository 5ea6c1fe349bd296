import { flushSync } from 'react-dom';
import { createRoot, type Root } from 'react-dom/client';
import { Services } from '../../core/services';
import type { RenderPanelProps } from '../contracts';
import { RenderPanel } from './renderPanel';

declare module '../../core/services' {
  interface ServiceMap {
    backendRenderer_UI: typeof RenderPanelView;
  }
}

/** Holds the one record of the tool's settings and state, and shows it. */
export class RenderPanelView {
  readonly rootElement: HTMLElement;
  props: RenderPanelProps;
  readonly #root: Root;

  constructor(element: HTMLElement, props: RenderPanelProps) {
    this.rootElement = element;
    this.props = props;
    this.#root = createRoot(element);
  }

  /** Draws at once: the tool puts its canvases into elements of the panel right afterwards. */
  render(change: Partial<RenderPanelProps>): void {
    this.props = { ...this.props, ...change };
    flushSync(() => this.#root.render(<RenderPanel {...this.props} />));
  }

  unmount(): void {
    this.#root.unmount();
  }
}

Services.addFactory('backendRenderer_UI', () => RenderPanelView);
