/*
 * Registers a factory for the edge service, passing the shared deletion and duplication functions
 * through unchanged and adapting two subset helpers to the service's signature. Edits therefore
 * run the same code whether they come through the service or call those functions directly.
 */
import { copyLines, removeLines } from '../../kernel/region/subsets';
import { Services } from '../core/services';
import type { EdgeTransformationService } from '../edit/edgeTransformationService';
import { deleteEdgesSplinesArcs } from '../edit/regionDeletion';
import { convertMeshEdgesIntoProfile, duplicateEdgesSplinesArcs } from '../edit/regionDuplication';
import { standIn } from './standIn';

/** Deletes and copies; nothing is drawn out yet. */
Services.addFactory('edgeTransformationService', () =>
  standIn<EdgeTransformationService>('edgeTransformationService', {
    deleteEdgesSplinesArcs,
    duplicateEdgesSplinesArcs,
    convertMeshEdgesIntoProfile,
    // The rest parameter gathers separate ids into the one array that `copyLines` takes: (g, 4, 7)
    // becomes (g, [4, 7]).
    copyEdgesSplinesArcsBasedOnIndices: (geometry, ...ids) => copyLines(geometry, ids),
    removeEdgesSplinesArcsFromGeometry: (geometry, ...ids) => removeLines(geometry, ids),
  }),
);
