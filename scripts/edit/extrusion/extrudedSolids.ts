import type { Geometry, Mesh } from '../../../kernel/geometry/contracts';
import { rebuildFromTopology } from '../../../kernel/geometry/drawn/completion';
import { centerPlacedObject } from '../../../kernel/mesh/placement/baking';
import { type CombineSolids, cutWithExtrusionQuads } from '../../../kernel/region/extrusion/cut';
import type { FaceExtrusionOptions } from '../../../kernel/region/extrusion/faceExtrusion';
import type { MovingMesh } from '../../../kernel/region/extrusion/meshDraft';
import type { PickedSurface } from '../../../kernel/region/extrusion/pickedSurface';
import { CsgModuleClient } from '../../../libs/carve/client';
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import type { WorkProgress } from '../../tools/longWork';
import { withWorker } from '../../tools/workerWork';
import { crossesItself } from './overlapSearch';

export interface FacesAtDistance {
  surface: PickedSurface;
  options: FaceExtrusionOptions;
  /** Drawn at the distance. */
  moving: MovingMesh;
  distance: number;
}

const CUT_NOTICE_TIME = 4000;

const combineInWorker =
  (progress: WorkProgress | undefined): CombineSolids =>
  async (...request) => {
    const folder = Services.siteLoader.resolveDeploymentUrl('~currentDeployment/libs/carve');
    const client = new CsgModuleClient({ folder, log: (line) => globalThis.skipAppLog(line) });
    if (progress) return withWorker(progress, client, () => client.compute(...request));
    return client.compute(...request).finally(() => client.destructor());
  };

export async function drawAtDistance(moving: MovingMesh, distance: number, mesh: Mesh): Promise<Geometry> {
  moving.moveTo(distance);
  await rebuildFromTopology(moving.geometry, mesh.getMaterialParameters());
  return moving.geometry;
}

/** The drawn result and its moved faces; nothing where no cut is needed, or none is possible. */
export async function cutWhereNeeded(
  { surface, options, moving, distance }: FacesAtDistance,
  mesh: Mesh,
  progress?: WorkProgress,
) {
  const { notificationsManager: notifications } = Services;
  if (!(await crossesItself(moving.geometry, moving.movingFaces, progress))) return undefined;
  if (!surface.source.isManifold()) {
    notifications.info(text('messages/extrusion/openBodyUncut'));
    return undefined;
  }
  const cut = await cutWithExtrusionQuads(surface, options, distance, combineInWorker(progress)).catch((error) => {
    throw error instanceof Error ? new Error(text('messages/extrusion/cutFailed', { message: error.message })) : error;
  });
  await rebuildFromTopology(cut.geometry, mesh.getMaterialParameters());
  if (cut.statistics.modifiedFaces + cut.statistics.removedFaces > 0) {
    notifications.success(text('tools/toolkit/extrusion/cutIntersections', cut.statistics), CUT_NOTICE_TIME);
  }
  return cut;
}

/** The drawn geometry takes the place of the solid's own, which is not changed and can come back. */
export function replaceGeometry(mesh: Mesh, geometry: Geometry): void {
  if (Services.regionSelectionService.hasSelection()) Services.regionSelectionService.deselectRegions(true);
  mesh.geometry.dispose();
  mesh.geometry = geometry;
  centerPlacedObject(mesh);
}
