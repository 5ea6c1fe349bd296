/*
 * Keeps a summary of the editor's selection, scene totals and modes, so that conditions can read
 * ready numbers. The constructor takes the first counts and subscribes to events; the handlers
 * recount what their event concerns and run plugin variable lists, and `contextChanged` announces
 * new figures. Undo and redo counts and the active tool are read live from the sources instead.
 * The factory at the end wires the sources to services and publishes one instance both as a
 * service and on the root object.
 */
import type { SceneObject } from '../../../kernel/geometry/contracts';
import type { RegionParameters } from '../../../kernel/gizmos/regionParameters';
import type { EventManagerService } from '../../core/eventManagerService';
import { Corvane } from '../../core/root';
import { Services } from '../../core/services';
import type { UndoRedoLogService } from '../../history/undoRedoLogService';
import type { CodeReference } from '../../ui/code/codeService';
import { countMeshDetails, countProfileDetails } from '../selectionDetails';
import { type SelectionMode, SelectionModes } from '../selectionModes';
import type { ToolsAPI } from '../toolsAPI';
import { PluginVariableTable } from './pluginVariables';
import { UIContextItemsList } from './uiContextItemsList';

export interface PluginVariables {
  /**
   * The stored values behind the named accessors. Refreshing writes here, and a variable reads
   * from here unless it is computed at each read.
   */
  readonly _values: Record<string, unknown>;
  readonly [variable: string]: unknown;
}

/** When a plugin's variable is computed anew; false means never. */
export type RefreshRule =
  | false
  | {
      /**
       * Outweighs the other flags: the refresher is not even resolved, and the first value stays
       * until another is assigned.
       */
      never?: boolean;
      all?: boolean;
      sceneUpdated?: boolean;
      selectionUpdated?: boolean;
      refreshSceneGraph?: boolean;
      networkConnectivity?: boolean;
      /**
       * This flag or `get` makes the variable computed at each read, provided that it has a
       * refresher.
       */
      onGet?: boolean;
      get?: boolean;
    };

/**
 * `all` is a list of its own, not the sum of the other four: refreshing it runs just the updaters
 * registered with the `all` flag.
 */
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

declare module '../../core/services' {
  interface ServiceMap {
    uiContext: UIContext;
    SelectionModes: typeof SelectionModes;
  }
}

declare module '../../core/root' {
  interface RootMembers {
    uiCtx: UIContext;
    UIContext: new (...args: never[]) => UIContext;
  }
}

/** What the context reads of the editor. */
interface ContextSources {
  readonly events: EventManagerService;
  readonly history: UndoRedoLogService;
  readonly toolsAPI: ToolsAPI;
  selectedObjects(): readonly SceneObject[];
  realObjects(): readonly SceneObject[];
  regions(): RegionParameters;
  isInRegionMode(): boolean;
  resolve(refresher: CodeReference): () => unknown;
}

/**
 * Whatever is not a mesh is counted as a profile by the callers, so both figures add up to the
 * length of the list.
 */
const countMeshes = (objects: readonly SceneObject[]): number =>
  objects.filter(({ geometry }) => geometry.isMesh()).length;

class EditorContext implements UIContext {
  selectionMode: SelectionMode = SelectionModes.parse('object');
  transformationMode = 'move';
  selectedObjectsLength = 0;
  selectedMeshesLength = 0;
  selectedProfilesLength = 0;
  selectedGroupsLength = 0;
  selectedPolygonsLength = 0;
  selectedFacesLength = 0;
  selectedEdgesLength = 0;
  selectedVerticesLength = 0;
  totalNumberOfObjects = 0;
  totalNumberOfMeshes = 0;
  totalNumberOfProfiles = 0;
  detailsCount = 0;
  profileDetailsCount = 0;
  readonly #variables: PluginVariableTable;
  readonly #sources: ContextSources;
  readonly #objects: UIContextItemsList<SceneObject | string>;
  readonly #polygons: UIContextItemsList<number>;
  #isAbleToGroup = false;
  #isAbleToUngroup = false;

