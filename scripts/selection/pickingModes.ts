import type { SceneObject } from '../../kernel/geometry/contracts';
import type { RegionParameters } from '../../kernel/gizmos/regionParameters';
import type { EventManagerService } from '../core/eventManagerService';
import { Services } from '../core/services';
import { changeSelection } from '../history/selectionStep';
import type { RegionPickingModeName, RegionSelectionToolMode } from '../tools/regionPickingModes';
import { isTutorialRecorded } from '../tools/tutorialGate';
import { askToClearRegions, isAnswered } from './clearingDialog';
import { clearRegions, convertRegions } from './regionSelection';
import type { FacePickingKind } from './regionSelectionService';
import { controller } from './regions/regionRecord';

type Kind = 'vertices' | 'edges' | 'faces' | 'polygons' | 'parts' | 'materials';
type Holding = Record<Kind, boolean>;

/** What a change to a way of picking does with the regions that are picked, and from which ways a tutorial notes it. */
interface Transition {
  clears: readonly Kind[];
  converts: readonly Kind[];
  notedFrom: readonly RegionPickingModeName[] | 'all';
}

const ALL_KINDS: readonly Kind[] = ['vertices', 'edges', 'faces', 'polygons', 'parts', 'materials'];
const TRANSITIONS: Record<RegionPickingModeName, Transition> = {
  findVertex: {
    clears: [],
    converts: ['edges', 'faces', 'polygons', 'parts', 'materials'],
    notedFrom: ['findEdge', 'findFace', 'findPolygon', 'findPart'],
  },
  findEdge: {
    clears: ['vertices'],
    converts: ['faces', 'polygons', 'parts', 'materials'],
    notedFrom: ['findFace', 'findPolygon', 'findPart'],
  },
  findFace: {
    clears: ['vertices', 'edges'],
    converts: ['polygons', 'parts', 'materials'],
    notedFrom: ['findPolygon', 'findPart'],
  },
  findPolygon: {
    clears: ['vertices', 'edges', 'faces', 'materials'],
    converts: ['parts'],
    notedFrom: ['findPart'],
  },
  findPart: { clears: ['vertices', 'edges', 'faces', 'polygons', 'materials'], converts: [], notedFrom: [] },
  findMaterial: { clears: ['vertices', 'edges', 'faces', 'polygons'], converts: [], notedFrom: [] },
  findObject: { clears: ALL_KINDS, converts: [], notedFrom: 'all' },
};

function readHolding(region: RegionParameters): Holding {
  // The lines of a sketch's part count as the part.
  const lines = region._selectedEdgeIds.length + region._selectedSplineIds.length + region._selectedArcIds.length;
  return {
    vertices: region._selectedVertexIds.length > 0,
    edges: lines > 0 && region._selectedPartIds.length === 0,
    faces: region._selectedFaceIds.length > 0,
    polygons: region._selectedPolygonIds.length > 0,
    parts: region._selectedPartIds.length > 0,
    materials: region._selectedMaterialIds.length > 0,
  };
}

const isSelectionUsable = () => Services.toolsAPI.getAPIState().isSelectionUsableForRegionPicking;

/** The ways of picking in the view, the one in use, and what the tools make of it. */
export class PickingModes {
  active: RegionSelectionToolMode | undefined;
  isPaused = false;
  faceKind: FacePickingKind = 'face';
  /** The widget that shows and changes the way of picking. */
  readonly cube = {
    changeHover: (_mode: RegionPickingModeName) => {},
    toggleActivity: (_active: boolean) => {},
    toggleFaces: (_kind: FacePickingKind) => {},
  };
  readonly #events: EventManagerService;
  #table: Partial<Record<string, RegionSelectionToolMode>> = {};
  #hasExplicitSaveTool = false;
  #wasUsable = false;

