import type { Ids, Mesh } from '../../kernel/geometry/contracts';
import { compactInPlace, copyWithoutFaces } from '../../kernel/region/subsets';
import { Services } from '../core/services';
import { deleteParts } from './regionDeletion';

/** Deletes the picked parts of a solid. */
interface PartTransformationService {
  deleteParts(partIds: Ids, skipUndo?: boolean, skipSceneGraphRefresh?: boolean): Promise<void>;
  /** Only the topology and the slots change; what is drawn is the caller's to renew. */
  removePartsFromGeometry(mesh: Mesh, partIds: Ids): Promise<void>;
}

declare module '../core/services' {
  interface ServiceMap {
    partTransformationService: PartTransformationService;
  }
}

Services.addFactory(
  'partTransformationService',
  (): PartTransformationService => ({
    deleteParts,
    removePartsFromGeometry: async (mesh, parts) =>
      compactInPlace(mesh, copyWithoutFaces(mesh, mesh.geometry.facesFromParts(parts))),
  }),
);