  /**
   * The sources are set first because the counting reads them. Events are followed last, so that
   * no handler runs before the lists and variables it updates exist.
   */
  constructor(sources: ContextSources) {
    this.#sources = sources;
    this.#variables = new PluginVariableTable((refresher) => sources.resolve(refresher));
    const ids = sources.selectedObjects().map(({ uuid }) => uuid);
    // Holds uuids at first and scene objects after the first update, so a reader must be ready for
    // both.
    this.#objects = new UIContextItemsList<SceneObject | string>('objects', ids);
    // Copied, so that the list does not change along with the array of the region parameters.
    this.#polygons = new UIContextItemsList<number>('polygons', [...sources.regions()._selectedPolygonIds]);
    this.refreshStatistics();
    this.#followEvents();
  }

  /**
   * The `Count` accessors of the selection hold no value of their own but share the field named
   * `Length`. Assigning 2 to `selectedObjectsCount` makes `selectedObjectsLength` read 2 as well.
   */
  get selectedObjectsCount(): number {
    return this.selectedObjectsLength;
  }
  set selectedObjectsCount(count: number) {
    this.selectedObjectsLength = count;
  }
  get selectedMeshesCount(): number {
    return this.selectedMeshesLength;
  }
  set selectedMeshesCount(count: number) {
    this.selectedMeshesLength = count;
  }
  get selectedProfilesCount(): number {
    return this.selectedProfilesLength;
  }
  set selectedProfilesCount(count: number) {
    this.selectedProfilesLength = count;
  }
  get selectedGroupsCount(): number {
    return this.selectedGroupsLength;
  }
  set selectedGroupsCount(count: number) {
    this.selectedGroupsLength = count;
  }
  get selectedPolygonsCount(): number {
    return this.selectedPolygonsLength;
  }
  set selectedPolygonsCount(count: number) {
    this.selectedPolygonsLength = count;
  }
  get selectedFacesCount(): number {
    return this.selectedFacesLength;
  }
  set selectedFacesCount(count: number) {
    this.selectedFacesLength = count;
  }
  get selectedEdgesCount(): number {
    return this.selectedEdgesLength;
  }
  set selectedEdgesCount(count: number) {
    this.selectedEdgesLength = count;
  }
  get selectedVerticesCount(): number {
    return this.selectedVerticesLength;
  }
  set selectedVerticesCount(count: number) {
    this.selectedVerticesLength = count;
  }
  get amountOfDetails(): number {
    return this.detailsCount;
  }
  set amountOfDetails(count: number) {
    this.detailsCount = count;
  }
  get amountOfProfileDetails(): number {
    return this.profileDetailsCount;
  }
  set amountOfProfileDetails(count: number) {
    this.profileDetailsCount = count;
  }
  get totalObjectsCount(): number {
    return this.totalNumberOfObjects;
  }
  get realObjectsCount(): number {
    return this.totalNumberOfObjects;
  }

  get plugins(): Readonly<Record<string, PluginVariables>> {
    return this.#variables.plugins;
  }
  get core(): PluginVariables {
    return this.#variables.namespaceOf('core');
  }
  get undoCount(): number {
    return this.#sources.history.getUndoCounter();
  }
  /** While a tool is pending, what was taken back before it can't be done again. */
  get redoCount(): number {
    const { history, toolsAPI } = this.#sources;
    return toolsAPI.complexTransform.chosen() ? history.getRedoStrokesCount() : history.getRedoCounter();
  }
  get canGroup(): boolean {
    // The cached answer is joined with a live check, so a chosen complex transform bars grouping
    // at once, without waiting for an event. `canUngroup` works the same way.
    return this.#isAbleToGroup && !this.#sources.toolsAPI.complexTransform.chosen();
  }
  get canUngroup(): boolean {
    return this.#isAbleToUngroup && !this.#sources.toolsAPI.complexTransform.chosen();
  }
  get activeToolId(): string | undefined {
    return this.#sources.toolsAPI.activeToolId();
  }
  get activeToolTypeId(): string | undefined {
    return this.#sources.toolsAPI.activeToolTypeId();
  }
  get toolsContextId(): string {
    return this.#sources.toolsAPI.activeContextId();
  }

