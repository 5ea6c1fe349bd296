import type { SceneObject } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';
import { standIn } from './standIn';

/** The objects of tutorials. */
interface PendingTutorialService {
  /** The selected objects in the order of the tutorial. */
  getSortedForTutorialSelectedObjects(): SceneObject[];
  /** The switches of the scene's list, by which a tutorial restores how objects were drawn. */
  populateRenderingModesTogglers(smooth: () => void, culling: () => void, coloring: () => void): void;
}

declare module '../core/services' {
  interface ServiceMap {
    tutorialService: PendingTutorialService;
  }
}

Services.addFactory('tutorialService', () =>
  standIn<PendingTutorialService>('tutorialService', {
    getSortedForTutorialSelectedObjects: () => Services.threejsService.getSelectedObjects(),
    populateRenderingModesTogglers: () => {},
  }),
);
