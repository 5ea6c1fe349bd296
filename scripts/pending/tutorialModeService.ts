import { Services } from '../core/services';
import type { TutorialModeService } from '../tutorials/tutorialModeService';

/** No tutorial plays: whoever asks for more than that gets a no, and is found out at once. */
const answers: Partial<TutorialModeService> = {
  startLoadedTutorial: async () => {},
  finish: async () => {},
  getTutorialImageData: async () => undefined,
  loadTutorialObjects: async () => {},
  getActiveStep: () => null,
  getFaceIdForLoopSeamsSelection: () => -1,
  filterRegionsForSelect: () => [],
  filterRegionsForDeselect: () => [],
};

const no = () => false;
const nothing = () => undefined;

Services.addFactory(
  'tutorialModeService',
  () =>
    new Proxy(answers as TutorialModeService, {
      get(target, member, receiver) {
        if (member in target || typeof member === 'symbol' || member === 'then')
          return Reflect.get(target, member, receiver);
        return /^(is|can|validate)/.test(member) ? no : nothing;
      },
    }),
);
