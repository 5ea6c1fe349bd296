import { Vector3 } from 'three';
import type * as contracts from '../../geometry/contracts';
import { ProfileSpline, ProfileVertex } from '../../geometry/sketch/profileElements';
import { ProfileGeometry } from '../../geometry/sketch/profileGeometry';
import { append, appendEdge, appendVertex } from '../profileBuilder';

/** The picked lines of a sketch. */
export interface PickedLines {
  edges: ReadonlySet<number>;
  splines: ReadonlySet<number>;
  arcs: ReadonlySet<number>;
}

interface Owner {
  kind: keyof PickedLines;
  id: number;
  isPicked: boolean;
}

/** A sketch as straight segments. Each line has end points of its own, so that its owner can be told afterwards. */
export interface ProfileSegmentSet {
  positions: Float32Array;
  /** Two entries each. */
  segments: Uint32Array;
  /** The entries that may change. */
  selected: Uint32Array;
  /** The line that each segment belongs to. */
  owners: readonly Owner[];
  isRegion: boolean;
}

/** Segments that came back: the places, the ends, and which of the old ones each was. */
export interface ChangedSegments {
  vertices: Float32Array;
  edges: Uint32Array;
  edge_map: Int32Array;
}

export interface RebuildOptions {
  /** What lines become; "keep" leaves splines splines, and arcs always become edges. */
  convertTo: 'keep' | 'edges' | 'splines';
  /** Joins edges that run straight on. */
  tidies: boolean;
}

export interface RebuiltProfile {
  /** Not drawn yet. */
  geometry: contracts.ProfileGeometry;
  /** What is to be picked of it. */
  picked: { edges: number[]; splines: number[] };
}

type Piece = readonly [a: number, b: number];

const STRAIGHT = 1e-4;

/** Walks loose segments into paths; a loop ends on the vertex where it began. */
export function buildSegmentChains(pieces: readonly Piece[]): number[][] {
  const neighbours: number[][] = [];
  for (const [a, b] of pieces) {
    neighbours[a] ??= [];
    neighbours[b] ??= [];
    neighbours[a].push(b);
    neighbours[b].push(a);
  }
  const chains: number[][] = [];
  /** No loose end lies below the first, and no link below the second. */
  let [firstEnd, firstLink] = [0, 0];
  while (true) {
    while (firstEnd < neighbours.length && neighbours[firstEnd]?.length !== 1) firstEnd++;
    while (firstLink < neighbours.length && !neighbours[firstLink]?.length) firstLink++;
    let vertex = firstEnd < neighbours.length ? firstEnd : firstLink;
    if (vertex >= neighbours.length) return chains;
    const chain = [vertex];
    while (neighbours[vertex].length > 0) {
      const next = neighbours[vertex].shift() ?? vertex;
      neighbours[next].splice(neighbours[next].indexOf(vertex), 1);
      // Where paths cross, a loose end may be left behind.
      if (neighbours[vertex].length === 1) firstEnd = Math.min(firstEnd, vertex);
      chain.push(next);
      vertex = next;
    }
    chains.push(chain);
  }
}

/** Vertices all of whose edges and splines are picked. */
function findPickedVertices(profile: contracts.ProfileGeometry, picked: PickedLines): Uint8Array {
  const isPicked = new Uint8Array(profile.getVertexAmount());
  const isHeld = new Uint8Array(isPicked.length);
  const touch = (vertex: number, isLinePicked: boolean) => {
    if (isLinePicked) isPicked[vertex] = 1;
    else isHeld[vertex] = 1;
  };
  for (const [id, { a, b }] of profile.getEdges().entries()) for (const end of [a, b]) touch(end, picked.edges.has(id));
  for (const [id, { vertexIds }] of profile.getSplines().entries()) {
    for (const end of [vertexIds[0], vertexIds[vertexIds.length - 1]]) touch(end, picked.splines.has(id));
  }
  return isPicked.map((is, vertex) => (is && !isHeld[vertex] ? 1 : 0));
}

