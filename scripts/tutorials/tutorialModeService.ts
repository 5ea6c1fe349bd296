import { Services } from '../core/services';
import * as activeStep from './play/activeStep';
import * as carriedFiles from './play/carriedFiles';
import * as objectChecks from './play/objectChecks';
import * as objectKeys from './play/objectKeys';
import * as pointerChecks from './play/pointerChecks';
import * as progress from './play/progress';
import * as toolChecks from './play/toolChecks';

export type { ParameterValues } from '../../kernel/tutorial/steps';
export type { ActiveTutorialStep } from './play/activeStep';
export type { ExpectedParameter, ExpectedParameters } from './play/expectations';

const player = {
  ...progress,
  ...activeStep,
  ...objectKeys,
  ...carriedFiles,
  ...toolChecks,
  ...objectChecks,
  ...pointerChecks,
};

type Player = typeof player;

/**
 * Plays tutorials. Tools ask it before they act ("is…", "can…") and tell it afterwards what was done ("validate…"); a
 * report that matches the active step completes it.
 */
export interface TutorialModeService extends Player {}

declare module '../core/services' {
  interface ServiceMap {
    tutorialModeService: TutorialModeService;
  }
}

Services.addFactory('tutorialModeService', () => player);
