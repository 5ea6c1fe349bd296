/*
 * Registers a scene service whose startup capture resolves without work and whose snapshot
 * resolves to an object with both image fields present.
 */
import { Services } from '../core/services';
import type { SceneService } from '../projects/sceneService';
import { standIn } from './standIn';

Services.addFactory('sceneService', () =>
  standIn<SceneService>('sceneService', {
    captureInitialSceneStateOnStartup: async () => {},
    takeSceneSnapshot: async () => ({ image: '', imageHQ: '' }),
  }),
);