  constructor(events: EventManagerService) {
    this.#events = events;
    const subscriber = events.getSubscriber('services/regionSelectionService');
    events.ApplicationTools.StateChanged.subscribe(subscriber, () => this.#followTools());
    events.Central.SelectedObjectsLengthChanged.subscribe(subscriber, () => {
      if (isSelectionUsable() !== this.#wasUsable) this.#followTools();
    });
    events.Preferences.PreferenceColorsChanged.subscribe(subscriber, () => {
      for (const object of Services.threejsService.getAllRealObjects()) object.updateSelectionColors();
      this.showVertices();
    });
  }

  get name(): RegionPickingModeName {
    return this.active?.getName() ?? 'findObject';
  }

  populate(table: Readonly<Record<RegionPickingModeName, RegionSelectionToolMode>>): void {
    this.#table = table;
    Services.materialSelectionService.populateMaterialPickingMode(table.findMaterial);
    Services.partSelectionService.populateFindPartPickingMode(table.findPart);
    Services.polygonSelectionService.populateFindPolygonPickingMode(table.findPolygon);
    Services.faceSelectionService.populateFindFacePickingMode(table.findFace);
    Services.edgeSelectionService.populateFindEdgePickingMode(table.findEdge);
    Services.vertexSelectionService.populateFindVertexPickingMode(table.findVertex);
    this.active = table.findObject;
  }

  resetSettings(): void {
    for (const mode of Object.values(this.#table)) mode?.resetParameters();
    this.setFaceKind('face');
  }

  setFaceKind(kind: FacePickingKind): void {
    this.faceKind = kind;
    this.cube.toggleFaces(kind);
  }

  find(name: string): RegionSelectionToolMode | undefined {
    const mode = this.#table[name];
    if (!mode) globalThis.reportAppError('Unknow Picking Mode', name);
    return mode;
  }

  set(name: RegionPickingModeName, broadcast?: boolean): void {
    const mode = this.find(name);
    if (!mode) return;
    this.active?.deactivate();
    this.active = mode;
    mode.activate();
    this.isPaused = false;
    this.showVertices(name);
    this.cube.changeHover(name);
    if (broadcast) this.#events.pickingModeChanged(name);
  }

  trySet(
    name: RegionPickingModeName,
    broadcast?: boolean,
    kind?: FacePickingKind,
    onDone?: (isSwitched: boolean) => void,
  ): void {
    const mode = this.find(name);
    const change = () => {
      this.set(name, broadcast);
      if (kind) this.setFaceKind(kind);
      onDone?.(true);
    };
    if (!mode) {
      onDone?.(false);
      return;
    }
    const holding = readHolding(controller()._regionParameters);
    const { clears, converts, notedFrom } = TRANSITIONS[name];
    if (clears.some((held) => holding[held])) {
      this.#clearFor(mode, change, onDone).catch((error: unknown) => {
        globalThis.reportAppError(error);
        onDone?.(false);
      });
      return;
    }
    if (converts.some((held) => holding[held])) this.#convert(name);
    else if (isTutorialRecorded() && (notedFrom === 'all' || notedFrom.includes(this.name))) {
      Services.tutorialRecordService.registerSelectionChangeIfNeeded();
    }
    change();
  }

  /** The dots on the vertices of the one selected object: all of them where vertices are picked, else the picked. */
  showVertices(mode: RegionPickingModeName = this.name): void {
    const objects = Services.threejsService.getSelectedObjects();
    const [object] = objects;
    if (!object || objects.length !== 1 || this.#hasExplicitSaveTool) {
      controller().removeVertexVisualization();
      return;
    }
    const showsAll = mode === 'findVertex' || (mode !== 'findObject' && !object.geometry.isMesh());
    controller().showVertexVisualization(object, !showsAll || this.isPaused);
  }

  async #clearFor(
    mode: RegionSelectionToolMode,
    change: () => void,
    onDone?: (isSwitched: boolean) => void,
  ): Promise<void> {
    const storageKey = 'changeSelectionModeMessage';
    const { localizationService, tutorialModeService, undoRedoLogService } = Services;
    const message = localizationService.tryResolveTemplateString(
      'messages/confirmRegionSelectionClearingBySelectionModeChange',
      { newSelectionMode: mode.getSelectionModeName() },
    );
    const isSettled = isAnswered({ storageKey }) || isTutorialRecorded() || tutorialModeService.isTutorialMode();
    if (!isSettled && !(await askToClearRegions({ storageKey, message }))) {
      onDone?.(false);
      return;
    }
    undoRedoLogService.captureCurrentSelection();
    clearRegions();
    change();
  }

  #convert(name: RegionPickingModeName): void {
    const object: SceneObject | undefined = controller()._regionParameters._mesh;
    if (!object) return;
    if (isTutorialRecorded()) Services.tutorialRecordService.registerSelectionChangeIfNeeded();
    changeSelection('selectionUpdate', () => convertRegions(object, name));
  }

  #pause(refresh: boolean): void {
    this.isPaused = true;
    if (refresh) this.showVertices();
    this.#events.pickingModeChanged(this.name);
  }

  #resume(): void {
    this.isPaused = false;
    this.showVertices();
    this.#events.pickingModeChanged(this.name);
  }

  #followTools(): void {
    const { toolsAPI } = Services;
    const tool = toolsAPI.activeTool();
    const explicitSave = toolsAPI.complexTransform.tryGetTool();
    const { dynamicTransform } = toolsAPI;
    const takesView = !explicitSave && dynamicTransform.chosen() && !dynamicTransform.isPaused();
    const isUsable = isSelectionUsable();
    this.#wasUsable = isUsable;
    const picksRegions = this.name !== 'findObject';
    const wasPaused = this.isPaused;
    this.#hasExplicitSaveTool = Boolean(explicitSave);
    if (explicitSave || tool?.isPauseActivePickingModeOnActivation()) {
      this.cube.toggleActivity(false);
      if (picksRegions) this.#pause(tool?.updateRegionVisualization() ?? true);
    } else {
      this.cube.toggleActivity(isUsable);
      if (picksRegions && !isUsable) this.trySet('findObject', true);
      // A tool that draws would pause for it.
      else if (picksRegions && wasPaused && !takesView) this.#resume();
    }
    if (!takesView) return;
    this.cube.toggleActivity(isUsable);
    if (this.name === 'findObject') return;
    this.trySet('findObject', true);
    if (isTutorialRecorded()) Services.tutorialRecordService.refreshLastPickingMode();
  }
}
