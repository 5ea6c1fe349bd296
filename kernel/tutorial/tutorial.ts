import { THREEkv } from '../base/namespace';
import type { ParameterValues, StepSelection, TutorialStep } from './steps';

declare module '../base/namespace' {
  interface KernelMembers {
    Tutorial: typeof Tutorial;
  }
}

export const DEFAULT_DESCRIPTION = "In this tutorial, you'll learn how to use Corvane";
export const STEP_TEXTS = ['stepTitle', 'stepDescription', 'actionType', 'detailsDescription'] as const;

export type StepTextName = (typeof STEP_TEXTS)[number];
export type StepTexts = Record<StepTextName, string>;

/** Of the grid, in millimetres. */
export interface TutorialWorkspace {
  size: number;
  step: number;
}

export const makeDefaultWorkspace = (): TutorialWorkspace => ({ size: 700, step: 50 });
export const stepKeyOf = (index: number): string => `step_${index}`;

/** Version 1 finds a step by its key, version 2 by its group and its place there. */
export type StepPlace = [key: string, groupId: number, stepId: number];

export interface StepIndices {
  groupId: number;
  stepId: number;
}

export interface TutorialStepRow extends StepIndices, StepTexts {
  key: string;
  stepIndex: number;
  groupTitle: string;
  groupDescription: string;
}

/** Only the document that made it can read it: its text names the data of steps by number. */
export interface TutorialUndoSnapshot {
  dataString: string;
  objectCount: number;
  stepAmount: number;
  objectMapString: string;
}

export type TutorialArguments = [
  id?: string,
  name?: string,
  version?: number,
  created?: number,
  imageSrc?: string,
  status?: string,
];

const isShelved = (member: string) => member === 'stepData' || member === 'selection';

/** Steps that a learner repeats, and the keys by which they name the objects of the scene. */
export abstract class Tutorial<Content extends { workspaceSettings: TutorialWorkspace } = TutorialContent> {
  _objectCount = 0;
  /** In the order in which the objects were entered. */
  _objectMap = new Map<string, string>();
  _objectUUIDMap = new Map<string, string>();
  _stepAmount = 0;
  _activeStep = 0;
  _id: string;
  _name: string;
  _version: number;
  _created: number;
  _imageSrc: string;
  _status: string;
  abstract _data: Content;
  _preparedStepsDescriptions = new Map<string, string>();
  /** The data of steps never changes and may hold whole files: all snapshots share it from here. */
  readonly #shelf: object[] = [];
  readonly #shelfPlaces = new Map<object, number>();
  #lastSnapshotText = '';

  constructor(...[id, name, version, created, imageSrc, status]: TutorialArguments) {
    this._id = id ?? Math.random().toString(36).slice(2);
    this._name = name ?? 'New Tutorial';
    this._version = version ?? 0;
    this._created = created ?? Date.now();
    this._imageSrc = imageSrc ?? '';
    this._status = status ?? 'inactive';
  }

  abstract clone(): Tutorial<Content>;
  /** Throws when the content is not that of a tutorial. */
  abstract setFromUnpackedString(content: ParameterValues): void;
  /** Answers the key of the new step. */
  abstract addStep(
    title: string,
    description: string,
    actionType: string,
    type: string,
    stepData: ParameterValues,
    selection?: StepSelection | null,
  ): string;
  abstract getAllSteps(): TutorialStep[];
  abstract getStepsForUI(): TutorialStepRow[];
  abstract getStep(...place: StepPlace): TutorialStep | undefined;
  abstract getStepText(name: StepTextName, ...place: StepPlace): string | undefined;
  abstract setStepText(name: StepTextName, text: string, ...place: StepPlace): void;
  abstract getTitle(): string;
  abstract setTitle(title: string): void;
  abstract getDescription(): string;
  abstract setDescription(description: string): void;
  abstract getActiveGroupIndex(): number;
  abstract getActiveGroupStepIndex(): number;
  abstract getNextStepIndices(groupId: number, stepId: number): StepIndices;
  abstract getPrevStepIndices(groupId: number, stepId: number): StepIndices;
  /** Writes the present texts into restored content, where that has the same step at the same place. */
  protected abstract keepTextsIn(restored: Content): void;

  /** Rewrites steps that name tools or values of earlier days. */
  updateOlderVersions(): void {}

  packToString(): string {
    return JSON.stringify(this._data);
  }

