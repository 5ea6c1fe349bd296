import type { SceneObject } from '../../kernel/geometry/contracts';
import type { RegionSelectionToolMode } from '../tools/regionPickingModes';

/** The picked parts of one object. */
export interface PartSelectionService {
  selectParts(object: SceneObject, partIds: readonly number[], silent?: boolean): void;
  /** Exactly these; nobody is told. */
  makeSelection(object: SceneObject, partIds: readonly number[]): void;
  deselectParts(): void;
  deselectPartsByIds(partIds: readonly number[]): void;
  deselectPart(partId: number): void;
  getPartIds(): readonly number[];
  areAllPartsSelected(): boolean;
  clearSelectionData(): void;
  inversePartSelection(): void;
  selectAllParts(object: SceneObject): void;
  populateFindPartPickingMode(mode: RegionSelectionToolMode): void;
}

declare module '../core/services' {
  interface ServiceMap {
    partSelectionService: PartSelectionService;
  }
}
