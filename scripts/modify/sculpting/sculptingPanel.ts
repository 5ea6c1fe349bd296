/*
 * Builds the model behind the panel of the sculpting brushes and carries values in both directions
 * between it and a BrushChoice. An edited field arrives through HeldSettings in #takeFields, while
 * a click on an axis or a direction comes straight to #change, which alters the choice, applies it
 * and calls refresh. As refresh copies the choice back over the fields, the choice is the source
 * of truth and the panel shows a view of it. The state of the folds and the scroll position are
 * stored apart from this, because the markup doesn't survive a switch of brush.
 */
import { Services } from '../../core/services';
import { text, warn } from '../../core/texts';
import { HeldSettings } from '../../tools/heldSettings';
import type { Tool } from '../../tools/tool';
import { closeTool, createPanelMembers, finalizeTool } from '../../tools/toolPanel';
import { AlphaBrushList } from './alphaBrushList';
import { type BrushChoice, isEraser, offersDirection } from './brushChoice';
import { BRUSHES, DEFAULT_SETTINGS, LIMITS } from './brushes';

const SCROLLER = '.panel-body:has(> .sculpting-panel)';

function describeBrush(tool: Tool) {
  const { toolsAPI, hintsManager, notificationsManager } = Services;
  const [name, hotKeyName] = [tool.getName(), tool.tryGetHotKeyName()];
  return {
    id: tool.id,
    text: name,
    tooltipText: hotKeyName ? `${name} ${hotKeyName}` : name,
    hoverText: hintsManager.getToolHint(tool, 'hover'),
    iconClass: tool.getIconClass(),
    isActive: false,
    click() {
      if (tool.isActive()) notificationsManager.info(text('messages/sculpting/brushAlreadyActive', { toolName: name }));
      // A switch that fails tells the user itself.
      else toolsAPI.Sculpting.activate(tool, true, null, false, 'toolbar').catch(() => {});
    },
  };
}

/** One model serves all brushes of a session, so that the panel stays as the user has arranged it. */
export class SculptingPanel {
  readonly brushes = Services.toolsAPI.Sculpting.getTools().map(describeBrush);
  readonly alphas = new AlphaBrushList();
  readonly tool;
  /** The options that the brush reads. */
  reads: Record<string, boolean> = {};
  readonly isAnimationRecordingModeOn = Services.mainService.getAnimationRecordingStatus();
  readonly closeCallback = closeTool;
  readonly clearMasking = () => Services.sculptingService.clearMasking();
  readonly inverseMasking = () => Services.sculptingService.inverseMasking();
  readonly #choice: BrushChoice;
  /**
   * Symmetry and dynamic live on the choice itself, beside the brush settings. They are added here
   * so that one set of fields can show both kinds; #takeFields separates them again.
   */
  readonly #held = new HeldSettings({ ...DEFAULT_SETTINGS, symmetry: false, dynamic: false }, LIMITS);
  #arrangement: { scrollTop: number; areOpen: boolean[] } | undefined;

  constructor(
    choice: BrushChoice,
    readonly registerAnimation: () => void,
  ) {
    const { sculptingService: session, usageMonitor } = Services;
    this.#choice = choice;
    this.#held.onChange = () => this.#takeFields();
    // The empty and false values below are placeholders that the refresh at the end of the
    // constructor fills in. finalizeCallback stands further down in the class but can be used
    // here, because field initialisers run before the constructor body.
    this.tool = {
      ...createPanelMembers(choice.tool).tool,
      ...this.#held.fields,
      name: '',
      hotKeyText: '',
      isPositive: true,
      showPositive: false,
      showPositiveAsEraser: false,
      isTipEnabled: true,
      isSmoothEnabled: false,
      lockAxisData: choice.axes.map(({ labelText }) => ({
        labelText,
        value: false,
        choose: () => this.#change(() => choice.changeSymmetryAxis(labelText)),
      })),
      apply: this.finalizeCallback,
      setPositiveMode: () => this.#change(() => choice.writeSettings({ positive: true })),
      setNegativeMode: () => this.#change(() => choice.writeSettings({ positive: false })),
      remesh() {
        usageMonitor.activeToolFeatureUsed('remesh', 'toolbar');
        return session.remeshSculpting(choice.readSettings().tolerance);
      },
      smoothAll() {
        usageMonitor.activeToolFeatureUsed('smoothAll', 'toolbar');
        return session.smoothAll();
      },
    };
    this.refresh();
  }

  readonly finalizeCallback = (): Promise<boolean> => finalizeTool(Services.toolsAPI.activeTool() ?? this.#choice.tool);

  /** A locked stamp is as large as it is drawn out. */
  unableSize(): void {
    // Refreshing first puts the held size back over the one just entered, so the field already
    // shows the valid value when the warning appears.
    this.refresh();
    warn('messages/sculpting/lockSize');
  }

  refresh(): void {
    const { tool, symmetry, dynamic, axes } = this.#choice;
    const settings = this.#choice.readSettings();
    this.#held.write({ ...settings, symmetry, dynamic });
    this.reads = Object.fromEntries(BRUSHES[tool.id].options.map((option) => [option, true]));
    for (const brush of this.brushes) brush.isActive = brush.id === tool.id;
    // With symmetry off, all axes show as unlocked, although the choice keeps their values for the
    // next time. The lookup by index relies on lockAxisData having been mapped from the same axes
    // in the same order.
    for (const [index, axis] of this.tool.lockAxisData.entries()) axis.value = symmetry && axes[index].value;
    Object.assign(this.tool, {
      name: tool.id === 'brush' ? text('sculpting/standardBrush') : tool.getName(),
      hotKeyText: ` (${tool.tryGetHotKeyName()})`,
      isPositive: settings.positive,
      showPositive: offersDirection(tool) && !isEraser(tool),
      showPositiveAsEraser: isEraser(tool),
      isTipEnabled: tool.id !== 'masking',
      isSmoothEnabled: tool.id === 'smooth',
    });
  }

  /** The markup is made anew for every brush. */
  rememberArrangement(): void {
    const scroller = document.querySelector(SCROLLER);
    if (!scroller) return;
    const areOpen = Array.from(scroller.querySelectorAll('details'), ({ open }) => open);
    this.#arrangement = { scrollTop: scroller.scrollTop, areOpen };
  }

  readonly showTemplateCallback = (): void => {
    const [scroller, arrangement] = [document.querySelector(SCROLLER), this.#arrangement];
    if (!scroller || !arrangement) return;
    for (const [index, fold] of scroller.querySelectorAll('details').entries()) fold.open = arrangement.areOpen[index];
    // Has to follow the folds: their state decides how tall the content is, and a browser cuts
    // scrollTop down to what the current height allows.
    scroller.scrollTop = arrangement.scrollTop;
  };

  #takeFields(): void {
    const { symmetry, dynamic, ...settings } = this.#held.read();
    const before = this.#choice.readSettings();
    // While the position is locked, a new size is turned down, and the return drops whatever else
    // the fields hold at that moment, since unableSize has refreshed them from the choice.
    if (before.lockPosition && settings.size !== before.size) {
      this.unableSize();
      return;
    }
    this.#change(() => {
      Object.assign(this.#choice, { symmetry, dynamic });
      this.#choice.writeSettings(settings);
    });
  }

  /**
   * The order matters: apply has to see the altered choice, and refresh comes last so that the
   * panel shows what the choice holds afterwards.
   */
  #change(change: () => void): void {
    change();
    this.#choice.apply();
    this.refresh();
  }
}
