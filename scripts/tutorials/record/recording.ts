import { mapRegionLists, type RegionLists } from '../../../kernel/tutorial/regionLists';
import type { StepData, StepSelection, StepType } from '../../../kernel/tutorial/steps';
import type { Tutorial } from '../../../kernel/tutorial/tutorial';
import { TutorialV2 } from '../../../kernel/tutorial/tutorialV2';
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import type { RegionPickingModeName } from '../../tools/regionPickingModes';
import type { StepParameters } from '../../transform/stepParameters';
import type { RenderingToggles } from '../cleanUp';

interface NewStep<Type extends StepType> {
  title: string;
  description: string;
  /** The last word of a key under "tutorials/actionTypes/". */
  category: string;
  data: StepData<Type>;
  selection?: StepSelection | null;
  /** Opens a group of this title first. */
  group?: string | false;
}

/** As it will be in the file, and out of reach of whatever the tool does with its own records later. */
export const copyAsSaved = <Value>(value: Value): Value => JSON.parse(JSON.stringify(value));

/** The document that is being recorded, and what the next steps are compared with. */
class Recording {
  isOn = false;
  /** An undo or redo puts tools and panels back: nothing that they report meanwhile is the author's doing. */
  isRestoring = false;
  tutorial: Tutorial | undefined;
  /** That of the tutorial when it was last saved, shared or opened. */
  savedText: string | undefined;
  lastToolId: string | null = null;
  lastToolName: string | null = null;
  lastPickingMode: RegionPickingModeName | null = null;
  /** The two baselines are replaced, never changed: snapshots share them. */
  objectBaseline: readonly string[] = [];
  regionBaseline: RegionLists = mapRegionLists(() => []);
  transformationBaseline: StepParameters | null = null;
  toggles: RenderingToggles | undefined;

  get isListening(): boolean {
    return this.isOn && !this.isRestoring;
  }

  /** The document keeps the data as it is given. */
  addStep<Type extends StepType>(type: Type, { title, description, category, data, selection, group }: NewStep<Type>) {
    const { tutorial } = this;
    if (!this.isListening || !tutorial) return;
    if (group && tutorial instanceof TutorialV2) tutorial.addGroup(group, '');
    tutorial.addStep(title, description, text(`tutorials/actionTypes/${category}`), type, data, selection);
    Services.eventManagerService.tutorialStepAmountChanged();
  }

  takeActiveTool(): void {
    this.lastToolId = Services.toolsAPI.activeToolId() ?? null;
    this.lastToolName = Services.toolsAPI.activeToolName() ?? null;
  }

  keyOf(uuid: string | undefined): string | undefined {
    return uuid === undefined ? undefined : this.tutorial?.getObjectKey(uuid);
  }

  keysOf(uuids: readonly string[]): string[] {
    return uuids.flatMap((uuid) => this.keyOf(uuid) ?? []);
  }
}

export const recording = new Recording();
