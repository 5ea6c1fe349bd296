import { isRecord } from '../base/isRecord';
import { THREEkv } from '../base/namespace';
import { readText } from '../base/readText';
import type { ParameterValues, StepSelection, TutorialStep } from './steps';
import { readList, readRecord, readStep, readWorkspace } from './storedContent';
import {
  DEFAULT_DESCRIPTION,
  makeDefaultWorkspace,
  STEP_TEXTS,
  type StepIndices,
  type StepPlace,
  type StepTextName,
  stepKeyOf,
  Tutorial,
  type TutorialArguments,
  type TutorialContent,
  type TutorialStepRow,
} from './tutorial';

declare module '../base/namespace' {
  interface KernelMembers {
    TutorialV2: typeof TutorialV2;
  }
}

/** A text by language; only English is written and read. */
interface Translated {
  en: string;
}

type Step = TutorialStep & Record<StepTextName, Translated>;

interface StepGroup {
  groupTitle: Translated;
  groupDescription: Translated;
  steps: Step[];
}

interface Content extends TutorialContent {
  version: 2;
  created: number;
  title: Translated;
  description: Translated;
  stepGroups: StepGroup[];
}

const makeGroup = (title: string, description: string): StepGroup => ({
  groupTitle: { en: title },
  groupDescription: { en: description },
  steps: [],
});

const readTranslated = (value: unknown): Translated =>
  isRecord(value) ? { ...value, en: readText(value.en) } : { en: '' };

function readGroupStep(value: unknown): Step {
  const step = readRecord(value, 'a step');
  return {
    ...readStep(step),
    stepTitle: readTranslated(step.stepTitle),
    stepDescription: readTranslated(step.stepDescription),
    actionType: readTranslated(step.actionType),
    detailsDescription: readTranslated(step.detailsDescription),
  };
}

function readGroup(value: unknown): StepGroup {
  const { groupTitle, groupDescription, steps } = readRecord(value, 'a group of steps');
  return {
    groupTitle: readTranslated(groupTitle),
    groupDescription: readTranslated(groupDescription),
    steps: readList(steps, 'the list of steps').map(readGroupStep),
  };
}

/** The present form: steps in groups, each with its texts. */
export class TutorialV2 extends Tutorial<Content> {
  _data: Content = {
    version: 2,
    created: this._created,
    workspaceSettings: makeDefaultWorkspace(),
    title: { en: this._name },
    description: { en: DEFAULT_DESCRIPTION },
    stepGroups: [makeGroup('', '')],
  };
  _activeGroup = 0;
  _activeGroupStep = 0;

  constructor(...[id, name, , ...rest]: TutorialArguments) {
    super(id, name, 2, ...rest);
  }

  clone(): TutorialV2 {
    const { _activeGroup, _activeGroupStep } = this;
    return Object.assign(this.copyInto(new TutorialV2()), { _activeGroup, _activeGroupStep });
  }

  setFromUnpackedString(content: ParameterValues): void {
    const groups = readList(content.stepGroups, 'the list of steps').map(readGroup);
    // Playing reads the first step of every group.
    const stepGroups = groups.filter(({ steps }) => steps.length > 0);
    if (typeof content.created === 'number') this._created = content.created;
    this._data = {
      ...content,
      version: 2,
      created: this._created,
      workspaceSettings: readWorkspace(content.workspaceSettings),
      title: readTranslated(content.title),
      description: readTranslated(content.description),
      stepGroups: stepGroups.length > 0 ? stepGroups : [makeGroup('', '')],
    };
    this._stepAmount = this.getAllSteps().length;
  }

  unpackFromString(text: string): void {
    this.setFromUnpackedString(readRecord(JSON.parse(text), 'its content'));
  }

  /** Takes the place of a group that has stayed empty. */
  addGroup(title: string, description: string): void {
    const { stepGroups } = this._data;
    if (stepGroups.at(-1)?.steps.length === 0) stepGroups.pop();
    stepGroups.push(makeGroup(title, description));
  }

  addStep(
    title: string,
    description: string,
    actionType: string,
    type: string,
    stepData: ParameterValues,
    selection: StepSelection | null = null,
  ): string {
    this._data.stepGroups.at(-1)?.steps.push({
      type,
      stepData,
      selection,
      stepTitle: { en: title },
      stepDescription: { en: description },
      actionType: { en: actionType },
      detailsDescription: { en: '' },
    });
    return stepKeyOf(this._stepAmount++);
  }

  getAllSteps(): TutorialStep[] {
    return this._data.stepGroups.flatMap(({ steps }) => steps);
  }

  getStepsForUI(): TutorialStepRow[] {
    return this._data.stepGroups
      .flatMap((group, groupId) => group.steps.map((step, stepId) => ({ group, groupId, step, stepId })))
      .map(({ group, groupId, step, stepId }, stepIndex) => ({
        key: stepKeyOf(stepIndex),
        stepIndex,
        groupId,
        stepId,
        groupTitle: group.groupTitle.en,
        groupDescription: group.groupDescription.en,
        stepTitle: step.stepTitle.en,
        stepDescription: step.stepDescription.en,
        actionType: step.actionType.en,
        detailsDescription: step.detailsDescription.en,
      }));
  }

  getStep(...[, groupId, stepId]: StepPlace): Step | undefined {
    return this._data.stepGroups[groupId]?.steps[stepId];
  }

  getStepText(name: StepTextName, ...place: StepPlace): string | undefined {
    return this.getStep(...place)?.[name].en;
  }

  setStepText(name: StepTextName, text: string, ...place: StepPlace): void {
    const step = this.getStep(...place);
    if (step) step[name].en = text;
  }

  getTitle(): string {
    return this._data.title.en;
  }

  setTitle(title: string): void {
    this._data.title.en = title;
  }

  getDescription(): string {
    return this._data.description.en;
  }

  setDescription(description: string): void {
    this._data.description.en = description;
  }

  getActiveGroupIndex(): number {
    return this._activeGroup;
  }

  getActiveGroupStepIndex(): number {
    return this._activeGroupStep;
  }

  override nextStep(): void {
    super.nextStep();
    const { groupId, stepId } = this.getNextStepIndices(this._activeGroup, this._activeGroupStep);
    this._activeGroup = groupId;
    this._activeGroupStep = stepId;
  }

  getNextStepIndices(groupId: number, stepId: number): StepIndices {
    return stepId >= this.#lastStepOf(groupId) ? { groupId: groupId + 1, stepId: 0 } : { groupId, stepId: stepId + 1 };
  }

  getPrevStepIndices(groupId: number, stepId: number): StepIndices {
    return stepId > 0
      ? { groupId, stepId: stepId - 1 }
      : { groupId: groupId - 1, stepId: this.#lastStepOf(groupId - 1) };
  }

  protected keepTextsIn(restored: Content): void {
    restored.title = this._data.title;
    restored.description = this._data.description;
    for (const [groupId, group] of restored.stepGroups.entries()) {
      const present = this._data.stepGroups[groupId];
      for (const [stepId, step] of group.steps.entries()) {
        const presentStep = present?.steps[stepId];
        if (presentStep?.type !== step.type || presentStep.stepData !== step.stepData) continue;
        for (const name of STEP_TEXTS) step[name] = presentStep[name];
        group.groupTitle = present.groupTitle;
        group.groupDescription = present.groupDescription;
      }
    }
  }

  #lastStepOf(groupId: number): number {
    return (this._data.stepGroups[groupId]?.steps.length ?? 0) - 1;
  }
}

THREEkv.TutorialV2 = TutorialV2;
