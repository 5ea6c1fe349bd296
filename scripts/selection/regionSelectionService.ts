import type { Mesh, SceneObject } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';
import type { RegionPickingModeName, RegionSelectionToolMode } from '../tools/regionPickingModes';
import { PickingModes } from './pickingModes';
import { type RegionHandlers, regionHandlers } from './regionHandlers';
import { clearRegions, copyRegionIds, forgetRegions, hasAllElements, inverseRegions } from './regionSelection';
import { clearHighlight } from './regions/regionHover';
import { region } from './regions/regionRecord';
import { measureRegion, reselectRegions, selectAllRegions } from './regionUpdates';

/** Every id list of the region selection, copied. */
export interface RegionSelectionIds {
  parts: number[];
  vertices: number[];
  edges: number[];
  arcs: number[];
  splines: number[];
  polygons: number[];
  faces: number[];
  materials: number[];
}

export type RegionKind = 'part' | 'material' | 'polygon' | 'face' | 'edge' | 'spline' | 'arc' | 'vertex';
/** What the selection cube's middle button picks. */
export type FacePickingKind = 'face' | 'polygon' | 'material';

/** Picks parts of one object: faces, edges, vertices and so on, one way of picking at a time. */
export interface RegionSelectionService extends RegionHandlers {
  populatePickingModes(modes: Readonly<Record<RegionPickingModeName, RegionSelectionToolMode>>): void;
  resetPickingModesSettings(): void;
  populateChangeSelectionCubeHoverFunction(change: (mode: RegionPickingModeName) => void): void;
  populateToggleSelectionCubeActivity(toggle: (active: boolean) => void): void;
  populateToggleFacePolygonSelectionCubeHover(toggle: (kind: FacePickingKind) => void): void;
  getActiveMaterialPolygonFaceMode(): FacePickingKind;
  setActiveMaterialPolygonFaceMode(kind: FacePickingKind): void;

  /**
   * Takes the picked regions along where the new way of picking has a use for them; where they would be lost, the user
   * is asked. The callback always comes, once: true when the way of picking was changed.
   */
  trySetPickingMode(
    mode: RegionPickingModeName,
    broadcast?: boolean,
    kind?: FacePickingKind,
    onDone?: (isSwitched: boolean) => void,
  ): void;
  setPickingMode(mode: RegionPickingModeName, broadcast?: boolean): void;
  getActivePickingMode(): RegionSelectionToolMode | undefined;
  getActivePickingModeName(): RegionPickingModeName;
  getPickingModeByName(mode: string): RegionSelectionToolMode | undefined;
  isPickingModePaused(): boolean;
  pickingModePauseState(paused: boolean): boolean;
  toggleVertexVisibility(mode?: RegionPickingModeName): void;

  hasSelection(): boolean;
  getSelectionContainer(): SceneObject | undefined;
  getAllSelectionIds(): RegionSelectionIds;
  getSelectionIds(): number[];
  getSelectionSize(): number;
  areAllElementsSelected(): boolean;
  clearHighlight(): void;
  clearLoopSelection(): void;

  selectRegion(object: SceneObject, ids: readonly number[], kind: RegionKind): unknown;
  deselectRegion(ids: readonly number[], kind: RegionKind): unknown;
  deselectRegions(keepTransform?: boolean): void;
  clearSelection(): void;
  inverseSelection(): void;
  selectAllRegionsByActivePickingMode(): void;
  updateSelection(): void;
  updateSelectionStates(): void;
}

declare module '../core/services' {
  interface ServiceMap {
    regionSelectionService: RegionSelectionService;
  }
}

type Ids = readonly number[];

/** Each kind's own service does the work. */
const SELECT: Record<RegionKind, (object: SceneObject, ids: Ids) => unknown> = {
  part: (object, ids) => Services.partSelectionService.selectParts(object, ids),
  material: (object, ids) => Services.materialSelectionService.selectMaterials(object, ids),
  polygon: (object, ids) => Services.polygonSelectionService.selectPolygons(object as Mesh, ids),
  face: (object, ids) => Services.faceSelectionService.selectFaces(object as Mesh, ids),
  edge: (object, ids) => Services.edgeSelectionService.selectEdges(object, ids),
  spline: (object, ids) => Services.edgeSelectionService.selectEdges(object, [], ids),
  arc: (object, ids) => Services.edgeSelectionService.selectEdges(object, [], [], ids),
  vertex: (object, ids) => Services.vertexSelectionService.selectVertices(object, ids),
};

