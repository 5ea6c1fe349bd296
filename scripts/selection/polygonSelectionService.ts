import type { Mesh } from '../../kernel/geometry/contracts';
import type { RegionSelectionToolMode } from '../tools/regionPickingModes';

/** The polygons picked on one solid. */
export interface PolygonSelectionService {
  selectPolygons(mesh: Mesh, polygonIds: readonly number[], silent?: boolean): void;
  makeSelection(mesh: Mesh, polygonIds: readonly number[]): void;
  selectPolygonsFromFaces(mesh: Mesh, faceIds: readonly number[]): void;
  selectAllPolygons(mesh: Mesh): void;
  /** All of them without a list. */
  deselectPolygons(polygonIds?: readonly number[]): void;
  deselectPolygon(polygonId: number): void;
  deselectPolygonsByIds(polygonIds: readonly number[]): void;
  inversePolygonSelection(): void;
  updateSelection(): void;
  /** What a pick on the face selects. */
  findPolygons(mesh: Mesh, face: number, tolerance?: number, deep?: boolean): number[];
  highlightPolygons(mesh: Mesh, polygonIds: readonly number[]): void;
  clearHighlight(): void;
  tutorialHighlightPolygons(mesh: Mesh, polygonIds: readonly number[], toDeselect?: boolean, forced?: boolean): void;
  clearTutorialHighlight(): void;
  /** The live list. */
  getPolygonIds(): readonly number[];
  getPolygonsContainer(): Mesh | undefined;
  areAllFacesSelected(): boolean;
  populateFindPolygonPickingMode(mode: RegionSelectionToolMode): void;
  clearSelectionData(): void;
}

declare module '../core/services' {
  interface ServiceMap {
    polygonSelectionService: PolygonSelectionService;
  }
}
