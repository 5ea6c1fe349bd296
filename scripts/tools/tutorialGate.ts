import type { TutorialModeService } from '../tutorials/tutorialModeService';
import type { TutorialRecordService } from '../tutorials/tutorialRecordService';

/** An action that a playing tutorial may refuse, and a recorded one writes down. */
export interface GatedAction<Result = unknown> {
  /** Whether the active step asks for the action; asked only while a tutorial plays. */
  isExpected(player: TutorialModeService): boolean;
  /** The dictionary key of the warning on a refusal; without one the refusal is silent. */
  warning?: string;
  warningValues?: Readonly<Record<string, unknown>>;
  /** Gives the refused control its value back: the validated, the default or the stored one. */
  giveBack?(player: TutorialModeService): void;
  perform(): Result | Promise<Result>;
  /** Tells the player what was done. */
  report?(player: TutorialModeService, result: Result): void;
  /** Adds the step of the recording; what the user selected before comes ahead of it. */
  record?(recorder: TutorialRecordService, result: Result): void;
}

/** Whether a tutorial plays, for the models of panels. */
export type IsTutorialPlaying = () => boolean;
/** Answers undefined when the tutorial refused the action. */
export type PerformGated = <Result>(action: GatedAction<Result>) => Promise<Result | undefined>;
