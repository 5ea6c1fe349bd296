import type { SceneObject } from '../../../kernel/geometry/contracts';
import { isStepOf, type StepData, type StepType, type TutorialStep } from '../../../kernel/tutorial/steps';
import type { Tutorial } from '../../../kernel/tutorial/tutorial';
import { findObjectByKey } from '../tutorialOrder';
import type { Expectations } from './expectations';

/** The document that is being played, and how far its active step has come. */
class Playing {
  tutorial: Tutorial | undefined;
  /** The last step is done, or the learner has given up: the tutorial is about to end and asks for nothing more. */
  isEnding = false;
  /** A tool that tells that it goes on still counts as paused: a pause that follows has not come yet. */
  isResuming = false;
  expected: Expectations = {};
  /** The tool whose changes were saved during this step. */
  finalizedToolId: string | undefined;
  /** Keys from this count on were handed out during this step. */
  objectCountAtStep = 0;
  segmentNames: Readonly<Record<string, string>> = {};

  get step(): TutorialStep | undefined {
    return this.isEnding ? undefined : this.tutorial?.getStep(...this.tutorial.getActivePlace());
  }

  /** The data of the active step, when that is of one of these kinds. */
  dataOf<Type extends StepType>(...types: Type[]): StepData<Type> | undefined {
    const { step } = this;
    for (const type of types) if (isStepOf(step, type)) return step.stepData;
    return undefined;
  }

  objectOf(key: string | null | undefined): SceneObject | undefined {
    return this.tutorial && findObjectByKey(this.tutorial, key);
  }

  uuidOf(key: string | null | undefined): string | undefined {
    return this.tutorial?.getObjectUUID(key);
  }
}

export const playing = new Playing();
