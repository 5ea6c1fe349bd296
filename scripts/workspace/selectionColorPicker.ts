import { Services } from '../core/services';
import type { SimpleEvent } from '../core/simpleEvent';
import { text } from '../core/texts';
import { inTurn, isAnythingAhead, whenAtRest } from '../core/turns';
import { makeSelectionWait } from '../tools/selectionToCome';
import { holdOnTrial } from '../ui/trialEdits';
import { type ColorChangeData, ColorPicker } from '../ui/widgets/colorPicker';
import { readTold } from '../ui/widgets/controlEvent';

/** A drag across the picker colours the objects where it rests. */
const APPLY_DELAY = 50;
const NO_COLOR = 'N/A';
const SUBSCRIBER = 'behaviors/selectionColorPicker';

const isToolAtWork = () => Services.toolsAPI.complexTransform.chosen();
const isAnythingSelected = () => Services.threejsService.isObjectSelected();

/** One of the tools that draw sketches takes the colour for what is drawn next. */
const isDrawing = () => Services.toolsAPI.activeToolTypeId() === 'drawing';

const isUsable = () => (isAnythingSelected() && !isToolAtWork()) || isDrawing();

const readOpacity = () =>
  Services.codeService.cropValueToBounds(Services.coloringService.getSelectionOpacity() * 100, 0, 100, 0);

function createModel(openPicker: () => void) {
  const { hintsManager, notificationsManager } = Services;
  /** The second click of a double-click would close it again. */
  const openMaterial = ({ detail }: MouseEvent) => {
    if (detail < 2) Services.commandsManager.tryUseCommand('material', 'rightPanel');
  };
  return {
    colors: {
      /** A plain button takes the place of the colour field while no colour can be chosen. */
      swapIcon: true,
      hint: '',
      hoverText: hintsManager.getFeatureHint('other:color', 'toolbarHover') || text('selection/color'),
      ishighlightColorButon: false,
      showNotifications: () =>
        inTurn(() => {
          if (isUsable()) return openPicker();
          const key = isAnythingSelected() ? 'messages/pleaseFinalizeOrCancelTool' : 'messages/noSelectedObject';
          notificationsManager.warning(text(key));
        }),
    },
    materials: {
      isTutorialMode: false,
      ishighlightColorButon: false,
      hint: hintsManager.getFeatureHint('other:materials', 'hover'),
      hoverText: hintsManager.getFeatureHint('other:materials', 'toolbarHover') || text('selection/materials'),
      openPanel: openMaterial,
    },
    openMaterial,
    opacity: { min: 0, max: 100, value: 100, highlightedByTutorial: false },
    isDisabled: true,
  };
}

