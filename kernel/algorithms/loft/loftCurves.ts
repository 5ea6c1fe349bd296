/*
 * Turns what is picked of sketches and solids into curves in scene coordinates and strings them
 * together into outlines. Sketches give their edges, arcs and splines, with straight chains merged
 * into splines on request; solids give the border of the picked faces plus the picked edges. Both
 * kinds of list can then go to `chainCurves`, which matches end points by exact coordinates and
 * returns one list of curves per chain. Points are placed with `object.matrix`, so that matrix has
 * to be up to date before the call.
 */
import { Vector3 } from 'three';
import type { LoftCurve, LoftPoint } from '../../base/loftRecords';
import type { Geometry, Ids, PlainPoint, Profile, SceneObject } from '../../geometry/contracts';
import { endsOfEdge } from '../../geometry/meshElements';
import type { PickedRegion } from '../../profile/edgeStructure';

/** Elements of a sketch by their kind. */
export interface ProfilePathIds {
  edgeIds: number[];
  splineIds: number[];
  arcIds: number[];
}

const toPoint = ({ x, y, z }: PlainPoint): LoftPoint => ({ x, y, z });

/** Region records belong to one object; of the others everything counts. */
function listPicked({
  _selectedEdgeIds,
  _selectedSplineIds,
  _selectedArcIds,
}: PickedRegion): ProfilePathIds | undefined {
  const [edgeIds, splineIds, arcIds] = [_selectedEdgeIds, _selectedSplineIds, _selectedArcIds].map((ids) =>
    Array.from(ids).reverse(),
  );
  // With nothing picked the answer is undefined, which the caller takes as "all elements". Once
  // something is picked, an empty list means none of that kind.
  return edgeIds.length + splineIds.length + arcIds.length > 0 ? { edgeIds, splineIds, arcIds } : undefined;
}

/** Walks every chain of the edges, from a loose end where there is one, as lists of vertices. */
function chainVertices(edges: readonly { a: number; b: number }[]): number[][] {
  // Holds the edges not yet walked, each listed at both of its ends. The walk removes them as it
  // goes, so every edge ends up in exactly one chain.
  const neighbours = new Map<number, number[]>();
  const listOf = (vertex: number) => {
    const list = neighbours.get(vertex) ?? [];
    neighbours.set(vertex, list);
    return list;
  };
  for (const { a, b } of edges) {
    listOf(a).push(b);
    listOf(b).push(a);
  }
  // The lowest vertex id wins among possible starts, so the result does not depend on the order of
  // the edges in the map.
  const byId = [...neighbours.keys()].sort((one, other) => one - other);
  const findStart = () =>
    byId.find((vertex) => listOf(vertex).length === 1) ?? byId.find((vertex) => listOf(vertex).length > 0);
  const chains: number[][] = [];
  // Edges 0-1 and 1-2 give [0, 1, 2]. A closed square has no loose end, starts at its lowest
  // vertex and gives [0, 1, 2, 3, 0], with the start repeated at the end. At a branch the first
  // remaining neighbour is taken, and the edges left over form later chains.
  for (let start = findStart(); start !== undefined; start = findStart()) {
    const chain = [start];
    for (let at = start, next = listOf(at).shift(); next !== undefined; next = listOf(at).shift()) {
      const back = listOf(next);
      // Removes the same edge from its far end; otherwise the walk would turn round and go
      // straight back. Only one entry goes, so a doubled edge is still walked twice.
      back.splice(back.indexOf(at), 1);
      chain.push(next);
      at = next;
    }
    chains.push(chain);
  }
  return chains;
}

/**
 * The curves of a sketch in the scene: the named ones, else the picked ones, else all. Chains of straight edges whose
 * points are to be joined become one spline each.
 */
export function listProfileCurves(
  object: Profile,
  named: ProfilePathIds | undefined,
  region: PickedRegion | undefined,
  isJoined: (point: LoftPoint) => boolean = () => false,
): LoftCurve[] {
  const { geometry } = object;
  const chosen = named ?? (region?._mesh === object ? listPicked(region) : undefined);
  // Ids serve as indexes here, and an id without an element is dropped.
  const pick = <Element>(elements: readonly Element[], ids: readonly number[] | undefined): readonly Element[] =>
    ids ? ids.flatMap((id) => elements[id] ?? []) : elements;
  const points = geometry
    .getVertices()
    .map((vertex) => toPoint(new Vector3().copy(vertex).applyMatrix4(object.matrix)));
  const describe = (type: LoftCurve['type'], regionId: number, vertexIds: readonly number[]): LoftCurve => {
    // Drops a point that repeats the one before it: ids 4, 4, 7 leave the points 4 and 7.
    const vertices = vertexIds.filter((id, at) => id !== vertexIds[at - 1]).map((id) => points[id]);
    // A spline through two points is straight, so it is passed on as a line.
    const isLine = type === 'spline' && vertices.length === 2;
    return { name: object.name, objectUUID: object.uuid, regionId, vertices, type: isLine ? 'line' : type };
  };
  const edges = pick(geometry.getEdges(), chosen?.edgeIds);
  const splines = pick(geometry.getSplines(), chosen?.splineIds);
  // An edge is judged by its `a` end alone, here and in the list of lines below, so it lands in
  // exactly one of the two.
  const joined = chainVertices(edges.filter(({ a }) => isJoined(points[a])));
  // Plain lines come first and joined chains later, which also decides the order in which
  // `chainCurves` finds the outlines. Joined chains are numbered on from the sketch's splines:
  // with 3 of those, the first chain gets 3. Curves left with fewer than two points are dropped.
  return [
    ...edges.filter(({ a }) => !isJoined(points[a])).map(({ _ID, a, b }) => describe('line', _ID, [a, b])),
    ...pick(geometry.getArcs(), chosen?.arcIds).map(({ _ID, vertexIds }) => describe('arc', _ID, vertexIds)),
    ...joined.map((chain, at) => describe('spline', geometry.getSplines().length + at, chain)),
    ...splines.map(({ _ID, vertexIds }) => describe('spline', _ID, vertexIds)),
  ].filter(({ vertices }) => vertices.length > 1);
}

