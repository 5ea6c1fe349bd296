import { Services } from '../core/services';
import { createExplicitSaveTool } from './explicitSaveTool';
import { longWork } from './longWork';
import { lockFieldsForTutorial, performGated } from './tutorialGate';

const toolHelpers = { createExplicitSaveTool, longWork, performGated, lockFieldsForTutorial };

declare module '../core/services' {
  interface ServiceMap {
    /** The helpers of tools for code that comes with a plugin and can't import them. */
    toolHelpers: typeof toolHelpers;
  }
}

Services.addConstant('toolHelpers', toolHelpers);
