/*
 * Lets the user pick a straight edge with the pointer: it is highlighted under the pointer and
 * taken on mouse down, while mouse up only explains why nothing was taken. Targets are looked up
 * for each event, so a change of what is shown counts at once. The caller has to call the returned
 * function, which removes the filters, the camera subscription and the highlight.
 */
import type { SceneObject } from '../../../kernel/geometry/contracts';
import { Services } from '../../core/services';
import { warn } from '../../core/texts';
import { listVisibleObjects } from '../../scene/objects/visibleObjects';
import type { PointerLike } from '../../scene/pointer/interactionService';
import { findPointedEdge, type PointedEdge } from '../../selection/edgePicking';

const SUBSCRIBER = 'revolve/edgeChoosing';

/** Waits for a click on an edge. Answers how to stop that. */
export function chooseEdge(
  listTargets: () => readonly SceneObject[] | undefined,
  take: (edge: PointedEdge) => void,
): () => void {
  const { edgeSelectionService: edges, interactionService, eventManagerService } = Services;
  const { CameraTransformed } = eventManagerService.Transformation;
  let hasCameraMoved = false;
  const find = (event: PointerLike) => findPointedEdge(event, listTargets() ?? listVisibleObjects());
  const detach = interactionService.attachToolFilters({
    mousemove(event) {
      edges.clearHighlight();
      const found = find(event);
      if (typeof found === 'object') edges.highlightEdges(found.object, [found.edgeId], [], []);
    },
    mousedown(event, context) {
      const found = find(event);
      // Misses, splines and arcs stay unhandled here, so the press can still turn the view; mouse
      // up warns about them.
      if (typeof found !== 'object') return;
      context.markEventHandled();
      take(found);
    },
    mouseup(event, context) {
      context.markEventHandled();
      // Whoever turned the view did not mean to choose.
      if (hasCameraMoved || event.which !== 1) {
        // The flag lasts until a release clears it, so a turn of the view silences just one
        // release.
        hasCameraMoved = false;
        return;
      }
      // An edge found here needs no word, as the press has already offered it to `take`.
      const found = find(event);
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
