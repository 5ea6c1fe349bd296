import { readTutorial } from '../../kernel/tutorial/readTutorial';
import type { Tutorial } from '../../kernel/tutorial/tutorial';
import { TutorialV2 } from '../../kernel/tutorial/tutorialV2';
import { Services } from '../core/services';

/** Makes new tutorial documents and reads saved ones. */
interface TutorialVersionManagerService {
  getCurrentVersionTutorial(): TutorialV2;
  /** Null for a version that is not known; throws when the text is no tutorial. */
  unpackTutorial(text: string): Tutorial | null;
}

declare module '../core/services' {
  interface ServiceMap {
    tutorialVersionManagerService: TutorialVersionManagerService;
  }
}

Services.addFactory('tutorialVersionManagerService', () => ({
  getCurrentVersionTutorial: () => new TutorialV2(),
  unpackTutorial(text) {
    const tutorial = readTutorial(text);
    if (!tutorial) globalThis.reportAppError('Unknown Tutorial structure version');
    return tutorial;
  },
}));
