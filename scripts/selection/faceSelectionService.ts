import type { Mesh } from '../../kernel/geometry/contracts';
import type { RegionSelectionToolMode } from '../tools/regionPickingModes';

/** A half-made or finished loop, as the history keeps it. */
export interface LoopOrRingSelectionData {
  activeMeshUUID: string | undefined;
  loopRegion: number | undefined;
  beforeSelectedRegions: number[];
  loopRegionIds: number[];
  loopRegionIdsBack?: number[];
}

/** The faces picked on one solid. */
export interface FaceSelectionService {
  selectFaces(mesh: Mesh, faceIds: readonly number[], silent?: boolean): void;
  makeSelection(mesh: Mesh, faceIds: readonly number[]): void;
  selectAllFaces(mesh: Mesh): void;
  deselectFaces(): void;
  deselectFace(faceId: number): void;
  deselectFacesByIds(faceIds: readonly number[]): void;
  inverseFaceSelection(): void;
  updateSelection(): void;
  highlightFaces(mesh: Mesh, faceIds: readonly number[]): void;
  clearHighlight(): void;
  tutorialHighlightFaces(mesh: Mesh, faceIds: readonly number[], toDeselect?: boolean, forced?: boolean): void;
  clearTutorialHighlight(): void;
  /** The live list. */
  getFaceIds(): readonly number[];
  getFacesContainer(): Mesh | undefined;
  areAllFacesSelected(): boolean;
  populateFindFacePickingMode(mode: RegionSelectionToolMode): void;
  clearSelectionData(): void;
  updateFaceSelectionColor(
    mesh: Mesh,
    faceId: number,
    selected: boolean,
    highlighted?: boolean,
    marked?: boolean,
    toDeselect?: boolean,
    forced?: boolean,
  ): void;
  loopSelectionPick(mesh: Mesh, faceId: number): Promise<void>;
  updateSelectionLoop(): void;
  clearLoopSelection(): void;
  getLoopOrRingSelectionData(): LoopOrRingSelectionData;
  setLoopOrRingSelectionFromData(data: LoopOrRingSelectionData): void;
}

declare module '../core/services' {
  interface ServiceMap {
    faceSelectionService: FaceSelectionService;
  }
}
