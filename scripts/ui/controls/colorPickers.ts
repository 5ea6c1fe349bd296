import { Services } from '../../core/services';
import { type Binding, registerBinder } from '../binding/registry';
import { holdOnTrial } from '../trialEdits';
import { type ColorChangeData, ColorPicker } from '../widgets/colorPicker';
import { normalizeHex } from '../widgets/colors';
import { fireControlEvent } from '../widgets/controlEvent';
import { nameByRow } from '../widgets/rowText';
import { dropState, findState, keepState } from './controlTemplate';

const STATE = 'context';
const PREVIEW_DELAY = 15;

interface ColorPickerKind {
  /** Pixels between the swatch and the drop-down. */
  offset: number;
  /** Keeps what tutorials record of a choice, and tells a playing tutorial about the pressed button. */
  servesTutorials: boolean;
}

/** A swatch with its colour code beside it; panels find it as the element's "context". */
class ColorContext {
  color: string;
  /** The last saved colour. */
  oldColor: string;
  /** The colour when the picker was opened. */
  oldestColor: string;
  colorChangeData: ColorChangeData | undefined;
  readonly #swatch: HTMLElement;
  readonly #binding: Binding<string>;
  readonly #kind: ColorPickerKind;
  readonly #picker: ColorPicker;
  readonly #listeners = new AbortController();
  #previewTimer: ReturnType<typeof setTimeout> | undefined;
  #releaseTrial: (() => void) | undefined;

  constructor(swatch: HTMLElement, binding: Binding<string>, kind: ColorPickerKind) {
    this.#swatch = swatch;
    this.#binding = binding;
    this.#kind = kind;
    this.color = this.#inputBox?.value ?? '';
    this.oldColor = this.color;
    this.oldestColor = this.color;
    const { tryResolveString } = Services.localizationService;
    this.#picker = new ColorPicker(swatch, {
      color: this.color,
      offset: kind.offset,
      texts: {
        save: tryResolveString('buttons/save'),
        cancel: tryResolveString('buttons/cancel'),
        code: tryResolveString('colorPicker/code'),
        pick: tryResolveString('colorPicker/pick'),
      },
      save: (color, change, buttonId) => this.#save(color, change, buttonId),
      cancel: () => this.revertChangedColor(),
    });
    this.#listen();
  }

  getCurrentColorValue(): string {
    return this.color;
  }

  setValue(color: string, commit = false, notify = false): void {
    this.#show(normalizeHex(color) ?? color);
    if (commit) this.oldColor = this.color;
    if (commit && notify) {
      this.#publish();
      this.#tell('finalized:change');
    } else if (notify) this.#tell('preview:change');
  }

  /** A panel may be drawn anew before it has heard of the latest colour, which then stands. */
  showBound(color: string): void {
    if (this.#previewTimer === undefined) this.setValue(color);
  }

  revertChangedColor(): void {
    this.#dropPreview();
    this.#show(this.oldColor);
    this.#publish();
    this.#tell('reverted:change');
  }

  destroy(): void {
    this.#dropPreview();
    this.#releaseTrial?.();
    this.#listeners.abort();
    this.#picker.destroy();
  }

  get #inputBox(): HTMLInputElement | null {
    return this.#swatch.parentElement?.querySelector('input.color-picker-input-box') ?? null;
  }

  #listen(): void {
    const { signal } = this.#listeners;
    this.#swatch.addEventListener('showPicker', () => this.#open(), { signal });
    this.#swatch.addEventListener('hidePicker', () => this.#close(), { signal });
    this.#swatch.addEventListener('changeColor', () => this.#previewSoon(), { signal });
  }

  #close(): void {
    this.#releaseTrial?.();
    this.revertChangedColor();
  }

  #open(): void {
    this.#releaseTrial = holdOnTrial(this.#picker);
    this.oldColor = this.#picker.getValue();
    if (this.#kind.servesTutorials) this.oldestColor = this.oldColor;
    const typed = normalizeHex(this.#inputBox?.value ?? '');
    if (typed) this.#picker.updatePicker(typed);
  }

  #previewSoon(): void {
    this.#dropPreview();
    this.#previewTimer = setTimeout(() => {
      this.#previewTimer = undefined;
      this.setValue(this.#picker.getValue(), false, true);
    }, PREVIEW_DELAY);
  }

  #dropPreview(): void {
    clearTimeout(this.#previewTimer);
    this.#previewTimer = undefined;
  }

  /** The picker closes right after this, which tells of the saved colour once more. */
  #save(color: string, change: ColorChangeData, buttonId: string): void {
    this.#dropPreview();
    const { servesTutorials } = this.#kind;
    if (servesTutorials) this.colorChangeData = change;
    this.setValue(color, true, true);
    const { tutorialModeService } = Services;
    if (servesTutorials && tutorialModeService.isTutorialMode()) tutorialModeService.validateButtonPress(buttonId);
  }

  #show(color: string): void {
    this.color = color;
    this.#swatch.style.backgroundColor = color;
    if (color !== this.#picker.getValue()) this.#picker.updatePicker(color);
    if (this.#inputBox) this.#inputBox.value = color;
  }

  #publish(): void {
    this.#binding.publish(this.#binding.model, this.#binding.keypath, this.color);
  }

  #tell(event: string): void {
    fireControlEvent(this.#swatch, event, { value: this.color });
  }
}

function registerColorPicker(name: string, kind: ColorPickerKind): void {
  registerBinder<string>(name, {
    bind(swatch: HTMLElement, binding: Binding<string>) {
      swatch.classList.add('color-picker-swatch');
      nameByRow(swatch);
      keepState(swatch, STATE, new ColorContext(swatch, binding, kind));
    },
    unbind(swatch) {
      findState<ColorContext>(swatch, STATE)?.destroy();
      dropState(swatch, STATE);
    },
    routine: (swatch, value) => findState<ColorContext>(swatch, STATE)?.showBound(String(value ?? '')),
    getValue: (swatch) => findState<ColorContext>(swatch, STATE)?.color,
  });
}

registerColorPicker('grid-color-picker', { offset: 4, servesTutorials: true });
registerColorPicker('color-picker', { offset: 0, servesTutorials: false });
registerColorPicker('offset-color-picker', { offset: 4, servesTutorials: false });
