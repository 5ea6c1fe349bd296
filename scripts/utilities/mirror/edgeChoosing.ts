import { Services } from '../../core/services';
import { warn } from '../../core/texts';
import type { PointerLike } from '../../scene/pointer/interactionService';
import { findPointedEdge, type PointedEdge, readEdgeEnds } from '../../selection/edgePicking';
import { isTutorialPlaying } from '../../tools/tutorialGate';
import type { MirrorPicks } from './mirrorMath';

/** The two ends of an edge, as the line to mirror around. */
export function readEdgeLine(edge: PointedEdge): MirrorPicks['edgeData'] {
  const [pointA, pointB] = readEdgeEnds(edge).map(({ x, y, z }) => ({ x, y, z }));
  return { isSet: true, edgeId: edge.edgeId, meshUUID: edge.object.uuid, pointA, pointB };
}

const MISSES = {
  spline: 'tools/utilities/mirror/selectEdgeNotSpline',
  arc: 'tools/utilities/mirror/selectEdgeNotArc',
  nothing: 'tools/utilities/mirror/selectEdgeToMirrorAround',
};

/** Lights the edge under the pointer up until one was clicked. Answers how to leave it earlier. */
export function chooseEdge(choose: (line: MirrorPicks['edgeData']) => void): { stop(): void } {
  const { edgeSelectionService: edges, interactionService, tutorialModeService: player, threejsService } = Services;
  let missed: keyof typeof MISSES | undefined;
  // Of any object in the scene, not only of those that are mirrored.
  const find = (event: PointerLike) => findPointedEdge(event, threejsService.getAllRealObjects());
  const detach = interactionService.attachToolFilters({
    mousemove(event) {
      edges.clearHighlight();
      const found = find(event);
      if (typeof found === 'object') edges.highlightEdges(found.object, [found.edgeId], [], []);
    },
    mousedown(event, context) {
      const found = find(event);
      context.markEventHandled();
      if (typeof found !== 'object') {
        missed = isTutorialPlaying() ? undefined : (found ?? 'nothing');
        return;
      }
      const { object, edgeId } = found;
      if (isTutorialPlaying() && !player.validateToolRegionSelection(object.uuid, [], [], [edgeId], [], [], [])) return;
      stop();
      choose(readEdgeLine(found));
    },
    mouseup(_event, context) {
      context.markEventHandled();
      if (missed) warn(MISSES[missed]);
      missed = undefined;
    },
  });
  const stop = () => {
    detach();
    edges.clearHighlight();
  };
  return { stop };
}
