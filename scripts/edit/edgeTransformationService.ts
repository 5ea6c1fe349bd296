import type { Ids, ProfileGeometry } from '../../kernel/geometry/contracts';
import { copyLines, removeLines } from '../../kernel/region/subsets';
import { Services } from '../core/services';
import { createEdgeExtrusion, type EdgeExtrusion } from './extrusion/edgeExtrusion';
import type { DuplicateElements } from './polygonTransformationService';
import { deleteEdgesSplinesArcs } from './regionDeletion';
import { convertMeshEdgesIntoProfile, duplicateEdgesSplinesArcs } from './regionDuplication';

type LineIds = [edgeIds: Ids, splineIds: Ids, arcIds: Ids];

/** Extrudes, deletes and copies the picked edges of a solid, and the edges, splines and arcs of a sketch. */
interface EdgeTransformationService extends EdgeExtrusion {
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

Services.addFactory(
  'edgeTransformationService',
  (): EdgeTransformationService => ({
    ...createEdgeExtrusion(),
    deleteEdgesSplinesArcs,
    duplicateEdgesSplinesArcs,
    convertMeshEdgesIntoProfile,
    copyEdgesSplinesArcsBasedOnIndices: (geometry, ...ids) => copyLines(geometry, ids),
    removeEdgesSplinesArcsFromGeometry: (geometry, ...ids) => removeLines(geometry, ids),
  }),
);
