import type { EdgeAnchor } from '../../../kernel/dimension/alignFrames';
import type { Services } from '../../core/services';
import { text } from '../../core/texts';
import { isTutorialPlaying, performGated } from '../../tools/tutorialGate';
import { AlignElements, type AlignSide, type ElementMode } from './alignElements';
import { chooseElement, drawElement, type ElementPicking } from './elementPicking';

export type AlignMode = 'position' | ElementMode;

interface SwapOption {
  readonly value: EdgeAnchor;
  readonly label: string;
  highlighted: boolean;
}

export const DEFAULTS = { swapOrigin: 'start', swapReference: 'start', translate: true, localOffset: false } as const;

const listSwapOptions = (): SwapOption[] => [
  { value: 'start', label: text('align/swaps/start'), highlighted: false },
  { value: 'centerPlus', label: text('align/swaps/centerPlus'), highlighted: false },
  { value: 'centerMinus', label: text('align/swaps/centerMinus'), highlighted: false },
  { value: 'end', label: text('align/swaps/end'), highlighted: false },
];

/** The part of the panel in which the edge, point or plane of either side is picked or drawn. */
export abstract class ElementChoice {
  isDraw = false;
  canDraw = false;
  isPicking = false;
  pickHint = '';
  originSelection = false;
  originSelected = false;
  referenceSelection = false;
  referenceSelected = false;
  canApply = false;
  readonly swapOriginOptions = listSwapOptions();
  readonly swapReferenceOptions = listSwapOptions();
  swapOrigin: EdgeAnchor = DEFAULTS.swapOrigin;
  swapReference: EdgeAnchor = DEFAULTS.swapReference;
  translate: boolean = DEFAULTS.translate;
  localOffset: boolean = DEFAULTS.localOffset;
  protected readonly elements = new AlignElements();
  #picking: ElementPicking | undefined;

  abstract positionAnglePlaneMode: AlignMode;
  abstract isAngle: boolean;

  /** The first clicks of a drawing are taken back, and it goes on; false when there was none. */
  restartDrawing(): boolean {
    return this.isDraw && !isTutorialPlaying() && this.#picking?.restart() === true;
  }

  readonly turnOnOriginSelection = (): void => {
    void this.press('originSelection', () => this.#arm('origin', false), undefined, 'Set origin element');
  };

  readonly turnOnReferenceSelection = (): void => {
    void this.press('referenceSelection', () => this.#arm('reference', false), undefined, 'Set reference');
  };

  readonly changePickingMode = ({ currentTarget }: Event): void => {
    const draws = currentTarget instanceof HTMLButtonElement && currentTarget.name === 'draw';
    if (draws !== this.isDraw) this.#choosePickingMode(draws);
  };

  readonly draw = (): void => this.#choosePickingMode(true);

  readonly turnOffSelection = (): void => {
    if (!isTutorialPlaying()) this.#endPicking();
  };

  readonly unsetOriginSelection = (): void => this.#unset('origin');
  readonly unsetReferenceSelection = (): void => this.#unset('reference');

  clickTaughtPoint = (): void => this.#picking?.clickTaughtPoint();
  clickTaughtDetail = (): void => this.#picking?.clickTaughtDetail();

  protected stopPicking(): void {
    this.#picking?.stop();
  }

  /** A button that a playing tutorial may refuse. */
  protected press(
    buttonId: string,
    perform: () => void,
    record?: (recorder: typeof Services.tutorialRecordService) => void,
    action?: string,
  ) {
    return performGated({
      isExpected: (player) => player.isButtonPressAvailable(buttonId),
      ...(action && { warning: 'messages/tutorials/actionBlockedByTutorial', warningValues: { action } }),
      perform,
      report: (player) => player.validateButtonPress(buttonId),
      record,
    });
  }

  #arm(side: AlignSide, draws: boolean): void {
    const mode = this.positionAnglePlaneMode;
    if (mode === 'position') return;
    this.stopPicking();
    this.originSelection = side === 'origin';
    this.referenceSelection = side === 'reference';
    this.isPicking = true;
    this.isDraw = draws;
    this.canDraw = mode === 'angle' || side === 'reference';
    this.pickHint = this.#findHint(mode, side);
    const isPoint = mode === 'plane' && side === 'origin';
    const pick = draws || isPoint ? drawElement : chooseElement;
    this.#picking = pick(this.elements, mode, side, () => this.#picked(side));
    this.elements.watchObjects();
  }

  #findHint(mode: ElementMode, side: AlignSide): string {
    if (mode === 'plane' && side === 'origin') return text('align/picks/point');
    if (this.isDraw) return mode === 'angle' ? text('align/picks/drawEdge') : text('align/picks/drawPlane');
    if (mode === 'plane') return text('align/picks/face');
    return side === 'origin' ? text('align/picks/ownEdge') : text('align/picks/edge');
  }

  #choosePickingMode(draws: boolean): void {
    if (!this.isPicking || !this.canDraw) return;
    const side = this.originSelection ? 'origin' : 'reference';
    void this.press('changePickingMode', () => this.#arm(side, draws), undefined, 'Change Picking Mode');
  }

  #picked(side: AlignSide): void {
    this.#endPicking();
    if (side === 'origin') this.originSelected = true;
    else this.referenceSelected = true;
    this.canApply = this.originSelected && this.referenceSelected;
    this.elements.watchObjects();
    this.applyOptions();
  }

  #endPicking(): void {
    this.stopPicking();
    this.#picking = undefined;
    this.isPicking = this.originSelection = this.referenceSelection = this.isDraw = false;
  }

  #unset(side: AlignSide): void {
    if (isTutorialPlaying()) return;
    this.elements.forget(side);
    if (side === 'origin') {
      this.originSelected = false;
      this.swapOrigin = DEFAULTS.swapOrigin;
    } else {
      this.referenceSelected = false;
      this.swapReference = DEFAULTS.swapReference;
    }
    this.canApply = false;
  }

  protected applyOptions(): void {
    this.elements.swap('origin', this.swapOrigin);
    this.elements.swap('reference', this.swapReference);
    this.elements.showLocalAxes(this.isAngle && this.localOffset);
  }

  protected forgetMovedElements(): void {
    if (!this.elements.haveObjectsMoved()) return;
    if (this.originSelected || this.referenceSelected) this.resetElements();
    else {
      this.#picking?.restart();
      this.elements.watchObjects();
    }
  }

  protected resetElements(): void {
    this.#endPicking();
    this.elements.forgetAll();
    this.originSelected = this.referenceSelected = this.canApply = false;
    Object.assign(this, DEFAULTS);
  }
}
