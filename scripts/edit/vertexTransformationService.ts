import type { Ids, SceneObject } from '../../kernel/geometry/contracts';
import { isMesh } from '../../kernel/geometry/isMesh';
import type { MovingMesh } from '../../kernel/region/extrusion/meshDraft';
import { splitVertices } from '../../kernel/region/extrusion/vertexSplit';
import { Services } from '../core/services';
import { drawAtDistance, replaceGeometry } from './extrusion/extrudedSolids';
import { SlidingPreview } from './extrusion/slidingPreview';

/** Rings the picked vertices of a solid with new ones, which slide along their edges. */
interface VertexTransformationService {
  enableInteractiveExtrusion(object: SceneObject, vertexIds: Ids): Promise<void>;
  /** Answers the distance so far. */
  updateInteractiveExtrusion(step: number): number;
  finalizeInteractiveExtrusion(object: SceneObject): Promise<boolean>;
  updateExtrusionFlags(isInset: boolean): void;
  cleanGeometryHolder(): void;
}

declare module '../core/services' {
  interface ServiceMap {
    vertexTransformationService: VertexTransformationService;
  }
}

Services.addFactory('vertexTransformationService', (): VertexTransformationService => {
  const preview = new SlidingPreview();
  let work: { moving: MovingMesh; picked: number[] } | undefined;
  let isInset = false;

  function cleanGeometryHolder(): void {
    preview.clear();
    work = undefined;
  }

  return {
    cleanGeometryHolder,
    async enableInteractiveExtrusion(object, vertexIds) {
      if (!isMesh(object)) return;
      const moving = splitVertices(object.geometry, vertexIds);
      work = { moving, picked: Array.from(vertexIds, (vertex) => moving.draftToVertex[vertex]) };
      await preview.showSolid(moving, object, object);
    },
    updateInteractiveExtrusion: (step) => preview.step(step, isInset),
    async finalizeInteractiveExtrusion(object) {
      const { distance } = preview;
      const done = preview.hasDistance() ? work : undefined;
      cleanGeometryHolder();
      if (!done || !isMesh(object)) return false;
      replaceGeometry(object, await drawAtDistance(done.moving, distance, object));
      Services.regionSelectionService.selectRegion(object, done.picked, 'vertex');
      Services.eventManagerService.objectTransformationCompleted();
      Services.mainService.updateHolder();
      return true;
    },
    updateExtrusionFlags(inset) {
      isInset = inset;
    },
  };
});
