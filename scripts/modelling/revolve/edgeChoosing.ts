import { Vector3 } from 'three';
import type { KernelHit, SceneObject } from '../../../kernel/geometry/contracts';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { endsOfEdge } from '../../../kernel/geometry/meshElements';
import { lineOfHit, placeOfVertex } from '../../../kernel/region/elements';
import { Services } from '../../core/services';
import { warn } from '../../core/texts';
import type { PointerLike } from '../../scene/interactionService';

export interface ChosenEdge {
  object: SceneObject;
  edgeId: number;
}

type Found = ChosenEdge | 'spline' | 'arc' | undefined;

const SUBSCRIBER = 'revolve/edgeChoosing';

function findEdge(event: PointerLike, targets: readonly SceneObject[] | undefined): Found {
  const { threejsService, edgeSelectionService } = Services;
  const hit = (targets ? threejsService.getIntersects(event, targets, false)[0] : threejsService.pickObject(event)) as
    | KernelHit
    | undefined;
  if (!hit) return undefined;
  const { object } = hit;
  if (isMesh(object)) {
    const edgeId = edgeSelectionService.findEdge(object, hit.faceIndex ?? -1, hit.point);
    return edgeId < 0 ? undefined : { object, edgeId };
  }
  const line = lineOfHit(hit);
  return line?.kind === 'edge' ? { object, edgeId: line.id } : line?.kind;
}

/** Both ends, in the scene. */
export function readEnds({ object, edgeId }: ChosenEdge): [Vector3, Vector3] {
  const { geometry } = object;
  const edge = geometry.isMesh() ? undefined : geometry.getEdges()[edgeId];
  const [a, b] = geometry.isMesh() ? endsOfEdge(geometry, edgeId) : [edge?.a ?? 0, edge?.b ?? 0];
  return [placeOfVertex(object, a, new Vector3()), placeOfVertex(object, b, new Vector3())];
}

/** Waits for a click on an edge. Answers how to stop that. */
export function chooseEdge(
  listTargets: () => readonly SceneObject[] | undefined,
  take: (edge: ChosenEdge) => void,
): () => void {
  const { edgeSelectionService: edges, interactionService, eventManagerService } = Services;
  const { CameraTransformed } = eventManagerService.Transformation;
  let hasCameraMoved = false;
  const detach = interactionService.attachToolFilters({
    mousemove(event) {
      edges.clearHighlight();
      const found = findEdge(event, listTargets());
      if (typeof found === 'object') edges.highlightEdges(found.object, [found.edgeId], [], []);
    },
    mousedown(event, context) {
      const found = findEdge(event, listTargets());
      if (typeof found !== 'object') return;
      context.markEventHandled();
      take(found);
    },
    mouseup(event, context) {
      context.markEventHandled();
      // Whoever turned the view did not mean to choose.
      if (hasCameraMoved || event.which !== 1) {
        hasCameraMoved = false;
        return;
      }
      const found = findEdge(event, listTargets());
      if (found === 'spline') warn('tools/toolkit/revolve/selectEdgeNotSpline');
      else if (found === 'arc') warn('tools/toolkit/revolve/selectEdgeNotArc');
      else if (!found) warn('tools/toolkit/revolve/selectEdgeToRevolveAround');
    },
  });
  CameraTransformed.subscribe(SUBSCRIBER, () => {
    hasCameraMoved = true;
  });
  return () => {
    detach();
    CameraTransformed.unsubscribe(SUBSCRIBER);
    edges.clearHighlight();
  };
}
