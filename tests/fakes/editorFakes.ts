import { vi } from 'vitest';
import { THREEkv } from '../../kernel/base/namespace';
import '../../scripts/core/eventManagerService';
import { type ServiceMap, type ServiceName, Services } from '../../scripts/core/services';

/** Registers the least of a service that the code under test asks for; anything else is missing and fails loudly. */
export function fakeService<Name extends ServiceName>(name: Name, members: Partial<ServiceMap[Name]>): void {
  Services.addConstant(name, members as ServiceMap[Name]);
}

/** Everything the user is told, and the answers that the next dialogs get. */
export const user = {
  notices: [] as string[],
  questions: [] as string[],
  answers: [] as unknown[],
  reset(): void {
    user.notices.length = 0;
    user.questions.length = 0;
    user.answers.length = 0;
  },
};

const tell = (message: string) => void user.notices.push(message);

export const selected: { uuid: string; name: string; geometry: object }[] = [];
export const regions = {
  _verticesToTransform: [] as number[],
  _selectedVertexIds: [] as number[],
  _selectedEdgeIds: [] as number[],
  _selectedFaceIds: [] as number[],
  _selectedPolygonIds: [] as number[],
  _selectedPartIds: [] as number[],
  _selectedArcIds: [] as number[],
  _selectedSplineIds: [] as number[],
};

/** The services around tools and history, each answering as an empty, idle editor would. */
export function fakeEditor(): void {
  const texts = (key: string, values: object = {}) => [key, ...Object.values(values)].join(' ');
  THREEkv.RENDERING_MODE = 'combined';
  fakeService('localizationService', { tryResolveString: texts, tryResolveTemplateString: texts });
  fakeService('notificationsManager', { info: tell, warning: tell, error: tell, success: tell });
  fakeService('dialogsHelper', {
    warnUserWithMessage: tell,
    showErrorMessage: tell,
    makeChoice: async (options) => {
      user.questions.push(options.choiceId ?? options.message ?? '');
      return (user.answers.shift() ?? false) as never;
    },
  });
  fakeService('panelsManager', {
    registerClientForLeftSidebar: () => {},
    isToolSidebarClosing: () => false,
    isToolSidebarVisible: () => false,
    isTopToolUIVisible: () => false,
    hideTopToolUI: () => {},
  });
  fakeService('codeService', { resolveServiceIfName: ((service: unknown) => service) as never });
  fakeService('hotKeysService', { isInModalMode: () => false, getHotkeyById: () => undefined });
  fakeService('blockingService', { getBlockState: () => false });
  fakeService('corvanePluginService', {
    hasCachedValueForPanel: () => false,
    getPanelSettings: () => ({}),
    setPanelSettings: (_id, values) => ({ ...values }),
  });
  fakeService('usageMonitor', new Proxy({} as ServiceMap['usageMonitor'], { get: () => () => {} }));
  fakeService('hintsManager', { getToolHint: () => '' });
  fakeService('tutorialModeService', { isTutorialMode: () => false });
  fakeService('tutorialRecordService', { getTutorialRecordingStatus: () => false });
  fakeService('regionSelectionService', {
    populatePickingModes: () => {},
    hasSelection: () => false,
    getActivePickingModeName: () => 'findObject',
    deselectRegions: vi.fn(),
    getAllSelectionIds: () => ({
      parts: [],
      vertices: [],
      edges: [],
      arcs: [],
      splines: [],
      polygons: [],
      faces: [],
      materials: [],
    }),
  });
  fakeService('mainService', {
    getGridSize: () => 100,
    getAnimationRecordingStatus: () => false,
    getTransformations: () => ({ _regionParameters: regions, getSelectionMode: () => 'object' }) as never,
  });
  fakeService('threejsService', {
    getSelectedObjects: () => selected as never,
    getAllRealObjects: () => selected as never,
    getObjectByUUID: (id) => selected.find(({ uuid }) => uuid === id) as never,
    getUnits: () => 'mm',
  });
  fakeService('sceneCellBrowserService', { getPrimitives: () => ({}) } as never);
  fakeService('sceneUpdatesQueue', { detectSceneChangesByUndoOperation: () => {} });
  fakeService('sceneService', { takeSceneSnapshot: async () => ({ image: '', imageHQ: '' }) });
  fakeService('preferencesService', { getMaxHistoryLogLimit: () => 20 } as never);
}
