/*
 * Answers questions about the tutorial being played from the shared `playing` state. The active
 * step and the previews get their texts through `readTexts`, where `describe` resolves the
 * keywords of a description. A description resolved while its step is active is remembered, so
 * later previews repeat that wording even if objects have been renamed since.
 */
import { isRecord } from '../../../kernel/base/isRecord';
import type { ParameterValues, StepData, StepType, TutorialStep } from '../../../kernel/tutorial/steps';
import { type StepPlace, stepKeyOf, type Tutorial } from '../../../kernel/tutorial/tutorial';
import { playing } from './playing';
import { rulesOf } from './stepKinds';

interface TutorialStepTexts {
  title: string;
  /** With its keywords resolved. */
  stepDescription: string;
  actionType: string;
  detailsDescription: string;
}

export interface ActiveTutorialStep extends TutorialStepTexts {
  /**
   * Taken from `_activeStep`, in the numbering that `stepKeyOf` expects.
   */
  currentStep: number;
  currentGroup: number;
  currentGroupStep: number;
  stepAmount: number;
  data: TutorialStep;
}

/** The names are those that things had when the step began. */
function describe(tutorial: Tutorial, place: StepPlace): string {
  const [key] = place;
  const known = tutorial._preparedStepsDescriptions.get(key);
  if (known !== undefined) return known;
  const recorded = tutorial.getStepDescription(...place) ?? '';
  // A step without rules, or whose rules answer nothing, keeps its recorded text, keywords
  // included.
  const description = rulesOf(tutorial.getStep(...place))?.describe(recorded) ?? recorded;
  // Only the active step is remembered. Storing a preview of another step would fix its names
  // before that step begins.
  if (key === stepKeyOf(tutorial._activeStep)) tutorial._preparedStepsDescriptions.set(key, description);
  return description;
}

const readTexts = (tutorial: Tutorial, place: StepPlace): TutorialStepTexts => ({
  title: tutorial.getStepTitle(...place) ?? '',
  stepDescription: describe(tutorial, place),
  actionType: tutorial.getStepActionType(...place) ?? '',
  detailsDescription: tutorial.getStepDetailsDescription(...place) ?? '',
});

/** Ask this first: without a tutorial every question is answered with no. */
export const isTutorialMode = (): boolean => playing.tutorial !== undefined;

export const getActiveTutorial = (): Tutorial | undefined => playing.tutorial;

export function getActiveStep(): ActiveTutorialStep | null {
  const { tutorial } = playing;
  const place = tutorial?.getActivePlace();
  const data = place && tutorial?.getStep(...place);
  // Null also when a tutorial is loaded but has no active place, or no step is found there.
  if (!tutorial || !place || !data) return null;
  const [, currentGroup, currentGroupStep] = place;
  const { _activeStep: currentStep, _stepAmount: stepAmount } = tutorial;
  return { ...readTexts(tutorial, place), currentStep, currentGroup, currentGroupStep, stepAmount, data };
}

export const getActiveStepType = (): string | undefined => playing.step?.type;

/** With its types; undefined while the active step is of another kind. */
export const getActiveStepData = <Type extends StepType>(type: Type): StepData<Type> | undefined =>
  playing.dataOf(type);

export function getStepPreviewData(step: number, group: number, groupStep: number): TutorialStepTexts | null {
  const { tutorial } = playing;
  const place: StepPlace = [stepKeyOf(step), group, groupStep];
  // The step is looked up first, so a place without one gives null and not a set of empty texts.
  return tutorial?.getStep(...place) ? readTexts(tutorial, place) : null;
}

export function getAdditionalData(): ParameterValues | null {
  const additionalData = playing.step?.stepData.additionalData;
  // A missing value, or one that is no record, is answered with null.
  return isRecord(additionalData) ? additionalData : null;
}

export function setSegmentsNamesMap(names: Readonly<Record<string, string>>): void {
  // Replaces the whole map; names from an earlier call aren't merged in.
  playing.segmentNames = names;
}
