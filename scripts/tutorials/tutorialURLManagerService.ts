import { openSite } from '../core/desktop';
import { Services } from '../core/services';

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
      openInteractiveTutorials: () => openSite(`${website}tutorials`),
      openMyTutorials: () => openSite(`${website}my-tutorials`),
    };
  },
]);
