import type { Ids, ProfileGeometry, SceneObject } from '../../kernel/geometry/contracts';
import type { UndoRedoOperation } from '../history/undoRedoOperation';
import type { DuplicateElements } from './polygonTransformationService';
import type { SolidFlags } from './regionTransformationService';

type LineIds = [edgeIds: Ids, splineIds: Ids, arcIds: Ids];

/** Extrudes, deletes and copies the picked edges of a solid, and the edges, splines and arcs of a sketch. */
export interface EdgeTransformationService {
  enableInteractiveExtrusion(object: SceneObject, ...rest: [...LineIds, interactive?: boolean]): Promise<void>;
  /** Both answer the distance so far. */
  updateInteractiveExtrusion(step: number): number;
  updateHolesExtrusion(step: number): number;
  finalizeInteractiveExtrusion(
    object: SceneObject,
    keepSelection?: boolean,
    ignored?: unknown,
    undoAction?: UndoRedoOperation,
    skipReselect?: boolean,
  ): Promise<boolean>;
  updateExtrusionFlags(...flags: [isInset: boolean, ...SolidFlags, useSideExtrusion: boolean]): void;
  cleanGeometryHolder(): void;
  getSideExtrusionCheck(): boolean;
  deleteEdgesSplinesArcs(...args: [...LineIds, skipUndo?: boolean, skipSceneGraphRefresh?: boolean]): Promise<void>;
  removeEdgesSplinesArcsFromGeometry(geometry: ProfileGeometry, ...ids: LineIds): void;
  copyEdgesSplinesArcsBasedOnIndices(geometry: ProfileGeometry, ...ids: LineIds): ProfileGeometry;
  duplicateEdgesSplinesArcs: DuplicateElements;
  /** Of a solid's edges. */
  convertMeshEdgesIntoProfile: DuplicateElements;
}

declare module '../core/services' {
  interface ServiceMap {
    edgeTransformationService: EdgeTransformationService;
  }
}
