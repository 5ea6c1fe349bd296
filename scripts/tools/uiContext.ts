import type { SceneObject } from '../../kernel/geometry/contracts';
import type { CodeReference } from '../ui/codeService';
import type { SelectionMode, SelectionModes } from './selectionModes';
import type { UIContextItemsList } from './uiContextItemsList';

export interface PluginVariables {
  readonly _values: Record<string, unknown>;
  readonly [variable: string]: unknown;
}

/** When a plugin's variable is computed anew; false means never. */
export type RefreshRule =
  | false
  | {
      never?: boolean;
      all?: boolean;
      sceneUpdated?: boolean;
      selectionUpdated?: boolean;
      refreshSceneGraph?: boolean;
      networkConnectivity?: boolean;
      onGet?: boolean;
      get?: boolean;
    };

export type RefreshListName = 'sceneUpdated' | 'selectionUpdated' | 'refreshSceneGraph' | 'networkConnectivity' | 'all';

/** What conditions of menus, toolbars, hot keys and hints read: cached counts and states, never a walk over the scene. */
export interface UIContext {
  readonly selectionMode: SelectionMode;
  readonly transformationMode: string;
  readonly plugins: Readonly<Record<string, PluginVariables>>;
  readonly core: PluginVariables;
  selectedObjectsCount: number;
  selectedObjectsLength: number;
  selectedMeshesCount: number;
  selectedMeshesLength: number;
  selectedProfilesCount: number;
  selectedProfilesLength: number;
  selectedGroupsCount: number;
  selectedGroupsLength: number;
  selectedPolygonsCount: number;
  selectedPolygonsLength: number;
  selectedFacesCount: number;
  selectedFacesLength: number;
  selectedEdgesCount: number;
  selectedEdgesLength: number;
  selectedVerticesCount: number;
  selectedVerticesLength: number;
  totalNumberOfObjects: number;
  readonly totalObjectsCount: number;
  readonly realObjectsCount: number;
  totalNumberOfMeshes: number;
  totalNumberOfProfiles: number;
  amountOfDetails: number;
  detailsCount: number;
  amountOfProfileDetails: number;
  profileDetailsCount: number;
  readonly undoCount: number;
  readonly redoCount: number;
  readonly canGroup: boolean;
  readonly canUngroup: boolean;
  readonly activeToolId: string | undefined;
  readonly activeToolTypeId: string | undefined;
  readonly toolsContextId: string;
  refreshProperties(): void;
  selectedObjects(): UIContextItemsList<SceneObject | string>;
  selectedFaces(): UIContextItemsList<number>;
  getRealObjectsCount(): number;
  getSelectedObjectsCount(): number;
  /** Counted over the selection at each call, as the next two are. */
  getSelectedMeshesCount(): number;
  getSelectedProfilesCount(): number;
  getSelectedGroupsCount(): number;
  isAnythingSelected(): boolean;
  getAmountOfDetails(): number;
  getAmountOfProfileDetails(): number;
  isUsableSelection(): boolean;
  isUsableSelectionForRegionPicking(): boolean;
  registerPluginVariable(
    pluginId: string,
    variableName: string,
    value: unknown,
    refresher?: CodeReference,
    refreshRule?: RefreshRule,
  ): void;
  refreshPluginsVariables(list?: RefreshListName): void;
}

declare module '../core/services' {
  interface ServiceMap {
    uiContext: UIContext;
    SelectionModes: typeof SelectionModes;
  }
}

declare module '../core/root' {
  interface RootMembers {
    uiCtx: UIContext;
    UIContext: new (...args: never[]) => UIContext;
  }
}
