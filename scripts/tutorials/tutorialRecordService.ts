/*
 * Joins the recording modules into one object and registers it as a service. Each module
 * contributes its exported functions, and callers reach them all through that single object. The
 * service type is derived from the object, so a function newly exported by a module appears in
 * both without further edits here.
 */
import { Services } from '../core/services';
import * as buttonSteps from './record/buttonSteps';
import * as generatorUses from './record/generatorUses';
import * as importSteps from './record/importSteps';
import * as lifeCycle from './record/lifeCycle';
import * as macroUses from './record/macroUses';
import * as materialSteps from './record/materialSteps';
import * as measuringSteps from './record/measuringSteps';
import * as objectSteps from './record/objectSteps';
import * as plainUses from './record/plainUses';
import * as pointerSteps from './record/pointerSteps';
import * as selectionSteps from './record/selectionSteps';
import * as snapshots from './record/snapshots';
import * as sweepUses from './record/sweepUses';
import * as toolSteps from './record/toolSteps';
import * as transformationUse from './record/transformationUse';

export type { TutorialSnapshot } from './record/snapshots';
export type { ParameterLabels } from './record/stepTexts';

/**
 * Export names must be unique across these modules: on a clash the later spread silently replaces
 * the earlier function.
 */
const recorder = {
  ...lifeCycle,
  ...selectionSteps,
  ...snapshots,
  ...toolSteps,
  ...buttonSteps,
  ...pointerSteps,
  ...objectSteps,
  ...materialSteps,
  ...measuringSteps,
  ...importSteps,
  ...transformationUse,
  ...plainUses,
  ...generatorUses,
  ...sweepUses,
  ...macroUses,
};

type Recorder = typeof recorder;

/** Records what the user does as the steps of a tutorial: single actions, and whole uses of tools. */
export interface TutorialRecordService extends Recorder {}

/**
 * Merged into the shared map, so that the service name is known and typed wherever Services is
 * used.
 */
declare module '../core/services' {
  interface ServiceMap {
    tutorialRecordService: TutorialRecordService;
  }
}

Services.addFactory('tutorialRecordService', () => recorder);