/** The colour and the opacity of what is selected, below the list of objects. */
class SelectionLook {
  readonly model = createModel(() => {
    this.refresh();
    this.#picker.show();
  });
  readonly #section: HTMLElement;
  readonly #swatch: HTMLElement;
  readonly #picker: ColorPicker;
  #isSaved = false;
  readonly #awaitsSelection = makeSelectionWait(() => this.refresh());
  #releaseTrial: (() => void) | undefined;
  #pickedColor = NO_COLOR;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(section: HTMLElement) {
    this.#section = section;
    Services.templatesManager.bindMarkup(section, this.model);
    const swatch = section.querySelector<HTMLElement>('.selection-color');
    if (!swatch) throw new Error("The selection's markup has no colour field.");
    this.#swatch = swatch;
    this.#picker = new ColorPicker(swatch, {
      color: NO_COLOR,
      texts: {
        save: text('buttons/save'),
        cancel: text('buttons/cancel'),
        code: text('colorPicker/code'),
        pick: text('colorPicker/pick'),
      },
      usesPickTool: true,
      save: (color, change, buttonId) => this.#save(color, change, buttonId),
      cancel: () => {},
    });
    this.#listen();
  }

  refresh(): void {
    const isOn = isUsable();
    if (!isOn && !isToolAtWork() && this.#awaitsSelection()) return;
    const { colors } = this.model;
    colors.hint = Services.hintsManager.getFeatureHint('other:color', isToolAtWork() ? 'hoverDisabled' : 'hover');
    colors.swapIcon = !isOn;
    this.model.isDisabled = !isOn;
    if (isOn) this.#picker.enable();
    else this.#picker.disable();
    // The next mode of a drawing tool has a colour of its own.
    if (isDrawing()) this.#picker.hide();
    if (!this.#picker.isOpen()) this.#show(Services.coloringService.getSelectionColor(true));
    this.refreshOpacity();
  }

  refreshOpacity(): void {
    this.model.opacity.value = isAnythingSelected() ? readOpacity() : 100;
  }

  /** What is selected while the picker is open takes part in the same change. */
  followRegion(): void {
    if (this.#picker.isOpen()) Services.coloringService.storeInitialState();
    this.refresh();
  }

  highlightForTutorial(): void {
    const { tutorialModeService: player } = Services;
    const { colors, materials, opacity } = this.model;
    materials.isTutorialMode = player.isTutorialMode();
    materials.ishighlightColorButon = player.isToolActivateAvailable('material');
    colors.ishighlightColorButon = player.isButtonPressAvailable('objectColorPicker');
    opacity.highlightedByTutorial = player.isObjectParameterChangeAvailable('objectOpacity');
    const isMarked = colors.ishighlightColorButon || materials.ishighlightColorButon || opacity.highlightedByTutorial;
    this.#section.classList.toggle('highlight-bar', isMarked);
  }

  takeOpacityFromTutorial(): void {
    const asked = Services.tutorialModeService.getAvailableParameters()?.objectOpacity;
    if (!asked) return;
    Services.coloringService.setSelectionOpacity(Number(asked.value) / 100);
    this.refreshOpacity();
    Services.tutorialModeService.validateParameters({ objectOpacity: asked.value });
  }

  takeFromObject(color: string, uuid: string, point: unknown): void {
    const { x, y, z } = point as { x: number; y: number; z: number };
    if (color) this.#picker.setColorFromPick(`#${color}`, uuid, { x, y, z });
  }

  #listen(): void {
    this.#swatch.addEventListener('showPicker', () => {
      this.#isSaved = false;
      this.#releaseTrial = holdOnTrial(this.#picker);
      void inTurn(() => Services.coloringService.storeInitialState(true));
    });
    this.#swatch.addEventListener('changeColor', () => {
      clearTimeout(this.#timer);
      this.#timer = setTimeout(() => void inTurn(() => this.#apply(this.#picker.getValue())), APPLY_DELAY);
    });
    this.#swatch.addEventListener('hidePicker', () => this.#close());
    for (const [name, isOn] of [
      ['showPickerTool', true],
      ['hidePickerTool', false],
    ] as const) {
      this.#swatch.addEventListener(name, () =>
        Services.objectSelectionService.isColorPickerEnabled(isOn, isDrawing()),
      );
    }
    const changeOpacity = async (typed: unknown) => {
      await inTurn(() => this.#changeOpacity(Number(typed)));
      // It may have failed, or have been left out.
      this.refreshOpacity();
      Services.objectSnapshotsCache.onChange();
    };
    this.#section.addEventListener('slider:stop', (event) => changeOpacity(readTold(event, 'value')));
    this.#section.querySelector('#selection-opacity')?.addEventListener('change', (event) => {
      void changeOpacity(readTold(event, 'value') ?? this.model.opacity.value);
    });
  }

  #show(color: string): void {
    this.#pickedColor = color;
    this.#picker.updatePicker(color);
    this.#swatch.style.backgroundColor = color === NO_COLOR ? '' : color;
  }

  #apply(color: string): void {
    if (color === this.#pickedColor) return;
    const { coloringService } = Services;
    if (isAnythingSelected()) coloringService.setSelectionColor(color);
    else if (isDrawing()) coloringService.changeDrawingColor(color);
    this.#pickedColor = color;
    this.#swatch.style.backgroundColor = color;
  }

  #save(color: string, change: ColorChangeData, buttonId: string): void {
    clearTimeout(this.#timer);
    this.#isSaved = true;
    void inTurn(() => {
      this.#apply(color);
      Services.coloringService.finalizeColorChanges(color, change, buttonId).catch(globalThis.reportAppError);
    });
    Services.usageMonitor.appFeatureUsed('colorPicker', true, 'picker', 'save');
  }

  /** Closed without a save, the colours are as before. */
  #close(): void {
    this.#releaseTrial?.();
    clearTimeout(this.#timer);
    Services.usageMonitor.panelHidden('colorPicker');
    const { coloringService } = Services;
    const isSaved = this.#isSaved;
    const end = () => {
      if (!isSaved) coloringService.revertSelectionColor();
      this.#show(coloringService.getSelectionColor(true));
    };
    // What was tried goes back also where all that waits is left out.
    if (isAnythingAhead()) void whenAtRest().then(end);
    else end();
  }

  #changeOpacity(value: number): Promise<void> | undefined {
    // The keyboard reaches the field also while it is off.
    if (!isAnythingSelected() || isToolAtWork()) return undefined;
    if (Number.isNaN(value) || Services.coloringService.hasSelectionOpacity(value / 100)) return undefined;
    const current = readOpacity();
    const { tutorialModeService: player, tutorialRecordService: recorder } = Services;
    const isRecording = recorder.getTutorialRecordingStatus();
    if (isRecording) recorder.registerSelectionChangeIfNeeded();
    if (player.isTutorialMode()) {
      const asked = player.getAvailableParameters()?.objectOpacity;
      if (!asked || asked.validated) {
        this.model.opacity.value = asked ? Number(asked.value) : current;
        return undefined;
      }
      player.validateParameters({ objectOpacity: value });
    }
    const changing = Services.coloringService.setSelectionOpacity(value / 100);
    Services.usageMonitor.appFeatureUsed('colorPicker.opacity', true, 'textBox');
    if (!isRecording) return changing;
    const [changed, before] = [{ objectOpacity: value }, { objectOpacity: current }];
    const label = { objectOpacity: 'Opacity' };
    recorder.recordObjectParameterChanged('editObject', changed, before, label, 'the right side panel');
    return changing;
  }
}

