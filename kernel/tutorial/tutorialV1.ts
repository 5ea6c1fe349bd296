import { isRecord } from '../base/isRecord';
import { THREEkv } from '../base/namespace';
import { readText } from '../base/readText';
import { upgradeStep } from './retiredSteps';
import type { ParameterValues, StepSelection, TutorialStep } from './steps';
import { readRecord, readStep, readWorkspace } from './storedContent';
import {
  DEFAULT_DESCRIPTION,
  makeDefaultWorkspace,
  type StepIndices,
  type StepPlace,
  type StepTextName,
  type StepTexts,
  stepKeyOf,
  Tutorial,
  type TutorialArguments,
  type TutorialContent,
  type TutorialStepRow,
} from './tutorial';

declare module '../base/namespace' {
  interface KernelMembers {
    TutorialV1: typeof TutorialV1;
  }
}

/** Title and description, and under the key of each step its texts. */
type Translation = Record<string, unknown>;

interface Content extends TutorialContent {
  translations: { english: Translation };
  steps: Record<string, TutorialStep>;
}

const ONLY_GROUP: StepIndices = { groupId: 0, stepId: 0 };

/** The first form: a flat list of steps, with the texts apart. It is still read and played. */
export class TutorialV1 extends Tutorial<Content> {
  _data: Content = {
    workspaceSettings: makeDefaultWorkspace(),
    translations: { english: { title: this._name, description: DEFAULT_DESCRIPTION } },
    steps: {},
  };

  constructor(...[id, name, version = 1, ...rest]: TutorialArguments) {
    super(id, name, version, ...rest);
  }

  clone(): TutorialV1 {
    return this.copyInto(new TutorialV1());
  }

  setFromUnpackedString(content: ParameterValues): void {
    const translations = readRecord(content.translations, 'the texts');
    const steps = Object.entries(readRecord(content.steps, 'the list of steps'));
    this._data = {
      ...content,
      workspaceSettings: readWorkspace(content.workspaceSettings),
      translations: { ...translations, english: readRecord(translations.english, 'the English texts') },
      steps: Object.fromEntries(steps.map(([key, step]) => [key, readStep(readRecord(step, 'a step'))])),
    };
    this._stepAmount = steps.length;
  }

  override updateOlderVersions(): void {
    const steps = Object.entries(this._data.steps).flatMap(([key, step]) =>
      upgradeStep({ ...step, ...this.#textsOf(key) }),
    );
    this._data.steps = {};
    this._data.translations.english = { title: this.getTitle(), description: this.getDescription() };
    this._stepAmount = 0;
    for (const { stepTitle, stepDescription, actionType, detailsDescription, type, stepData, selection } of steps) {
      const key = this.addStep(stepTitle, stepDescription, actionType, type, stepData, selection);
      this.setStepDetailsDescription(key, 0, 0, detailsDescription);
    }
  }

  addStep(
    stepTitle: string,
    stepDescription: string,
    actionType: string,
    type: string,
    stepData: ParameterValues,
    selection: StepSelection | null = null,
  ): string {
    const key = stepKeyOf(this._stepAmount++);
    this._data.steps[key] = { type, stepData, selection };
    this.#english[key] = { stepTitle, stepDescription, actionType, detailsDescription: '' };
    return key;
  }

  getAllSteps(): TutorialStep[] {
    return Object.values(this._data.steps);
  }

  getStepsForUI(): TutorialStepRow[] {
    return Array.from({ length: this._stepAmount }, (_, stepIndex) => {
      const key = stepKeyOf(stepIndex);
      return { key, stepIndex, ...ONLY_GROUP, groupTitle: '', groupDescription: '', ...this.#textsOf(key) };
    });
  }

  getStep(...[key]: StepPlace): TutorialStep | undefined {
    return Object.hasOwn(this._data.steps, key) ? this._data.steps[key] : undefined;
  }

  getStepText(name: StepTextName, ...place: StepPlace): string | undefined {
    return this.getStep(...place) && this.#textsOf(place[0])[name];
  }

  setStepText(name: StepTextName, text: string, ...place: StepPlace): void {
    if (this.getStep(...place)) this.#english[place[0]] = { ...this.#textsOf(place[0]), [name]: text };
  }

  getTitle(): string {
    return readText(this.#english.title);
  }

  setTitle(title: string): void {
    this.#english.title = title;
  }

  getDescription(): string {
    return readText(this.#english.description);
  }

  setDescription(description: string): void {
    this.#english.description = description;
  }

  getActiveGroupIndex(): number {
    return 0;
  }

  getActiveGroupStepIndex(): number {
    return 0;
  }

  getNextStepIndices(): StepIndices {
    return ONLY_GROUP;
  }

  getPrevStepIndices(): StepIndices {
    return ONLY_GROUP;
  }

  protected keepTextsIn({ translations: { english }, steps }: Content): void {
    english.title = this.getTitle();
    english.description = this.getDescription();
    for (const [key, { type, stepData }] of Object.entries(steps)) {
      const present = this.getStep(key, 0, 0);
      if (present?.type === type && present.stepData === stepData) english[key] = this.#textsOf(key);
    }
  }

  get #english(): Translation {
    return this._data.translations.english;
  }

  #textsOf(key: string): StepTexts {
    const stored = this.#english[key];
    const texts = isRecord(stored) ? stored : {};
    return {
      stepTitle: readText(texts.stepTitle),
      stepDescription: readText(texts.stepDescription),
      actionType: readText(texts.actionType),
      detailsDescription: readText(texts.detailsDescription),
    };
  }
}

THREEkv.TutorialV1 = TutorialV1;