/** Without picked lines all points may change. */
export function flattenProfileSegments(profile: contracts.ProfileGeometry, picked?: PickedLines): ProfileSegmentSet {
  const [positions, segments, selected]: number[][] = [[], [], []];
  const owners: Owner[] = [];
  const mayVertexChange = picked && findPickedVertices(profile, picked);
  const vertices = profile.getVertices();
  const addPoint = (x: number, y: number, z: number, mayChange: boolean) => {
    const entry = positions.push(x, y, z) / 3 - 1;
    if (mayChange) selected.push(entry);
    return entry;
  };
  const addVertex = (id: number, mayChange = !mayVertexChange || mayVertexChange[id] === 1) =>
    addPoint(vertices[id].x, vertices[id].y, vertices[id].z, mayChange);
  const join = (a: number, b: number, owner: Owner) => {
    segments.push(a, b);
    owners.push(owner);
  };
  const isPicked = (kind: keyof PickedLines, id: number) => !!picked?.[kind].has(id);
  for (const [id, { a, b }] of profile.getEdges().entries()) {
    join(addVertex(a), addVertex(b), { kind: 'edges', id, isPicked: isPicked('edges', id) });
  }
  for (const [id, { vertexIds }] of profile.getSplines().entries()) {
    const owner: Owner = { kind: 'splines', id, isPicked: isPicked('splines', id) };
    const last = vertexIds.length - 1;
    const entries = vertexIds.map((vertex, at) =>
      at === 0 || at === last ? addVertex(vertex) : addVertex(vertex, !picked || owner.isPicked),
    );
    for (let at = 1; at < entries.length; at++) join(entries[at - 1], entries[at], owner);
  }
  const drawn = profile.getPositions();
  for (const [id, { vertexIds, _bufferIndexes }] of profile.getArcs().entries()) {
    const owner: Owner = { kind: 'arcs', id, isPicked: isPicked('arcs', id) };
    const ends = [vertexIds[0], vertexIds[vertexIds.length - 1]].map(
      (end) => !mayVertexChange || mayVertexChange[end] === 1,
    );
    for (const [place, segment] of _bufferIndexes.entries()) {
      const [from, to] = [0, 3].map((offset) => {
        const at = segment * 6 + offset;
        const isStart = place === 0 && offset === 0;
        const isEnd = place === _bufferIndexes.length - 1 && offset === 3;
        const mayChange = isStart ? ends[0] : isEnd ? ends[1] : !picked || owner.isPicked;
        return addPoint(drawn[at], drawn[at + 1], drawn[at + 2], mayChange);
      });
      join(from, to, owner);
    }
  }
  return {
    positions: Float32Array.from(positions),
    segments: Uint32Array.from(segments),
    selected: Uint32Array.from(selected),
    owners,
    isRegion: !!picked,
  };
}

function appendSpline(geometry: contracts.ProfileGeometry, vertexIds: number[], isPicked: boolean): void {
  append(geometry.getSplines(), Object.assign(new ProfileSpline(), { vertexIds, _selected: isPicked }));
}

/** Every path of the picked edges, or of all when none is picked, becomes one spline. */
export function turnEdgesIntoSplines(geometry: contracts.ProfileGeometry): void {
  const edges = geometry.getEdges();
  const isRegion = edges.some(({ _selected }) => _selected);
  const staying = isRegion ? edges.filter(({ _selected }) => !_selected) : [];
  const leaving = isRegion ? edges.filter(({ _selected }) => _selected) : edges;
  for (const chain of buildSegmentChains(leaving.map(({ a, b }): Piece => [a, b])))
    appendSpline(geometry, chain, isRegion);
  geometry.setEdges(staying.map((edge, id) => Object.assign(edge, { _ID: id })));
}

const [before, after] = [new Vector3(), new Vector3()];