Services.behaviorsManager.registerBehavior('selectionColorPicker', {
  dependencies: ['eventManagerService', 'undoRedoService'],
  attach(section, events, undoRedo) {
    const look = new SelectionLook(section);
    const refreshOn = <Args extends unknown[]>(signal: SimpleEvent<Args>) =>
      signal.subscribe(() => look.refresh(), SUBSCRIBER);
    const { ApplicationTools, Central, Drawing, Tutorial } = events;
    refreshOn(Drawing.DrawingStateChange);
    refreshOn(ApplicationTools.StateChanged);
    refreshOn(Central.SelectedObjectsLengthChanged);
    Central.RegionSelectionChanged.subscribe(() => look.followRegion(), SUBSCRIBER);
    Central.ColorSelectedFromObject.subscribe((...pick) => look.takeFromObject(...pick), SUBSCRIBER);
    events.Transformation.ObjectTransformationCompleted.subscribe(() => look.refreshOpacity(), SUBSCRIBER);
    Tutorial.TutorialActiveStepChanged.subscribe(() => look.highlightForTutorial(), SUBSCRIBER);
    Tutorial.SetObjectParametersFromAutoPlay.subscribe(() => look.takeOpacityFromTutorial(), SUBSCRIBER);
    undoRedo.subscribeForUndoRedoActs(SUBSCRIBER, () => look.refresh());
    look.refresh();
  },
});