  packForUndoRedo(): TutorialUndoSnapshot {
    const text = JSON.stringify(this._data, (member, value) => (isShelved(member) ? this.#shelve(value) : value));
    if (text !== this.#lastSnapshotText) this.#lastSnapshotText = text;
    return {
      dataString: this.#lastSnapshotText,
      objectCount: this._objectCount,
      stepAmount: this._stepAmount,
      objectMapString: JSON.stringify(Object.fromEntries(this._objectMap)),
    };
  }

  /** Texts that the author has edited since the snapshot stay. */
  setFromUndoRedo({ dataString, objectCount, stepAmount, objectMapString }: TutorialUndoSnapshot): void {
    const restored: Content = JSON.parse(dataString, (member, value) =>
      isShelved(member) && typeof value === 'number' ? this.#shelf[value] : value,
    );
    this._objectCount = objectCount;
    this._stepAmount = stepAmount;
    this._objectMap = new Map(Object.entries<string>(JSON.parse(objectMapString)));
    this._objectUUIDMap = new Map([...this._objectMap].map(([key, uuid]) => [uuid, key]));
    this.keepTextsIn(restored);
    this._data = restored;
  }

  getLastStepData(): TutorialStep | null {
    return this.getAllSteps().at(-1) ?? null;
  }

  getUsedTools(): { id: string; name: string }[] {
    return this.getAllSteps().flatMap(({ stepData: { toolId, toolName } }) =>
      typeof toolId === 'string' && toolId !== 'boolean' ? [{ id: toolId, name: String(toolName ?? toolId) }] : [],
    );
  }

  getUniqueTools(): Record<string, string> {
    return Object.fromEntries(this.getUsedTools().map(({ id, name }) => [id, name]));
  }

  getStepAmount(): number {
    return this._stepAmount;
  }

  getActiveStepIndex(): number {
    return this._activeStep;
  }

  getActivePlace(): StepPlace {
    return [stepKeyOf(this._activeStep), this.getActiveGroupIndex(), this.getActiveGroupStepIndex()];
  }

  nextStep(): void {
    this._activeStep++;
  }

  getStepType(...place: StepPlace): string | undefined {
    return this.getStep(...place)?.type;
  }

  getStepData(...place: StepPlace): ParameterValues | undefined {
    return this.getStep(...place)?.stepData;
  }

  getStepTitle(...place: StepPlace): string | undefined {
    return this.getStepText('stepTitle', ...place);
  }

  getStepDescription(...place: StepPlace): string | undefined {
    return this.getStepText('stepDescription', ...place);
  }

  getStepActionType(...place: StepPlace): string | undefined {
    return this.getStepText('actionType', ...place);
  }

  getStepDetailsDescription(...place: StepPlace): string | undefined {
    return this.getStepText('detailsDescription', ...place);
  }

  setStepTitle(key: string, groupId: number, stepId: number, text: string): void {
    this.setStepText('stepTitle', text, key, groupId, stepId);
  }

  setStepDescription(key: string, groupId: number, stepId: number, text: string): void {
    this.setStepText('stepDescription', text, key, groupId, stepId);
  }

  setStepActionType(key: string, groupId: number, stepId: number, text: string): void {
    this.setStepText('actionType', text, key, groupId, stepId);
  }

  setStepDetailsDescription(key: string, groupId: number, stepId: number, text: string): void {
    this.setStepText('detailsDescription', text, key, groupId, stepId);
  }

  getWorkspaceSettings(): TutorialWorkspace {
    return this._data.workspaceSettings;
  }

  setWorkspaceSettings(settings: TutorialWorkspace): void {
    this._data.workspaceSettings = settings;
  }

  /** Recorder and player enter the same objects in the same order, so that a key names an object and its twin. */
  addObjectToMap(uuid: string): void {
    if (this._objectUUIDMap.has(uuid)) return;
    const key = `object_${this._objectCount++}`;
    this._objectMap.set(key, uuid);
    this._objectUUIDMap.set(uuid, key);
  }

  getLastObjectUUID(): string | undefined {
    return this._objectMap.get(`object_${this._objectCount - 1}`);
  }

  /** The next object takes its key. */
  removeLastObjectFromMap(): void {
    const uuid = this.getLastObjectUUID();
    if (uuid === undefined) return;
    this._objectMap.delete(`object_${--this._objectCount}`);
    this._objectUUIDMap.delete(uuid);
  }

  getObjectKey(uuid: string): string | undefined {
    return this._objectUUIDMap.get(uuid);
  }

  getObjectUUID(key: string | null | undefined): string | undefined {
    return key ? this._objectMap.get(key) : undefined;
  }

  /** An object without a key comes after all that have one. */
  getObjectIndex(uuid: string): number {
    const key = this.getObjectKey(uuid);
    return key ? Number(key.slice('object_'.length)) : this._objectCount;
  }

  protected copyInto<Copy extends Tutorial<Content>>(copy: Copy): Copy {
    const { _objectCount, _stepAmount, _activeStep, _id, _name, _version, _created, _imageSrc, _status } = this;
    const { _objectMap, _objectUUIDMap, _data, _preparedStepsDescriptions } = this;
    return Object.assign(
      copy,
      { _objectCount, _stepAmount, _activeStep, _id, _name, _version, _created, _imageSrc, _status },
      structuredClone({ _objectMap, _objectUUIDMap, _data, _preparedStepsDescriptions }),
    );
  }

  #shelve(value: unknown): unknown {
    if (typeof value !== 'object' || value === null) return value;
    if (!this.#shelfPlaces.has(value)) this.#shelfPlaces.set(value, this.#shelf.push(value) - 1);
    return this.#shelfPlaces.get(value);
  }
}

/** What the content of every version has. */
export interface TutorialContent {
  workspaceSettings: TutorialWorkspace;
}

THREEkv.Tutorial = Tutorial;
