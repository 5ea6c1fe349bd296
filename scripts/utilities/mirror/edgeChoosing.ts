import { Vector3 } from 'three';
import type { KernelHit, SceneObject } from '../../../kernel/geometry/contracts';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { endsOfEdge } from '../../../kernel/geometry/meshElements';
import { lineOfHit, placeOfVertex } from '../../../kernel/region/elements';
import { Services } from '../../core/services';
import { warn } from '../../core/texts';
import type { PointerLike } from '../../scene/interactionService';
import { isTutorialPlaying } from '../../tools/tutorialGate';
import type { MirrorPicks } from './mirrorMath';

interface EdgeUnderPointer {
  object: SceneObject;
  edgeId: number;
  splineId: number;
  arcId: number;
}

/** Of any object in the scene, not only of those that are mirrored. */
function findEdgeUnderPointer(event: PointerLike): EdgeUnderPointer | undefined {
  const { threejsService: scene, edgeSelectionService } = Services;
  const [hit] = scene.getIntersects(event, scene.getAllRealObjects(), false) as KernelHit[];
  if (!hit) return undefined;
  const { object, point, faceIndex } = hit;
  if (isMesh(object)) {
    if (faceIndex === undefined) return undefined;
    return { object, edgeId: edgeSelectionService.findEdge(object, faceIndex, point), splineId: -1, arcId: -1 };
  }
  const line = lineOfHit(hit);
  const idOf = (kind: string) => (line?.kind === kind ? line.id : -1);
  return { object, edgeId: idOf('edge'), splineId: idOf('spline'), arcId: idOf('arc') };
}

/** The two ends of an edge, as the line to mirror around. */
export function readEdgeLine(object: SceneObject, edgeId: number): MirrorPicks['edgeData'] {
  const { geometry } = object;
  const edge = geometry.isMesh() ? undefined : geometry.getEdges()[edgeId];
  const [a, b] = geometry.isMesh() ? endsOfEdge(geometry, edgeId) : [edge?.a ?? 0, edge?.b ?? 0];
  const [pointA, pointB] = [a, b].map((vertex) => {
    const { x, y, z } = placeOfVertex(object, vertex, new Vector3());
    return { x, y, z };
  });
  return { isSet: true, edgeId, meshUUID: object.uuid, pointA, pointB };
}

function tellMiss({ splineId = -1, arcId = -1 }: Partial<EdgeUnderPointer> = {}): void {
  if (splineId !== -1) warn('tools/utilities/mirror/selectEdgeNotSpline');
  else if (arcId !== -1) warn('tools/utilities/mirror/selectEdgeNotArc');
  else warn('tools/utilities/mirror/selectEdgeToMirrorAround');
}

/** Lights the edge under the pointer up until one was clicked. Answers how to leave it earlier. */
export function chooseEdge(choose: (line: MirrorPicks['edgeData']) => void): { stop(): void } {
  const { edgeSelectionService: edges, interactionService, tutorialModeService: player } = Services;
  let missed: Partial<EdgeUnderPointer> | undefined;
  const detach = interactionService.attachToolFilters({
    mousemove(event) {
      edges.clearHighlight();
      const found = findEdgeUnderPointer(event);
      if (found && found.edgeId !== -1) edges.highlightEdges(found.object, [found.edgeId], [], []);
    },
    mousedown(event, context) {
      const found = findEdgeUnderPointer(event);
      context.markEventHandled();
      if (!found || found.edgeId === -1) {
        missed = isTutorialPlaying() ? undefined : (found ?? {});
        return;
      }
      const { object, edgeId } = found;
      if (isTutorialPlaying() && !player.validateToolRegionSelection(object.uuid, [], [], [edgeId], [], [], [])) return;
      stop();
      choose(readEdgeLine(object, edgeId));
    },
    mouseup(_event, context) {
      context.markEventHandled();
      if (missed) tellMiss(missed);
      missed = undefined;
    },
  });
  const stop = () => {
    detach();
    edges.clearHighlight();
  };
  return { stop };
}