  /**
   * This and the next method hand out the live list, not a copy: later updates replace its items.
   * A caller that needs a fixed state must take its own, for instance with `spawn`.
   */
  selectedObjects = () => this.#objects;
  selectedFaces = () => this.#polygons;
  getRealObjectsCount = (): number => this.totalNumberOfObjects;
  getSelectedObjectsCount = (): number => this.selectedObjectsLength;
  getSelectedMeshesCount = (): number => countMeshes(this.#sources.selectedObjects());
  getSelectedProfilesCount(): number {
    const objects = this.#sources.selectedObjects();
    return objects.length - countMeshes(objects);
  }
  /**
   * An object counts as a group once its `_groupObject` has at least one child.
   */
  getSelectedGroupsCount = (): number =>
    this.#sources.selectedObjects().filter(({ geometry }) => geometry._groupObject._children.length > 0).length;
  isAnythingSelected = (): boolean => this.selectedObjectsLength > 0;
  getAmountOfDetails = (): number => this.detailsCount;
  getAmountOfProfileDetails = (): number => this.profileDetailsCount;
  /**
   * Profiles are counted live, while the second test reads the cached length. Two meshes give
   * true, two meshes and a profile give false.
   */
  isUsableSelection = (): boolean => this.getSelectedProfilesCount() === 0 && this.isAnythingSelected();
  isUsableSelectionForRegionPicking = (): boolean => this.selectedObjectsLength === 1;

  registerPluginVariable = (...args: Parameters<UIContext['registerPluginVariable']>): void =>
    this.#variables.register(...args);
  refreshPluginsVariables = (list?: RefreshListName): void => this.#variables.refresh(list);

  /**
   * Renews what hangs on the selection: item lists, plugin variables, then the counts.
   * `refreshStatistics` comes last because it ends with the announcement, and listeners should
   * find the lists and variables already renewed.
   */
  refreshProperties = (): void => {
    const regions = this.#sources.regions();
    if (this.selectionMode === SelectionModes.Regions) {
      const ids = Services.polygonSelectionService.getPolygonIds();
      this.#polygons.setScope(SelectionModes.Objects, regions._mesh).updateItems(ids);
    } else {
      this.#polygons.clear();
    }
    this.#objects.updateItems(this.#sources.selectedObjects());
    this.#variables.refresh('selectionUpdated');
    this.#variables.refresh('all');
    this.refreshStatistics();
  };

  /**
   * Recounts the selection and the scene totals, then announces the change. The polygon, face,
   * edge and vertex counts are left alone; `#countRegions` takes those.
   */
  refreshStatistics(): void {
    const objects = this.#sources.realObjects();
    this.#countSelection(this.#sources.selectedObjects().length);
    this.totalNumberOfObjects = objects.length;
    this.totalNumberOfMeshes = countMeshes(objects);
    // Of 10 real objects with 7 meshes, 3 are profiles.
    this.totalNumberOfProfiles = objects.length - this.totalNumberOfMeshes;
    this.transformationMode = Services.objectTransformationsService.getCurrentTransformationMode();
    this.#sources.events.contextChanged();
  }

  /**
   * The total is passed in because one caller gets it from an event. Meshes and profiles are
   * counted from the selection itself, so the three figures agree as long as the given total
   * equals the length of that list.
   */
  #countSelection(selectedCount: number): void {
    const selected = this.#sources.selectedObjects();
    this.selectedObjectsLength = selectedCount;
    this.selectedMeshesLength = countMeshes(selected);
    this.selectedProfilesLength = selected.length - this.selectedMeshesLength;
    this.#checkGrouping();
    this.#countDetails();
  }