const DESELECT: Record<RegionKind, (ids: Ids) => unknown> = {
  part: (ids) => Services.partSelectionService.deselectPartsByIds(ids),
  material: (ids) => Services.materialSelectionService.deselectMaterialsByIds(ids),
  polygon: (ids) => Services.polygonSelectionService.deselectPolygonsByIds(ids),
  face: (ids) => Services.faceSelectionService.deselectFacesByIds(ids),
  edge: (ids) => Services.edgeSelectionService.deselectEdgesByIds(ids),
  spline: (ids) => Services.edgeSelectionService.deselectEdgesByIds([], ids),
  arc: (ids) => Services.edgeSelectionService.deselectEdgesByIds([], [], ids),
  vertex: (ids) => Services.vertexSelectionService.deselectVerticesByIds(ids),
};

/** Callers rely on it that faces are counted by their polygons. */
function getSelectionIds(mode: RegionPickingModeName): number[] {
  const { _selectedEdgeIds, _selectedVertexIds, _selectedPolygonIds } = region();
  if (mode === 'findEdge') return _selectedEdgeIds;
  return mode === 'findVertex' ? _selectedVertexIds : _selectedPolygonIds;
}

Services.addFactory('regionSelectionService', [
  'eventManagerService',
  (events): RegionSelectionService => {
    const modes = new PickingModes(events);
    const ids = () => getSelectionIds(modes.name);
    return {
      ...regionHandlers,
      populatePickingModes: (table) => modes.populate(table),
      resetPickingModesSettings: () => modes.resetSettings(),
      populateChangeSelectionCubeHoverFunction: (change) => void Object.assign(modes.cube, { changeHover: change }),
      populateToggleSelectionCubeActivity: (toggle) => void Object.assign(modes.cube, { toggleActivity: toggle }),
      populateToggleFacePolygonSelectionCubeHover: (toggle) => void Object.assign(modes.cube, { toggleFaces: toggle }),
      getActiveMaterialPolygonFaceMode: () => modes.faceKind,
      setActiveMaterialPolygonFaceMode: (kind) => modes.setFaceKind(kind),
      trySetPickingMode: (mode, broadcast, kind, onDone) => modes.trySet(mode, broadcast, kind, onDone),
      setPickingMode: (mode, broadcast) => modes.set(mode, broadcast),
      getActivePickingMode: () => modes.active,
      getActivePickingModeName: () => modes.name,
      getPickingModeByName: (name) => modes.find(name),
      isPickingModePaused: () => modes.isPaused,
      pickingModePauseState(paused) {
        modes.isPaused = paused;
        return paused;
      },
      toggleVertexVisibility: (mode) => modes.showVertices(mode),

      hasSelection: () => region()._verticesToTransform.length > 0,
      getSelectionContainer: () => region()._mesh,
      getAllSelectionIds: copyRegionIds,
      getSelectionIds: ids,
      getSelectionSize: () => ids().length,
      areAllElementsSelected: hasAllElements,
      clearHighlight,
      clearLoopSelection() {
        for (const kind of ['face', 'edge', 'vertex'] as const)
          Services[`${kind}SelectionService`].clearLoopSelection();
      },

      selectRegion: (object, regionIds, kind) => SELECT[kind]?.(object, regionIds),
      deselectRegion: (regionIds, kind) => DESELECT[kind]?.(regionIds),
      deselectRegions: clearRegions,
      clearSelection: forgetRegions,
      inverseSelection: inverseRegions,
      selectAllRegionsByActivePickingMode: () => selectAllRegions(modes.name),
      updateSelection: measureRegion,
      updateSelectionStates: reselectRegions,
    };
  },
]);
