import type { Color, Vector3 } from 'three';
import type { Mesh, SceneObject } from '../../kernel/geometry/contracts';
import type { RegionSelectionToolMode } from '../tools/regionPickingModes';
import type { LoopOrRingSelectionData } from './faceSelectionService';

/** The vertices picked on one object. */
export interface VertexSelectionService {
  selectVertices(object: SceneObject, vertexIds: readonly number[]): void;
  deselectVertices(): void;
  deselectVertex(vertexId: number): void;
  deselectVerticesByIds(vertexIds: readonly number[]): void;
  selectAllVertices(object: SceneObject): void;
  /** Selects the ends of the open edges and answers how many there are. */
  selectLooseVertices(mesh: Mesh): number;
  inverseVertexSelection(): void;
  findVertex(
    object: SceneObject,
    elementId: number,
    point: Vector3,
    kind?: string,
    limited?: boolean,
    limit?: number,
  ): number | undefined;
  highlightVertex(object: SceneObject, vertexId: number, color?: Color): void;
  clearHighlight(): void;
  tutorialHighlightVertex(object: SceneObject, vertexIds: readonly number[], toDeselect?: boolean): void;
  clearTutorialHighlight(): void;
  loopSelectionPick(object: SceneObject, vertexId: number): Promise<void>;
  updateSelectionLoop(): void;
  clearLoopSelection(): void;
  getLoopOrRingSelectionData(): LoopOrRingSelectionData;
  setLoopOrRingSelectionFromData(data: LoopOrRingSelectionData): void;
  getVertexIds(): readonly number[];
  getVertexContainer(): SceneObject | undefined;
  areAllVerticesSelected(): boolean;
  populateFindVertexPickingMode(mode: RegionSelectionToolMode): void;
}

declare module '../core/services' {
  interface ServiceMap {
    vertexSelectionService: VertexSelectionService;
  }
}
