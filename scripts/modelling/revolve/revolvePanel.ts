/*
 * Holds the state behind the revolve panel, which shows either the settings or the picking of an
 * axis. Its buttons switch the stage of the axis choice, drop or renew the preview through the
 * session, and hide other objects when asked to. Picking ends through endPicking, whether by a
 * pick, the back button or applying.
 */
import type { RevolveSource } from '../../../kernel/algorithms/revolve/revolveGeometry';
import { Services } from '../../core/services';
import { warn } from '../../core/texts';
import type { ToolSession } from '../../tools/explicitSaveTool';
import type { HeldSettings } from '../../tools/heldSettings';
import type { ToolPanelMembers } from '../../tools/toolPanel';
import { isTutorialPlaying } from '../../tools/tutorialGate';
import type { AxisChoice } from './axisChoice';
import { isZUp, type RevolveSettings } from './settings';

const BUTTONS = { revolveAroundEdge: 'Revolve Around Edge', backToSettings: 'Back To Settings' };

/**
 * True when a playing tutorial does not await this button; the user is then told so. Callers must
 * stop on true.
 */
function isRefused(id: keyof typeof BUTTONS): boolean {
  const isMinded = isTutorialPlaying() && !Services.tutorialModeService.isButtonPressAvailable(id);
  if (isMinded) warn('messages/tutorials/actionBlockedByTutorial', { action: BUTTONS[id] });
  return isMinded;
}

/** The settings, or the view in which the axis is picked. */
export class RevolvePanel {
  readonly model;
  /**
   * Brings back what was hidden; set only while objects are hidden.
   */
  #showOthers: (() => void) | undefined;

  constructor(
    members: ToolPanelMembers,
    private readonly session: ToolSession<RevolveSettings>,
    private readonly settings: HeldSettings<RevolveSettings>,
    private readonly axis: AxisChoice,
    private readonly source: RevolveSource,
  ) {
    this.model = {
      ...members,
      ...settings.fields,
      edgePickingState: false,
      edgeSelected: false,
      isChoosing: true,
      isDraw: false,
      isZUp: isZUp(),
      blockedByTutorialsButtons: { revolveAroundEdge: false, backToSettings: false },
      hideAllHint: Services.hintsManager.getToolHint(session.tool, 'hideAllHover'),
      hideAll: { name: 'hideAll', value: false, valueChanged: (): void => this.#hideOthers() },
      // The click may land on an element inside the button, so the name is taken from the nearest
      // button around it.
      changeMode: ({ target }: { target: Element }) => this.#changeMode(target.closest('button')?.name),
      turnOnEdgeSelection: () => this.#startPicking(),
      turnOffEdgeSelection: () => isRefused('backToSettings') || this.#leavePicking('backToSettings'),
    };
  }

  areOthersHidden = (): boolean => this.model.hideAll.value;

  /** The axis was picked, or the user applies what is there. */
  endPicking(): void {
    // Comes before the preview below, because no solid is computed while the axis is still being
    // picked. After a pick the axis has already settled by itself; when the user applies or goes
    // back, it has not.
    if (this.axis.isPicking) this.axis.enter('settled');
    if (!this.model.edgePickingState) return;
    this.model.edgePickingState = false;
    // Leaving without a pick keeps an earlier edge or line, as the axis choice still holds it.
    this.model.edgeSelected = !!(this.axis.chosen ?? this.axis.drawn);
    this.#hideOthers();
    void (this.model.edgeSelected ? this.session.picksChanged() : this.session.preview());
  }

  /** Auto-play has set it without a press on its button. */
  followPlayedMode(): void {
    if (this.model.isDraw !== (this.settings.read().edgeMode === 'draw')) this.#followMode();
  }

  close(): void {
    // Switched off first, so that the call below only shows objects again and hides none.
    this.model.hideAll.value = false;
    this.#hideOthers();
  }

  #startPicking(): void {
    if (this.source.isComplex) {
      warn('messages/tooComplexGeometryMayBeProduced');
      return;
    }
    if (isRefused('revolveAroundEdge')) return;
    // Has to be set before the next two calls: the first enters a picking stage only in this
    // state, the second then keeps the object itself visible.
    this.model.edgePickingState = true;
    this.#followMode();
    this.#hideOthers();
    this.session.discardPreview();
    if (isTutorialPlaying()) Services.tutorialModeService.validateButtonPress('revolveAroundEdge');
  }

  #leavePicking(button: string): void {
    this.endPicking();
    if (isTutorialPlaying()) Services.tutorialModeService.validateButtonPress(button);
  }

  async #changeMode(mode: string | undefined): Promise<void> {
    if (mode !== 'choose' && mode !== 'draw') return;
    this.settings.write({ edgeMode: mode });
    // A playing tutorial may give the former mode back.
    await this.settings.onChange();
    // Reads the settings again instead of using `mode`, which may no longer hold after the wait.
    this.#followMode();
  }

  #followMode(): void {
    const { edgeMode } = this.settings.read();
    this.model.isChoosing = edgeMode === 'choose';
    this.model.isDraw = edgeMode === 'draw';
    // Outside of picking the mode is only remembered, and the axis keeps its stage.
    if (this.model.edgePickingState) this.axis.enter(edgeMode);
  }

  /** While an axis is picked, the object itself has to be seen. */
  #hideOthers(): void {
    const { threejsService, eventManagerService: events } = Services;
    const wasHidden = !!this.#showOthers;
    // Everything is shown before it is hidden anew, so the list of exceptions can change and two
    // hidings never pile up.
    this.#showOthers?.();
    this.#showOthers = undefined;
    if (this.areOthersHidden())
      this.#showOthers = threejsService.hideAllObjectsForAction(
        this.model.edgePickingState ? [this.source.object] : [],
      );
    // Skipped when nothing was hidden before or is now, as the scene then looks the same.
    if (wasHidden || this.#showOthers) events.visibilityUpdated(events.SceneUpdateReasons.VisibilityChange);
  }
}
