import { Services } from '../core/services';

/** The stored scene. */
interface PendingScene {
  captureInitialSceneStateOnStartup(): Promise<void>;
}

declare module '../core/services' {
  interface ServiceMap {
    sceneService: PendingScene;
  }
}

Services.addFactory('sceneService', () => ({
  captureInitialSceneStateOnStartup: async () => {},
}));
