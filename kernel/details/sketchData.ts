/*
 * Turns a sketch into flat arrays and plain objects, and rebuilds an equal sketch from them on a
 * clone of another one. Reading and building share the same strides and field order, so a change
 * to one needs the same change in the other. Edges and curves name vertices by position, which is
 * why the order of the lists has to survive the round trip.
 */
import type { ProfileGeometry } from '../geometry/contracts';
import { ProfileArc, ProfileEdge, ProfileSpline } from '../geometry/sketch/profileElements';
import { append, appendVertex } from '../profile/profileBuilder';
import { finishSketch } from './sketchEditor';

interface CurveData {
  vertexIds: number[];
  smoothness: number;
  group: number;
}

/** What a sketch is built from, in plain values. */
export interface SketchData {
  /** Three numbers each. */
  vertices: Float64Array;
  /** Two vertices and the part. */
  edges: Uint32Array;
  splines: CurveData[];
  arcs: (CurveData & { flipped: boolean })[];
  parts: string;
}

export function readSketchData(profile: ProfileGeometry): SketchData {
  const readCurve = ({ vertexIds, smoothness, _groupID }: ProfileSpline | ProfileArc): CurveData => ({
    vertexIds: [...vertexIds],
    smoothness,
    group: _groupID,
  });
  return {
    vertices: Float64Array.from(profile.getVertices().flatMap(({ x, y, z }) => [x, y, z])),
    edges: Uint32Array.from(profile.getEdges().flatMap(({ a, b, _groupID }) => [a, b, _groupID])),
    splines: profile.getSplines().map(readCurve),
    arcs: profile.getArcs().map((arc) => ({ ...readCurve(arc), flipped: arc._flipped })),
    parts: profile._groupObject.pack(),
  };
}

/** The colour and all else that is no shape comes from the source. */
export function buildSketch(data: SketchData, source: ProfileGeometry): ProfileGeometry {
  const profile = source.topologyClone();
  // The getters hand out the profile's own arrays, so these are emptied in place and filled again
  // below.
  for (const list of [profile.getVertices(), profile.getEdges(), profile.getSplines(), profile.getArcs()])
    list.length = 0;
  for (let at = 0; at < data.vertices.length; at += 3) {
    const [x, y, z] = data.vertices.subarray(at, at + 3);
    appendVertex(profile.getVertices(), { x, y, z });
  }
  // Three numbers make one edge: 0, 1, 0, 1, 2, 0 gives the edges 0-1 and 1-2, both in group 0.
  for (let at = 0; at < data.edges.length; at += 3) {
    const [a, b, _groupID] = data.edges.subarray(at, at + 3);
    append(profile.getEdges(), Object.assign(new ProfileEdge(a, b), { _groupID }));
  }
  const describe = ({ vertexIds, smoothness, group }: CurveData) => ({
    vertexIds: [...vertexIds],
    smoothness,
    _groupID: group,
  });
  for (const spline of data.splines) append(profile.getSplines(), Object.assign(new ProfileSpline(), describe(spline)));
  for (const arc of data.arcs) {
    append(profile.getArcs(), Object.assign(new ProfileArc(), describe(arc), { _flipped: arc.flipped }));
  }
  // Equal strings leave the parts as the clone has them.
  if (data.parts !== source._groupObject.pack()) profile._groupObject.unpack(data.parts);
  // The 0 covers a sketch without groups, where the maximum of nothing would be minus infinity.
  profile._groupIndex = Math.max(0, ...profile._groupObject.getAllGroupIds());
  return finishSketch(profile);
}
