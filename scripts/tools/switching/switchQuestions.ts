import type { LocalizationService } from '../../core/localizationService';
import type { ChoiceOptions } from '../../ui/dialogs/dialogsHelper';
import type { Tool } from '../tool';
import { KnownToolsTypes, type ToolEnding } from '../toolEnumerations';
import type { ToolFramework } from './toolFramework';

export type SwitchAnswer = ToolEnding | 'resetAnimations' | 'resetDrawings' | 'continueTransition' | 'clearSelection';

/** Words the questions that stand between the user and the next tool. */
export class SwitchQuestions {
  readonly #framework: ToolFramework;
  readonly #localization: LocalizationService;

  constructor(framework: ToolFramework, localization: LocalizationService) {
    this.#framework = framework;
    this.#localization = localization;
  }

  /** What has to be asked before the tool may start; nothing when no work and no selection is at stake. */
  before(newTool: Tool): ChoiceOptions<SwitchAnswer> | undefined {
    const { explicitSaveTool, statistics } = this.#framework;
    if (explicitSaveTool) return this.aboutPendingWork(explicitSaveTool, newTool);
    const selected = this.#framework.surroundings.selectedObjects();
    const names = { newToolName: newTool.getName() };
    if (
      newTool.confirmationOfAnimationResetingIsRequired() &&
      selected.some(({ geometry }) => geometry.hasAnimationsRecorded())
    ) {
      return this.#yesOrNo('animationResetWarnOnToolSwitch', 'confirmAnimationsReset', 'resetAnimations', names);
    }
    const aboutDrawing = this.aboutDrawing(newTool);
    if (aboutDrawing) return aboutDrawing;
    if (newTool.warnAboutNonManifoldResult() && statistics.regionSelected && !statistics.profileSelected) {
      const message = 'confirmToolEnableAfterNonManifoldWarn';
      return this.#yesOrNo('regionNonManifoldWarnOnToolSwitch', message, 'continueTransition', names);
    }
    return newTool.clearRegionSelectionOnActivation() && statistics.regionSelected
      ? this.aboutRegionSelection(newTool)
      : undefined;
  }

  aboutDrawing(newTool: Tool): ChoiceOptions<SwitchAnswer> | undefined {
    const selected = this.#framework.surroundings.selectedObjects();
    if (!newTool.confirmationOfDrawingResettingIsRequired(selected)) return undefined;
    const names = { newToolName: newTool.getName() };
    return this.#yesOrNo('drawingResetWarnOnToolSwitch', 'confirmDrawingReset', 'resetDrawings', names);
  }

  aboutRegionSelection(newTool: Tool): ChoiceOptions<SwitchAnswer> {
    const message = 'confirmRegionSelectionClearingByToolChange';
    const names = { newToolName: newTool.getName() };
    const options = this.#yesOrNo('autoClearRegionSelectionOnToolSwitch', message, 'clearSelection', names);
    return { ...options, skipInTutorialMode: true, tutorialModeDefaultValue: 'clearSelection' };
  }

  aboutPendingWork(pending: Tool, newTool: Tool, alwaysWarnOfRegions = false): ChoiceOptions<SwitchAnswer> {
    const names = { newToolName: newTool.getName(), oldToolName: pending.getNameForCancellation() };
    const ofSelection = pending.typeId === KnownToolsTypes.selection;
    const losesRegions = newTool.clearRegionSelectionOnActivation();
    const { regionSelected } = this.#framework.statistics;
    const warns = alwaysWarnOfRegions
      ? regionSelected
      : (regionSelected || ofSelection) && losesRegions && newTool.askConformationForRegionSelectionClearing();
    const notifications = warns
      ? [{ text: this.#text('messages/regionSelectionWillBeLostAfterThisAction'), type: 'warning' as const }]
      : [];
    const common = { title: this.#text('dialogs/toolChange/title'), notifications, ...this.#remembering() };

    if (ofSelection && losesRegions) {
      return {
        ...common,
        choiceId: 'toolsTransitionModeWithDiscardedSelection',
        message: this.#text('messages/confirmToolSwitchWithSelectionLoss', names),
        choices: [this.#choice('discardChanges', 'buttons/yes', 'buttons/confirmToolSwitch/discardChanges/tooltip')],
        showDefaultCancel: true,
        cancelText: this.#text('buttons/no'),
      };
    }
    if (pending.isSaveConfirmationNotRequired()) {
      return {
        ...common,
        choiceId: 'toolsTransitionModeWithoutSave',
        message: this.#text('messages/confirmToolSwitchWithoutSave', names),
        choices: [this.#choice('saveChanges', 'buttons/yes', 'buttons/yes')],
        showDefaultCancel: true,
      };
    }
    const key = 'buttons/confirmToolSwitch';
    return {
      ...common,
      choiceId: 'toolsTransitionMode',
      message: this.#text('messages/confirmToolSwitch', names),
      choices: [
        this.#choice('saveChanges', `${key}/saveChanges/text`, `${key}/saveChanges/tooltip`),
        this.#choice('discardChanges', `${key}/discardChanges/text`, `${key}/discardChanges/tooltip`),
      ],
      showDefaultCancel: true,
    };
  }

  #yesOrNo(choiceId: string, message: string, value: SwitchAnswer, names: object): ChoiceOptions<SwitchAnswer> {
    return {
      title: this.#text('dialogs/toolChange/title'),
      choiceId,
      message: this.#text(`messages/${message}`, names),
      choices: [this.#choice(value, 'buttons/yes')],
      showDefaultCancel: true,
      buttonSizeClass: 'btn-yes-or-no-size',
      ...this.#remembering(),
    };
  }

  #choice(value: SwitchAnswer, text: string, tooltip?: string) {
    return { value, text: this.#text(text), ...(tooltip ? { tooltip: this.#text(tooltip) } : {}) };
  }

  #remembering = () => ({ rememberChoiceText: this.#text('messages/rememberMyChoice') });
  #text = (key: string, names?: object): string => this.#localization.tryResolveTemplateString(key, names);
}
