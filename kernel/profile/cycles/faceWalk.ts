import type { Vector3 } from 'three';
import { THREEkv } from '../../base/namespace';
import { runPass } from '../../base/slices';
import { publish } from '../../base/utilities';
import type { ProfileGeometry } from '../../geometry/contracts';
import { checkPointsOrientation } from '../../mesh/orientation';
import { FLATNESS, type PathRecord } from '../coplanarPaths';
import { findEdgePath, otherEnd, shareVertex, walkEdgePath } from '../edgePaths';
import { findBridges } from '../fill/bridges';
import { centroidOf } from '../planes/planeFrames';
import '../utilities';
import { makeNoveltyTest, WireFrame } from './wireFrame';

const SLICE = 500;

/** From the centre of the frame to the points; when their plane runs through the centre, its normal times `side`. */
function outwardOf(frame: WireFrame, points: readonly Vector3[], side: 1 | -1): Vector3 {
  const middle = centroidOf(points);
  const normal = frame.fitNormal(middle, points);
  const outward = middle.sub(frame.center);
  return Math.abs(outward.dot(normal)) <= FLATNESS ? normal.multiplyScalar(side) : outward.normalize();
}

/** The chains that need no walk: loops without a branch, and what lies on no cycle. */
function findChains(profile: ProfileGeometry, frame: WireFrame): { chains: PathRecord[]; isChainEdge: Uint8Array } {
  const edges = profile.getEdges();
  const isChainEdge = findBridges(
    edges.flatMap(({ a, b }) => [a, b]),
    profile.getVertexAmount(),
  );
  const isVisited = new Uint8Array(edges.length);
  const chains: PathRecord[] = [];
  for (const [edge, { a, b }] of edges.entries()) {
    if (a === b) isChainEdge[edge] = 1;
    if (a === b || isVisited[edge] === 1) continue;
    const path = findEdgePath(profile, edge);
    for (const id of path) isVisited[id] = 1;
    const closed = path.length > 2 && shareVertex(edges[path[0]], edges[path[path.length - 1]]);
    if (!closed && isChainEdge[edge] === 0) continue;
    for (const id of path) isChainEdge[id] = 1;
    const ids = walkEdgePath(profile, path);
    const points = frame.pointsOf(ids);
    chains.push({ ids: checkPointsOrientation(points, outwardOf(frame, points, 1)) ? ids : ids.reverse(), closed });
  }
  return { chains, isChainEdge };
}

/** Goes round faces, turning at every vertex into the edge before the one it came by. */
class FaceWalker {
  readonly #orders: number[][] = [];

  constructor(
    private readonly profile: ProfileGeometry,
    private readonly frame: WireFrame,
    private readonly isChainEdge: Uint8Array,
  ) {}

  cycleEdgesAt(vertex: number): number[] {
    return this.frame.vertices[vertex].edgeIds.filter((edge) => this.isChainEdge[edge] === 0);
  }

  /** The vertices of the walk, when it comes back to its start. */
  walk(start: number, firstEdge: number): number[] | undefined {
    const edges = this.profile.getEdges();
    const visited = new Set([start]);
    let edge = firstEdge;
    let vertex = otherEnd(edges[edge], start);
    while (!visited.has(vertex)) {
      visited.add(vertex);
      const order = this.#orderAt(vertex);
      edge = order[(order.indexOf(edge) + order.length - 1) % order.length];
      vertex = otherEnd(edges[edge], vertex);
    }
    return vertex === start && visited.size > 2 ? [...visited] : undefined;
  }

  #orderAt(vertex: number): number[] {
    this.#orders[vertex] ??= this.#sortEdgesAt(vertex);
    return this.#orders[vertex];
  }

  #sortEdgesAt(vertex: number): number[] {
    const { frame } = this;
    const edges = this.cycleEdgesAt(vertex);
    if (edges.length < 3) return edges;
    const targetOf = (edge: number) => otherEnd(this.profile.getEdges()[edge], vertex);
    return frame.sortAround(vertex, frame.outwardAt(vertex), edges, targetOf);
  }
}

/**
 * The chains of a sketch, then the faces between its junctions, running counter-clockwise seen from outside. The
 * vertex rings must be current.
 */
export async function findMinimalCyclesInProfile(profile: ProfileGeometry): Promise<PathRecord[]> {
  const frame = new WireFrame(profile);
  const { chains: paths, isChainEdge } = findChains(profile, frame);
  const ends = new Set(profile.getEdges().flatMap(({ a, b }) => [a, b]));
  const junctions = [...ends].filter((vertex) => frame.vertices[vertex].edgeIds.length > 2);
  const walker = new FaceWalker(profile, frame, isChainEdge);
  const isNew = makeNoveltyTest();
  await runPass(junctions.length, SLICE, (from, to) => {
    for (const junction of junctions.slice(from, to)) {
      for (const edge of walker.cycleEdgesAt(junction)) {
        const ids = walker.walk(junction, edge);
        if (!ids) continue;
        const points = frame.pointsOf(ids);
        if (checkPointsOrientation(points, outwardOf(frame, points, -1)) && isNew(ids))
          paths.push({ ids, closed: true });
      }
    }
  });
  return paths;
}

const functions = { findMinimalCyclesInProfile };

declare module '../utilities' {
  interface PolygonUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.PolygonUtils, functions);