function joinStraightEdges(geometry: contracts.ProfileGeometry, isRegion: boolean): void {
  const vertices = geometry.getVertices();
  const edges = geometry.getEdges();
  const kept = isRegion ? edges.filter(({ _selected }) => !_selected) : [];
  const joined = isRegion ? edges.filter(({ _selected }) => _selected) : edges;
  const result = kept.map((edge, id) => Object.assign(edge, { _ID: id }));
  for (const chain of buildSegmentChains(joined.map(({ a, b }): Piece => [a, b]))) {
    const path: number[] = [];
    for (const vertex of chain) {
      while (path.length > 1) {
        const [from, middle] = [vertices[path[path.length - 2]], vertices[path[path.length - 1]]];
        if (before.subVectors(middle, from).angleTo(after.subVectors(vertices[vertex], middle)) >= STRAIGHT) break;
        path.pop();
      }
      path.push(vertex);
    }
    for (let at = 1; at < path.length; at++) appendEdge(result, path[at - 1], path[at])._selected = isRegion;
  }
  geometry.setEdges(result);
}

function dropUnusedVertices(geometry: contracts.ProfileGeometry): void {
  const vertices = geometry.getVertices();
  const oldToNew = new Int32Array(vertices.length).fill(-1);
  for (const { a, b } of geometry.getEdges()) oldToNew[a] = oldToNew[b] = 0;
  for (const { vertexIds } of geometry.getSplines()) for (const vertex of vertexIds) oldToNew[vertex] = 0;
  const kept = vertices.filter((_, old) => oldToNew[old] === 0);
  for (let old = 0, next = 0; old < vertices.length; old++) if (oldToNew[old] === 0) oldToNew[old] = next++;
  for (const edge of geometry.getEdges()) [edge.a, edge.b] = [oldToNew[edge.a], oldToNew[edge.b]];
  for (const spline of geometry.getSplines()) spline.vertexIds = spline.vertexIds.map((vertex) => oldToNew[vertex]);
  geometry.setVertices(kept.map((vertex, id) => Object.assign(vertex, { _ID: id })));
}

/** Makes lines of the segments again, each as its owner was or as the options say. */
export function rebuildProfileFromSegments(
  { vertices, edges, edge_map }: ChangedSegments,
  { owners, isRegion }: ProfileSegmentSet,
  { convertTo, tidies }: RebuildOptions,
): RebuiltProfile {
  const geometry: contracts.ProfileGeometry = new ProfileGeometry();
  for (let at = 0; at < vertices.length; at += 3) {
    appendVertex(geometry.getVertices(), new ProfileVertex(vertices[at], vertices[at + 1], vertices[at + 2]));
  }
  const piecesOfOwner = new Map<Owner, Piece[]>();
  for (const [edge, segment] of edge_map.entries()) {
    const pieces = piecesOfOwner.get(owners[segment]) ?? [];
    piecesOfOwner.set(owners[segment], pieces);
    pieces.push([edges[edge * 2], edges[edge * 2 + 1]]);
  }
  const pool: Piece[] = [];
  for (const [{ kind, isPicked }, pieces] of piecesOfOwner) {
    const isConverted = !isRegion || isPicked;
    if (convertTo === 'splines' && isConverted) pool.push(...pieces);
    else if (kind === 'splines' && !(convertTo === 'edges' && isConverted)) {
      appendSpline(geometry, buildSegmentChains(pieces)[0], isRegion && isPicked);
    } else for (const [a, b] of pieces) appendEdge(geometry.getEdges(), a, b)._selected = isRegion && isPicked;
  }
  for (const chain of buildSegmentChains(pool)) appendSpline(geometry, chain, isRegion);
  if (tidies) {
    joinStraightEdges(geometry, isRegion);
    dropUnusedVertices(geometry);
  }
  const takePicked = (lines: readonly { _ID: number; _selected: boolean }[]) =>
    lines.flatMap((line) => {
      const wasPicked = line._selected;
      line._selected = false;
      return wasPicked ? [line._ID] : [];
    });
  return { geometry, picked: { edges: takePicked(geometry.getEdges()), splines: takePicked(geometry.getSplines()) } };
}
