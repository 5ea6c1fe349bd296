import type { Geometry } from '../geometry/contracts';
import { NO_ID } from '../geometry/layout';
import { cornersOfFace, edgeIdsOfFace, endsOfEdge, rangeOf } from '../geometry/meshElements';
import { facesOfEdge } from '../region/elements';
import { isQuad } from '../region/loops';
import { crossAlongEdge, isClear, type Offset } from './crossings';
import { farCorner } from './offsets';

/** An edge of a loop or ring, with the face in which the new edge comes to lie beside it. */
export interface LoopStep {
  edgeId: number;
  /** -1 where a ring leaves the solid. */
  faceId: number;
}

const otherOf = ([first, second]: readonly [number, number], known: number): number =>
  first === known ? second : first;

export const edgesOfVertex = (geometry: Geometry, vertex: number): Uint32Array => {
  const [ranges, ids] = [geometry.getVertexEdgeStartCount(), geometry.getVertexEdgeIds()];
  if (!ranges || !ids) throw new Error('The edges around a vertex are not known: call computeVertexEdgeRings first.');
  return rangeOf(ranges, ids, vertex);
};

/** The edge between two vertices; -1 when there is none. */
export const getEdgeIdFromAB = (geometry: Geometry, a: number, b: number): number =>
  edgesOfVertex(geometry, a).find((edge) => endsOfEdge(geometry, edge).includes(b)) ?? NO_ID;

const areTriangles = (geometry: Geometry, faces: readonly number[]): boolean =>
  !faces.some((face) => isQuad(geometry, face));

/** A closed loop or ring names its first step again at the end. */
export function withoutRepeatedStep(steps: readonly LoopStep[]): readonly LoopStep[] {
  const last = steps[steps.length - 1];
  const isClosed = steps.length > 1 && steps[0].edgeId === last.edgeId && steps[0].faceId === last.faceId;
  return isClosed ? steps.slice(0, -1) : steps;
}

/**
 * The line of edges through the given one, along the side of `face`: all that go straight on with `loopFinding`, else
 * only selected ones. It ends where a new edge would come too close to a vertex or leave its face. Empty when there is none.
 */
export function prepareEdgeLoopData(
  geometry: Geometry,
  edge: number,
  face: number,
  offset: Offset,
  loopFinding: boolean,
): LoopStep[] {
  const isSelected = (id: number) => geometry.getEdgeSelectionFlags()[id] === 1;
  if (face === NO_ID || !(loopFinding || isSelected(edge)) || areTriangles(geometry, facesOfEdge(geometry, edge)))
    return [];
  const takesEdge = (step: LoopStep) => isClear(geometry, crossAlongEdge(geometry, step.faceId, step.edgeId, offset));
  if (!takesEdge({ edgeId: edge, faceId: face })) return [];
  const examined = new Set<number>();

  /** The face of an edge that lies beyond the present face's side at the vertex. */
  const findFaceBeyond = (next: number, vertex: number, presentFace: number) => {
    const corners = cornersOfFace(geometry, presentFace);
    const farEnd = otherOf(endsOfEdge(geometry, next), vertex);
    return facesOfEdge(geometry, next).find(
      (id) => id !== NO_ID && corners.includes(farCorner(geometry, id, vertex, farEnd)),
    );
  };

  const walkFrom = (firstVertex: number): LoopStep[] => {
    const found: LoopStep[] = [];
    let [vertex, current, currentFace] = [firstVertex, edge, face];
    for (;;) {
      const passed = facesOfEdge(geometry, current);
      let step: LoopStep | undefined;
      for (const next of edgesOfVertex(geometry, vertex)) {
        if (next === current || examined.has(next) || !(loopFinding || isSelected(next))) continue;
        if (next !== edge) examined.add(next);
        const faces = facesOfEdge(geometry, next);
        if (areTriangles(geometry, faces) || faces.some((id) => id !== NO_ID && passed.includes(id))) continue;
        const faceId = findFaceBeyond(next, vertex, currentFace);
        if (faceId !== undefined) step = { edgeId: next, faceId };
        if (step) break;
      }
      if (!step || !takesEdge(step)) return found;
      found.push(step);
      if (step.edgeId === edge) return found;
      vertex = otherOf(endsOfEdge(geometry, step.edgeId), vertex);
      [current, currentFace] = [step.edgeId, step.faceId];
    }
  };

  const [a, b] = endsOfEdge(geometry, edge);
  const forward = walkFrom(a);
  const isClosed = forward.at(-1)?.edgeId === edge;
  return [...(isClosed ? [] : walkFrom(b).reverse()), { edgeId: edge, faceId: face }, ...forward];
}

/**
 * The parallel edges of the strip of quads through the given one. Each step's face is the one in which its new edge
 * lies, all on the same side. Empty when there is none.
 */
export function prepareEdgeRingData(geometry: Geometry, edge: number, face: number, offset: Offset): LoopStep[] {
  const faces = facesOfEdge(geometry, edge);
  if (face === NO_ID || areTriangles(geometry, faces)) return [];
  const examined = new Set<number>();

  /** The side opposite the edge, when the face can be cut beside it. */
  const findOpposite = (faceId: number, current: number) => {
    const ends = endsOfEdge(geometry, current);
    const opposite = edgeIdsOfFace(geometry, faceId).find(
      (id) => !examined.has(id) && !endsOfEdge(geometry, id).some((vertex) => ends.includes(vertex)),
    );
    if (opposite === undefined || !isClear(geometry, crossAlongEdge(geometry, faceId, opposite, offset)))
      return undefined;
    if (opposite !== edge) examined.add(opposite);
    return opposite;
  };

  const steps: LoopStep[] = [{ edgeId: edge, faceId: face }];
  for (let [current, faceId] = [edge, face]; isQuad(geometry, faceId); ) {
    const opposite = findOpposite(faceId, current);
    if (opposite === undefined) break;
    faceId = otherOf(facesOfEdge(geometry, opposite), faceId);
    steps.push({ edgeId: opposite, faceId });
    if (opposite === edge) return steps;
    current = opposite;
  }
  let [current, faceId] = [edge, otherOf(faces, face)];
  while (isQuad(geometry, faceId)) {
    const opposite = findOpposite(faceId, current);
    if (opposite === undefined) break;
    steps.unshift({ edgeId: opposite, faceId });
    [current, faceId] = [opposite, otherOf(facesOfEdge(geometry, opposite), faceId)];
  }
  if (offset.halfLimit && faceId !== NO_ID && !isQuad(geometry, faceId)) steps.unshift({ edgeId: current, faceId });
  return steps;
}
