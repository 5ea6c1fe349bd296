import { Services } from '../../core/services';
import type { Tool } from '../../tools/tool';
import type { ModifiersState } from '../../ui/keys/hotKeysService';
import { BRUSHES, type BrushSettings, ClearUp } from './brushes';

export const isEraser = (tool: Tool): boolean => tool.hasGlobalFlag('showPositiveAsEraser');
export const offersDirection = (tool: Tool): boolean => tool.getParameter('showPositive') === true || isEraser(tool);

/**
 * Which brush works and how: each one's settings, what all share, and the keys that lend another brush. A lent brush
 * takes the place of the chosen one at once and without a switch of tools, since Ctrl is pressed for every undo too.
 */
export class BrushChoice {
  symmetry = false;
  dynamic = false;
  readonly axes = ['X', 'Y', 'Z'].map((labelText, index) => ({ labelText, value: index === 0 }));
  readonly #settings = new Map<string, BrushSettings>();
  #chosenId = 'brush';
  #modifiers: ModifiersState = { alt: false, platform: false, shift: false };

  /** The chosen brush, or the one that a held key lends. */
  get tool(): Tool {
    const { platform, shift } = this.#modifiers;
    const lent = platform || this.#chosenId === 'masking' ? 'masking' : shift && 'smooth';
    return Services.toolsAPI.Sculpting.resolveTool(lent || this.#chosenId);
  }

  choose(tool: Tool): void {
    this.#changeBrush(() => {
      this.#chosenId = tool.id;
    });
  }

  holdKeys(modifiers: ModifiersState): void {
    this.#changeBrush(() => {
      this.#modifiers = modifiers;
    });
  }

  /** As they work now. The size is the tool's declared one, so that it is stored with the tool. */
  readSettings(): BrushSettings {
    const settings = this.#settings.get(this.tool.id) ?? ClearUp();
    const size = Number(this.tool.getParameter('size'));
    return { ...settings, size, positive: settings.positive !== this.#isReversed() };
  }

  writeSettings(values: Partial<BrushSettings>): void {
    const { tool } = this;
    const settings = ClearUp({ ...this.readSettings(), ...values });
    this.#settings.set(tool.id, { ...settings, positive: settings.positive !== this.#isReversed() });
    if (settings.size === tool.getParameter('size')) return;
    tool.setParameter('size', settings.size, tool.SkipNotification);
    Services.toolsAPI.saveToolParameters(tool).catch(globalThis.reportAppError);
  }

  changeSymmetryAxis(label: string): void {
    for (const axis of this.axes) axis.value = axis.labelText === label;
    this.symmetry = this.axes.some(({ value }) => value);
  }

  /** Hands everything to the open session. */
  apply(): void {
    const { sculptingService: session, mainService } = Services;
    const settings = this.readSettings();
    session.setActiveBrush(BRUSHES[this.tool.id].name);
    session.setSize(settings.size);
    session.setIntensity(settings.intensity);
    session.setLockPosition(settings.lockPosition);
    session.setAccumulate(settings.accumulate);
    session.setClay(settings.clay);
    session.setCulling(settings.culling);
    session.setContinuous(settings.continuous);
    session.togglePositiveNegative(settings.positive);
    session.setSymmetry(this.symmetry);
    session.setDynamic(this.dynamic);
    session.setSymmetryAxes(this.axes, mainService.getOrientation());
    session.refreshBrushVisuals();
  }

  #isReversed = (): boolean => this.#modifiers.alt && offersDirection(this.tool);

  /** A brush that can erase never starts as the eraser. */
  #changeBrush(change: () => void): void {
    const before = this.tool;
    change();
    const settings = this.#settings.get(this.tool.id);
    if (settings && this.tool !== before && isEraser(this.tool)) settings.positive = true;
  }
}