/** Sides of the faces that no other of them shares. */
function findBorder(geometry: Geometry, faceIds: Ids): [from: number, to: number][] {
  // Relies on neighbouring faces turning the same way round, so that they run along a shared side
  // in opposite directions. Faces 0, 1, 2 and 2, 1, 3 share 1-2: the second brings 2;1, which
  // deletes 1;2, and the four outer sides remain.
  const sides = new Map<string, [number, number]>();
  const faces = geometry.getFaces();
  for (const face of Array.from(faceIds)) {
    // A triangle has a negative fourth corner, which must not become part of a side.
    const corners = Array.from(faces.subarray(face * 4, face * 4 + 4)).filter((id) => id >= 0);
    for (const [at, from] of corners.entries()) {
      const to = corners[(at + 1) % corners.length];
      if (!sides.delete(`${to};${from}`)) sides.set(`${from};${to}`, [from, to]);
    }
  }
  return [...sides.values()];
}

/** The outline of what is picked of a solid, as straight lines in the scene. */
export function listMeshLines(object: SceneObject, region: PickedRegion | undefined): LoftCurve[] {
  const { geometry } = object;
  if (!region || region._mesh !== object || !geometry.isMesh()) return [];
  const vertices = geometry.getVertices();
  const place = (id: number) => toPoint(new Vector3().fromArray(vertices, id * 3).applyMatrix4(object.matrix));
  const picked = Array.from(region._selectedEdgeIds).map((edge) => endsOfEdge(geometry, edge));
  // Sides and edges whose two ends fall on the same point are dropped below, since they have no
  // direction.
  return [...findBorder(geometry, region._selectedFaceIds), ...picked]
    .map(([from, to]) => [place(from), place(to)])
    .filter(([from, to]) => from.x !== to.x || from.y !== to.y || from.z !== to.z)
    .map((ends) => ({ name: object.name, objectUUID: object.uuid, regionId: -1, vertices: ends, type: 'line' }));
}

/** Joins curves that end where others begin; each in a chain is turned so that it follows the one before. */
export function chainCurves(curves: readonly LoftCurve[]): LoftCurve[][] {
  const nodes = new Map<string, { curve: number; isReversed: boolean }[]>();
  const nodeOf = ({ x, y, z }: LoftPoint) => {
    // Ends meet only if their coordinates are exactly equal; there is no tolerance.
    const key = `${x + 0};${y + 0};${z + 0}`;
    const node = nodes.get(key) ?? [];
    nodes.set(key, node);
    return node;
  };
  // Each curve is entered at both ends. The flag tells whether it has to be turned when the walk
  // comes in from that end.
  for (const [curve, { vertices }] of curves.entries()) {
    nodeOf(vertices[0]).push({ curve, isReversed: false });
    nodeOf(vertices[vertices.length - 1]).push({ curve, isReversed: true });
  }
  const isTaken = new Set<number>();
  const all = [...nodes.values()];
  // Loose ends go first, so that an open chain is walked from its end and not from its middle.
  const findStart = () => all.find(({ length }) => length === 1) ?? all.find(({ length }) => length > 0);
  const chains: LoftCurve[][] = [];
  for (let start = findStart(); start; start = findStart()) {
    const chain: LoftCurve[] = [];
    // With A from P to Q and B from R to Q, the walk starts at P, takes A, finds B at Q by its
    // last point and turns it to run from Q to R.
    for (let node = start, entry = node.pop(); entry; entry = node.pop()) {
      // The entry at the far end of a curve stays behind when the curve is taken, and is skipped
      // here.
      if (isTaken.has(entry.curve)) continue;
      isTaken.add(entry.curve);
      const curve = curves[entry.curve];
      // Copied in both cases, so the curves passed in stay unchanged.
      const vertices = entry.isReversed ? curve.vertices.toReversed() : [...curve.vertices];
      chain.push({ ...curve, vertices });
      node = nodeOf(vertices[vertices.length - 1]);
    }
    // A node that held only entries of taken curves yields nothing.
    if (chain.length > 0) chains.push(chain);
  }
  return chains;
}
