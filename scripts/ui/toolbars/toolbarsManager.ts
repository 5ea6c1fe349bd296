import type { EventManagerService } from '../../core/eventManagerService';
import { Services } from '../../core/services';
import '../flagsManager';
import { publishService } from '../publishService';
import type { ToolbarDefinition, ToolbarGroupDefinition } from './definitions';
import { ToolbarModel } from './toolbarModel';

const TOP_TOOLBAR = 'topToolbar';
const SUBSCRIBER = 'components/toolbarsManager';

/** Builds toolbars from data and keeps them up to date with the state of the application. */
interface ToolbarsManager {
  /** Makes the toolbar, or adds the definition to the existing one. */
  applyLoadedJSON(toolbarId: string, json: ToolbarDefinition): void;
  applyLoadedJSONForTopToolbar(json: ToolbarDefinition): void;
  getToolbarModel(toolbarId: string): ToolbarModel | undefined;
  getTopToolbar(): ToolbarModel | undefined;
  isToolbarExists(toolbarId: string): boolean;
  isTopToolbarReady(): boolean;
  getToolbarItemGroupMap(toolbarId: string): Readonly<Record<string, string>> | undefined;
  refreshToolbar(toolbarId: string): void;
  refreshTopToolbar(): void;
}

declare module '../../core/services' {
  interface ServiceMap {
    toolbarsManager: ToolbarsManager;
    /** The same service under the name that the root namespace uses. */
    Toolbars: ToolbarsManager;
  }
}

function findGroups(definition: ToolbarDefinition): readonly ToolbarGroupDefinition[] {
  if ('id' in definition || !Array.isArray(definition)) {
    const { groups, sections, tools } = definition as Exclude<ToolbarDefinition, readonly unknown[]>;
    return groups ?? sections ?? tools ?? [];
  }
  return definition;
}

/** After each of these, as after a change of the tool, others may be usable than before. */
export const usabilitySignals = ({ Central, Tutorial }: EventManagerService) => [
  Central.AnimationsAmountChanged,
  Central.CurrentSceneChanged,
  Central.RegionSelectionChanged,
  Central.SelectedObjectsLengthChanged,
  Tutorial.TutorialActiveStepChanged,
  Tutorial.TutorialPlayingStatusChanged,
  Tutorial.TutorialRecordingStatusChanged,
];

Services.addFactory('toolbarsManager', [
  'eventManagerService',
  'flagsManager',
  (events, flags) => {
    const toolbars = new Map<string, ToolbarModel>();
    const announce = (id: string) => events.GUI.ToolbarUpdated.broadcast(id);

    const refreshAll = () => {
      for (const toolbar of toolbars.values()) toolbar.refresh();
      const isHighlighted = toolbars.get(TOP_TOOLBAR)?.groups.some((group) => group.isTutorialHighlight) ?? false;
      for (const strip of document.querySelectorAll('.tool-items')) {
        strip.classList.toggle('highlight-bar', isHighlighted);
      }
    };
    const { ApplicationTools, GUI } = events;
    for (const signal of [ApplicationTools.StateChanged, GUI.HotkeysConfurationUpdated, ...usabilitySignals(events)]) {
      signal.subscribe(refreshAll, SUBSCRIBER);
    }
    flags.addFlag('toolbarDragInProgress', false);
    flags.addFlag('dndInProgress', false);

    const manager: ToolbarsManager = {
      applyLoadedJSON(toolbarId, json) {
        const toolbar = toolbars.get(toolbarId) ?? new ToolbarModel(toolbarId);
        toolbars.set(toolbarId, toolbar);
        toolbar.addButtonGroupsFromRawData(findGroups(json));
        announce(toolbarId);
      },
      applyLoadedJSONForTopToolbar: (json) => manager.applyLoadedJSON(TOP_TOOLBAR, json),
      getToolbarModel: (toolbarId) => toolbars.get(toolbarId),
      getTopToolbar: () => toolbars.get(TOP_TOOLBAR),
      isToolbarExists: (toolbarId) => toolbars.has(toolbarId),
      isTopToolbarReady: () => toolbars.has(TOP_TOOLBAR),
      getToolbarItemGroupMap: (toolbarId) => toolbars.get(toolbarId)?.itemGroupMap,
      refreshToolbar(toolbarId) {
        const toolbar = toolbars.get(toolbarId);
        if (!toolbar) return;
        toolbar.refresh();
        announce(toolbarId);
      },
      refreshTopToolbar: () => manager.refreshToolbar(TOP_TOOLBAR),
    };
    return manager;
  },
]);
publishService('Toolbars', Services.toolbarsManager);
