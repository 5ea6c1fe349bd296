import type { SceneObject } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';
import { inTurn } from '../core/turns';
import { isKeyOfField } from '../ui/keys/fieldKeys';
import type { ModifiersState } from '../ui/keys/hotKeysService';
import type { DrawingKey } from './drawingService';
import { isPlanePicked, stopPlanePicking } from './planePicking';

/** What the view and the keyboard are like while a drawing tool is in use. */
export class ToolSurroundings {
  areOthersHidden = false;
  #showOthers: (() => void) | undefined;

  constructor(
    private readonly isFreehand: boolean,
    /** Shows while the other objects are hidden. */
    private readonly getKeptObject: () => SceneObject | null,
  ) {}

  enter(): void {
    const { regionSelectionService, undoRedoLogService, hotKeysService, mainService, eventManagerService } = Services;
    if (regionSelectionService.hasSelection()) {
      undoRedoLogService.captureCurrentSelection();
      regionSelectionService.deselectRegions();
    }
    eventManagerService.drawingStateChange();
    mainService.setGridSettingForDrawing();
    mainService.getSurroundingBox().visible = false;
    hotKeysService.subscribeForCustomButtonDown(this.#useKey);
    hotKeysService.subscribeForModifiersChanges(this.#useModifiers);
    // A key such as Shift+2 may have paused the drawing, which did not hear of its release.
    Services.drawingService.setShiftButtonStatus(hotKeysService.isShiftDown(), this.isFreehand);
    if (this.areOthersHidden) this.#hideOthers(true);
  }

  leave(): void {
    // Its markers go with those of the drawing.
    stopPlanePicking();
    const { hotKeysService, mainService, eventManagerService } = Services;
    hotKeysService.unsubscribeFromCustomButtonDown(this.#useKey);
    hotKeysService.unsubscribeFromModifiersChanges(this.#useModifiers);
    this.#hideOthers(false);
    mainService.revertGridSettingForDrawing();
    mainService.updateHolder();
    eventManagerService.drawingStateChange();
  }

  /** The wish outlives the tool. */
  setOthersHidden(areHidden: boolean): void {
    this.areOthersHidden = areHidden;
    this.#hideOthers(areHidden);
    Services.drawingService.setIntersectionArray(this.isFreehand);
  }

  /** Hidden objects can't be selected, and what is kept changes with the selection. */
  changeKeptObject(select: () => void): void {
    this.#hideOthers(false);
    select();
    this.setOthersHidden(this.areOthersHidden);
  }

  #hideOthers(areHidden: boolean): void {
    this.#showOthers?.();
    this.#showOthers = undefined;
    if (areHidden) {
      const kept = this.getKeptObject();
      this.#showOthers = Services.threejsService.hideAllObjectsForAction(kept ? [kept] : []);
    }
    const { SceneUpdateReasons, sceneUpdated } = Services.eventManagerService;
    sceneUpdated(SceneUpdateReasons.VisibilityChange);
  }

  readonly #useKey = (event: KeyboardEvent, key: string): void => {
    if (isKeyOfField(event)) return;
    // While a plane waits for its points, Enter would begin a line behind them.
    const press = () =>
      (key === 'return' && isPlanePicked()) ||
      Services.drawingService.pressedButtonHandler(key as DrawingKey, this.isFreehand);
    if (key !== 'tab') {
      // The clicks before it may still wait for the first line to become an object.
      void inTurn(press);
    } else if (!press()) return;
    event.preventDefault();
    Services.hotKeysService.blockKeyUpEvent(event);
  };

  readonly #useModifiers = ({ shift }: ModifiersState): void =>
    Services.drawingService.setShiftButtonStatus(shift, this.isFreehand);
}
