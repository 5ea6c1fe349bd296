import { Services } from '../core/services';
import type { UndoRedoOperation } from '../history/undoRedoOperation';
import type { PointerLike } from '../scene/pointer/interactionService';
import type { WorkProgress } from '../tools/longWork';
import type { ExtrusionPath } from './extrusion/faceExtrusion';
import { createRegionExtrusion } from './extrusion/regionExtrusion';
import { deleteSelectedRegions } from './regionDeletion';

/** How an extrusion works, and what the option is called in the tool's panel; in this order the services take them. */
export type ExtrusionFlags = [
  useVertexNormals: boolean,
  useSideExtrusion: boolean,
  isIndividual: boolean,
  /** "Connect Neighbors" */
  isJoined: boolean,
  /** "Allow duplicated Faces" */
  isDuplicated: boolean,
  /** "Cut Intersections" */
  isCutIntersection: boolean,
  isInset: boolean,
  isAlongPath: boolean,
];

/** What is left of a sketch's extrusion. */
export type SolidFlags = [isCreateMesh: boolean, isFillTop: boolean, isFillBottom: boolean, isFillHoles: boolean];

/** Extrudes and insets what is picked on the one selected object, whatever its kind. */
export interface RegionExtrusion {
  /** Chooses the kind of element by what is picked. */
  establishExtrusionMode(): void;
  enableInteractiveExtrusion(interactive?: boolean, path?: ExtrusionPath): Promise<void>;
  /** Answers the whole distance so far. */
  updateInteractiveExtrusion(
    distance: number,
    absolute?: boolean,
    useTutorialValue?: boolean,
    checkTutorial?: boolean,
  ): number;
  updateHolesExtrusion(distance: number, absolute?: boolean): number | undefined;
  /** True when the geometry was changed. */
  finalizeInteractiveExtrusion(
    keepSelection?: boolean,
    progress?: WorkProgress,
    skipCut?: boolean,
    undoAction?: UndoRedoOperation,
    skipReselect?: boolean,
  ): Promise<boolean>;
  updateExtrusionFlags(
    ...flags: [
      ...ExtrusionFlags,
      ...SolidFlags,
      skipRebuild?: boolean,
      restoreEdges?: boolean,
      path?: ExtrusionPath,
      useFaceNormals?: boolean,
    ]
  ): Promise<void>;
  updateExtrusionTopology(isAlongPath?: boolean, path?: ExtrusionPath): Promise<void>;
  /** Removes the preview. */
  cleanGeometryHolder(keepDistances?: boolean): void;
  cancelExtrusion(): void;
  showNoExtrusionMessage(): void;
  setCombinedDistance(distance: number): void;
  getCombinedDistance(): number;
  /** Less than the combined distance where an inset has ended before. */
  measureReach(): number;
  setCombinedHolesDistance(distance: number): void;
  getCombinedHolesDistance(): number;
  setExtrusionDirection(direction: { x: number; y: number; z: number }): void;
  resetExtrusionDirection(): void;
  getVertexNormalCheck(): boolean;
  getSideExtrusionCheck(): boolean;
  getIndividualCheck(): boolean;
  getJoinedCheck(): boolean;
  getDuplicatedCheck(): boolean;
  getCreateMeshCheck(): boolean;
  /** 0 when the pointer is over none of the selected objects. */
  tryCalculateDeltaBasedOnIntersection(event: PointerLike): number;
}

interface RegionTransformationService extends RegionExtrusion {
  deleteSelectedRegions(skipUndo?: boolean, skipSceneGraphRefresh?: boolean): Promise<void>;
}

declare module '../core/services' {
  interface ServiceMap {
    regionTransformationService: RegionTransformationService;
  }
}

Services.addFactory(
  'regionTransformationService',
  (): RegionTransformationService => ({ ...createRegionExtrusion(), deleteSelectedRegions }),
);
