import { Services } from '../core/services';
import { openOutside } from '../projects/userCard';

/** Opens the web site's pages of tutorials. */
interface TutorialURLManagerService {
  openInteractiveTutorials(): void;
  openMyTutorials(): void;
}

declare module '../core/services' {
  interface ServiceMap {
    tutorialURLManagerService: TutorialURLManagerService;
  }
}

Services.addFactory('tutorialURLManagerService', [
  'referencesManager',
  (references) => {
    const website = references.resolvePrefixedUrl('~website/');
    return {
      openInteractiveTutorials: () => openOutside(`${website}tutorials`),
      openMyTutorials: () => openOutside(`${website}my-tutorials`),
    };
  },
]);
