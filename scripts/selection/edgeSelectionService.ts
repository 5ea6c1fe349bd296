import type { Vector3 } from 'three';
import type { Mesh, SceneObject } from '../../kernel/geometry/contracts';
import type { RegionSelectionToolMode } from '../tools/regionPickingModes';
import type { LoopOrRingSelectionData } from './faceSelectionService';

/** The edges of a solid, or the lines of a sketch, that are picked. */
export interface EdgeSelectionService {
  selectEdges(
    object: SceneObject,
    edgeIds?: readonly number[],
    splineIds?: readonly number[],
    arcIds?: readonly number[],
    silent?: boolean,
  ): void;
  deselectEdges(): void;
  deselectEdge(id: number, kind?: 'edge' | 'spline' | 'arc'): void;
  deselectEdgesByIds(edgeIds?: readonly number[], splineIds?: readonly number[], arcIds?: readonly number[]): void;
  selectAllEdges(object: SceneObject): void;
  /** Selects the open edges and answers how many there are. */
  selectLooseEdges(mesh: Mesh): number;
  inverseEdgeSelection(): void;
  findEdge(mesh: Mesh, face: number, point: Vector3, limited?: boolean): number;
  highlightEdges(
    object: SceneObject,
    edgeIds: readonly number[],
    splineIds: readonly number[],
    arcIds: readonly number[],
  ): void;
  clearHighlight(): void;
  tutorialHighlightEdges(
    object: SceneObject,
    edgeIds: readonly number[],
    splineIds: readonly number[],
    arcIds: readonly number[],
    toDeselect?: boolean,
  ): void;
  clearTutorialHighlight(): void;
  getEdgeIds(): readonly number[];
  getSplineIds(): readonly number[];
  getArcIds(): readonly number[];
  getEdgeContainer(): SceneObject | undefined;
  areAllEdgesSelected(): boolean;
  populateFindEdgePickingMode(mode: RegionSelectionToolMode): void;
  loopSelectionPick(object: SceneObject, edgeId: number, kind?: string): Promise<void>;
  ringSelectionPick(object: SceneObject, edgeId: number): Promise<void>;
  updateSelectionLoop(): void;
  clearLoopSelection(): void;
  getLoopOrRingSelectionData(): LoopOrRingSelectionData;
  setLoopOrRingSelectionFromData(data: LoopOrRingSelectionData): void;
}

declare module '../core/services' {
  interface ServiceMap {
    edgeSelectionService: EdgeSelectionService;
  }
}