  #checkGrouping(): void {
    this.#isAbleToGroup = Services.groupingService.isAbleToGroup();
    this.#isAbleToUngroup = Services.groupingService.isAbleToUngroup();
  }

  /**
   * Measures the first selected object alone, and its kind decides which of the two counts is
   * filled. Both are zeroed beforehand, so going from a mesh to a profile leaves no stale mesh
   * figure, and an empty selection gives 0 for both.
   */
  #countDetails(): void {
    const geometry = this.#sources.selectedObjects()[0]?.geometry;
    this.detailsCount = 0;
    this.profileDetailsCount = 0;
    if (!geometry) return;
    const regions = this.#sources.regions();
    const inRegionMode = this.#sources.isInRegionMode();
    if (geometry.isMesh()) this.detailsCount = countMeshDetails(geometry, regions, inRegionMode);
    else this.profileDetailsCount = countProfileDetails(geometry, regions, inRegionMode);
  }

  #countRegions(): void {
    const isSelected = this.#sources.selectedObjects().length > 0;
    const regions = this.#sources.regions();
    // Ids count while an object is selected: 4 polygon ids give 4 then, and 0 when the selection
    // is empty, even if the region parameters still hold them.
    const count = (ids: readonly number[]) => (isSelected ? ids.length : 0);
    this.#countDetails();
    this.#isAbleToGroup = Services.groupingService.isAbleToGroup();
    this.selectedPolygonsLength = count(regions._selectedPolygonIds);
    this.selectedFacesLength = count(regions._selectedFaceIds);
    this.selectedEdgesLength = count(regions._selectedEdgeIds);
    this.selectedVerticesLength = count(regions._selectedVertexIds);
  }

  /**
   * The counts come first, so that refreshers which read the context find the new totals.
   * `refreshStatistics` has announced those already; the announcement at the end covers the
   * variables computed since.
   */
  #refreshAfter(list: RefreshListName): void {
    this.refreshStatistics();
    this.#variables.refresh(list);
    this.#variables.refresh('all');
    this.#sources.events.contextChanged();
  }

  #followEvents(): void {
    const { events } = this.#sources;
    const { ApplicationTools, Central, File, GUI, Tutorial } = events;
    const subscriber = events.getSubscriber('services/uiContext').useInstantPipeline();
    Central.EnableSelectionMode.subscribe(subscriber, (mode) => {
      this.selectionMode = SelectionModes.parse(mode);
      this.#checkGrouping();
      events.contextChanged();
    });
    Central.SelectionUpdated.subscribe(subscriber, (...[mode]: string[]) => {
      // The event may come without a mode, and the present one then stays. The mode must be set
      // before the refresh, which decides by it whether the polygon list is filled or cleared.
      if (mode) this.selectionMode = SelectionModes.parse(mode);
      this.refreshProperties();
    });
    // Does less than `refreshProperties`: the scene totals, the transformation mode and the
    // polygon list stay as they were, and the `all` variables are not run.
    Central.SelectedObjectsLengthChanged.subscribe(subscriber, (count) => {
      this.#countSelection(count);
      this.#objects.updateItems(this.#sources.selectedObjects());
      this.#variables.refresh('selectionUpdated');
      events.contextChanged();
    });
    Central.RegionSelectionChanged.subscribe(subscriber, () => this.#countRegions());
    // An open tool forbids both, and its end need not change the selection.
    ApplicationTools.StateChanged.subscribe(subscriber, () => this.#checkGrouping());
    Central.SceneUpdated.subscribe(subscriber, () => this.#refreshAfter('sceneUpdated'));
    File.Scene.RefreshSceneGraph.subscribe(subscriber, () => this.#refreshAfter('refreshSceneGraph'));
    GUI.ContextNeedsUpdate.subscribe(subscriber, () => this.refreshProperties());
    Tutorial.TutorialActiveStepChanged.subscribe(subscriber, () => this.refreshStatistics());
  }
}

Services.addConstant('SelectionModes', SelectionModes);

Services.addFactory('uiContext', [
  'mainService',
  'threejsService',
  'eventManagerService',
  'undoRedoLogService',
  'undoRedoService',
  'codeService',
  'toolsAPI',
  'networkMonitor',
  (mainService, threejsService, events, history, undoRedoService, codeService, toolsAPI, network) => {
    // Nothing is recounted here. The undo and redo counts are read live, so it is enough to tell
    // the listeners to ask again.
    const announceAll = () => {
      events.contextChanged();
      events.menuUpdated();
    };
    undoRedoService.subscribeForUndoRedoActs('services/uiContext', announceAll);
    // `context` is declared further down, so this listener must not be called before the factory
    // has created it. The variables are refreshed ahead of the announcement, so that listeners
    // read the new values.
    network.addOnlineStateChangeListener('uiContext', () => {
      context.refreshPluginsVariables('networkConnectivity');
      announceAll();
    });
    Corvane.UIContext = EditorContext;
    // Asked for at each call rather than kept, so the context follows whatever transformations the
    // main service returns at that moment.
    const transformations = () => mainService.getTransformations();
    const context = new EditorContext({
      events,
      history,
      toolsAPI,
      selectedObjects: () => threejsService.getSelectedObjects(),
      realObjects: () => threejsService.getAllRealObjects(),
      regions: () => transformations()._regionParameters,
      isInRegionMode: () => transformations().getSelectionMode() === 'region',
      resolve: (refresher) => codeService.resolveFunction(refresher),
    });
    Corvane.uiCtx = context;
    return context;
  },
]);
