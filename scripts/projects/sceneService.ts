import type { Mesh } from '../../kernel/geometry/mesh';
import { Services } from '../core/services';
import type {
  ContentMetadata,
  DataItemToken,
  DataListingItemWithImage,
  GridSettings,
  ProgressOperation,
  StorageId,
} from '../storage/storedContent';
import { countTyped } from '../ui/keys/inputScope';
import { keepShownSettings } from '../workspace/settingsPanel';
import { CurrentProject, clearCurrentScene, mayLeaveScene } from './currentProject';
import { handleMaterialImporting } from './materialImport';
import { createNewProjectOperations } from './newProject';
import { isWorkLost, updatePageGuard } from './pageGuard';
import { loadAlphaBrushes } from './projectMedia';
import { createLoadingOperations } from './sceneLoading';
import { takePictures } from './scenePictures';

/** What a new project starts with; sizes are in its own units. */
export interface NewProjectOptions {
  name?: string;
  gridSize?: number;
  gridStep?: number;
  /** "mm"; anything else means inches. */
  units?: string;
  orientation?: string;
  themeMode?: 'light' | 'dark';
  darkMode?: boolean;
}

/** Pictures of the view as PNG data URLs: 150 by 110 pixels, and as large as the canvas. */
export interface SceneSnapshot {
  image: string;
  imageHQ: string;
}

/** The current project: opening, creating and storing it. */
interface SceneService {
  captureInitialSceneStateOnStartup(): Promise<void>;
  /** False when refused or when the project cannot be found; the old project then stays. */
  loadScene(
    token: DataItemToken,
    name: string,
    silent?: boolean,
    progress?: ProgressOperation,
  ): Promise<boolean | undefined>;
  loadSceneFromMetadata(metadata: ContentMetadata, token: DataItemToken, progress?: ProgressOperation): Promise<void>;
  loadSceneAlphaBrushes(): Promise<void>;
  /** Stores the list of the user's alpha brushes with the project. */
  refreshSceneAlphaBrushes(): void;
  showNewProjectPopup(source?: string): Promise<false | null>;
  newBlankScene(name?: string, options?: NewProjectOptions): Promise<DataListingItemWithImage | null | undefined>;
  finalizeScene(storage?: StorageId, name?: string): Promise<DataListingItemWithImage>;
  finalizeSceneOnCloud(): Promise<false | DataListingItemWithImage>;
  /** Stores what was changed; a scene that is no project yet becomes one. */
  saveProject(): Promise<unknown>;
  showSaveAsProjectPopup(source?: string): Promise<false | null | DataListingItemWithImage>;
  /** Whether the current scene is a stored project. */
  isSceneLoaded(): boolean;
  getCurrentSceneToken(): DataItemToken;
  getCurrentSceneName(): string;
  /** Aborted when this scene has given way to another; a new name or its first save leaves it what it is. */
  getSceneSignal(): AbortSignal;
  /** Whether leaving would lose objects that are in no project yet. */
  hasUnsavedWork(): boolean;
  /** Asks, if need be, whether the current scene may go; the next project opened or created then asks no more. */
  confirmLeavingScene(): Promise<boolean>;
  clearCurrentScene(deleteObjects?: boolean): void;
  takeSceneSnapshot(): Promise<SceneSnapshot>;
  /** Turns a foreign material's textures into textures of the project. */
  handleMaterialImporting(mesh: Mesh): Promise<void>;
}

declare module '../core/services' {
  interface ServiceMap {
    sceneService: SceneService;
  }
}

Services.addFactory('sceneService', [
  'eventManagerService',
  'defaultStorageService',
  (events, storage) => {
    const state = new CurrentProject();
    const subscriber = events.getSubscriber('services/sceneSerivice#istant').useInstantPipeline();
    events.Central.WorkspaceSettingsApplied.subscribe(subscriber, (settings) =>
      state.target?.refreshGridSettings(false, settings as GridSettings),
    );
    events.Transformation.CameraModeChanged.subscribe(subscriber, () => {
      if (state.target) state.target.refreshCameraSettings();
      else state.ensureTarget();
    });
    // The shape that every start begins with is nothing to lose.
    events.Central.Application.Loaded.subscribe(subscriber, () => {
      if (state.target) state.target.isChanged = false;
    });
    storage.monitorStorageActivity(updatePageGuard);
    globalThis.addEventListener('beforeunload', (event) => {
      countTyped(document.activeElement);
      if (isWorkLost()) event.preventDefault();
    });
    // Another project is there, or this one has another name.
    events.Central.CurrentSceneChanged.subscribe(subscriber, (_token, name) => {
      state.target?.refreshName(true, name);
      updatePageGuard();
    });
    storage.beforeSaving(() => Services.sceneUpdatesQueue.refreshPictureNow());
    storage.beforeSaving(async () => keepShownSettings());
    return {
      ...createLoadingOperations(state),
      ...createNewProjectOperations(state),
      async loadSceneAlphaBrushes() {
        if (state.target) await loadAlphaBrushes(state.target.token, state.target.sceneComponents.alphaBrushes);
      },
      refreshSceneAlphaBrushes: () => state.ensureTarget().refreshAlphaBrushes(),
      isSceneLoaded: () => state.isStored(),
      getCurrentSceneToken: () => state.ensureTarget().token,
      getCurrentSceneName: () => state.record.name,
      getSceneSignal: () => state.sceneSignal,
      hasUnsavedWork: () => state.hasUnsavedWork(),
      async confirmLeavingScene() {
        const mayLeave = await mayLeaveScene(state);
        if (state.target) state.target.isLeavingConfirmed = mayLeave;
        return mayLeave;
      },
      clearCurrentScene: (deleteObjects) => clearCurrentScene(state, deleteObjects),
      async takeSceneSnapshot() {
        const { targetScene } = state.ensureTarget();
        const pictures = await takePictures();
        targetScene.imageUrl = pictures.image;
        return pictures;
      },
      handleMaterialImporting,
    };
  },
]);
