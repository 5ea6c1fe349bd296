import { storeText } from '../../core/localStore';
import { Services } from '../../core/services';
import type { PanelTool } from './panelsManager';

const MINIMIZED_KEY = 'isTooltipMinimize';

/** The box below a sidebar's panels that plays the help video of the panel's tool. */
export class HelpVideo {
  readonly #box: HTMLElement | null;
  readonly #tabs: HTMLElement;
  #shownTool: PanelTool | undefined;

  constructor(content: HTMLElement, tabs: HTMLElement) {
    this.#box = content.querySelector<HTMLElement>('.tooltip-container');
    this.#tabs = tabs;
    this.#box?.querySelector('.tooltip-title')?.append(Services.localizationService.tryResolveString('panels/help'));
    for (const toggle of this.#box?.querySelectorAll('.tooltip-toggle, .tooltip-close') ?? []) {
      toggle.addEventListener('click', () => this.#setMinimized(!isMinimized()));
    }
  }

  /** The latest call wins when the address of an earlier one arrives late. */
  show(tool?: PanelTool): void {
    this.#shownTool = tool;
    this.#showVideo(undefined);
    if (!tool) return;
    Services.featuresManager
      .getFeatureTooltipVideoData(`tools:${tool.typeId}:${tool.id}`)
      .then((video) => {
        if (this.#shownTool === tool) this.#showVideo(video);
      })
      .catch(globalThis.reportAppError);
  }

  #showVideo(video: string | undefined): void {
    this.#tabs.classList.toggle('tip-open', Boolean(video));
    if (!this.#box) return;
    this.#box.hidden = !video;
    const frame = this.#box.querySelector('iframe');
    if (frame && video) frame.src = video;
    else frame?.removeAttribute('src');
    if (video) this.#showSize(isMinimized());
  }

  #setMinimized(minimized: boolean): void {
    storeText(MINIMIZED_KEY, String(minimized));
    this.#showSize(minimized);
  }

  #showSize(minimized: boolean): void {
    const box = this.#box;
    box?.classList.toggle('minimized-tooltip', minimized);
    box?.classList.toggle('tooltip-close', minimized);
    box?.classList.toggle('tooltip-open', !minimized);
    box?.querySelector('.tooltip-toggle')?.classList.toggle('hidden', minimized);
    box?.querySelector('button.tooltip-close')?.classList.toggle('hidden', !minimized);
    this.#tabs.classList.toggle('tooltip-minimize', minimized);
  }
}

function isMinimized(): boolean {
  return localStorage.getItem(MINIMIZED_KEY) === 'true';
}
