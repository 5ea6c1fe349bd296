import { Box3 } from 'three';
import { BoxGrid } from '../../base/boxGrid';
import { THREEkv } from '../../base/namespace';
import { PairTable } from '../../base/pairTable';
import { runPass } from '../../base/slices';
import { publish } from '../../base/utilities';
import { PointTable } from '../../base/weld';
import type { ProfileEdge, ProfileGeometry, ProfileVertex } from '../../geometry/contracts';
import { append, cellsPerUnit, renumber } from '../profileBuilder';
import '../utilities';
import { appendPiece, boxOfEdge, intersectEdgesUsingEdge, reachOfEdge } from './edgeCrossings';

const SLICE = 500;
const toCell = cellsPerUnit(1e4);
const box = new Box3();

/**
 * Edges that are cut where they cross as they are added, as if each were drawn into a sketch, but without a search
 * through all others: replaced edges stay in the list, flagged, until the end.
 */
export class EdgeNetwork {
  readonly #vertices: ProfileVertex[] = [];
  readonly #edges: ProfileEdge[] = [];
  readonly #isGone: boolean[] = [];
  readonly #grid = new BoxGrid(1);
  readonly #pairs = new PairTable();
  readonly #pairToEdge: number[] = [];
  #settled = 0;

  getVertices(): ProfileVertex[] {
    return this.#vertices;
  }

  /** With those that were replaced. */
  getEdges(): ProfileEdge[] {
    return this.#edges;
  }

  /** Adds an edge that is known to cross none. */
  addUncut(edge: ProfileEdge): void {
    this.#edges.push(edge);
    this.#settle();
  }

  add(edge: ProfileEdge): void {
    const id = this.#edges.push(edge) - 1;
    const path = [edge.a, edge.b];
    const candidates = this.#grid.find(reachOfEdge(edge, this.#vertices, box));
    const count = intersectEdgesUsingEdge(this, id, this.#isGone, path, candidates);
    if (count > 0 || path.length > 2) {
      this.#isGone[id] = true;
      for (const other of candidates) if (this.#isGone[other]) this.#grid.remove(other);
      for (let at = 1; at < path.length; at++) appendPiece(this.#edges, path[at - 1], path[at], edge);
    }
    this.#settle();
  }

  finish(): ProfileEdge[] {
    return renumber(this.#edges.filter((_, id) => !this.#isGone[id]));
  }

  /** Enters the new edges into the grid; those that are there already, or have one end only, go. */
  #settle(): void {
    for (; this.#settled < this.#edges.length; this.#settled++) {
      const edge = this.#edges[this.#settled];
      const id = this.#grid.add(boxOfEdge(edge, this.#vertices, box));
      const pair = this.#pairs.add(edge.a, edge.b);
      const twin = this.#pairToEdge[pair] ?? -1;
      this.#isGone[id] ||= edge.a === edge.b || (twin >= 0 && !this.#isGone[twin]);
      this.#pairToEdge[pair] = this.#isGone[id] ? twin : id;
      if (this.#isGone[id]) this.#grid.remove(id);
    }
  }
}

/**
 * Cuts all edges of a sketch where they cross each other. Vertices are numbered anew, and those that nothing uses go.
 * Drawing and rings are the caller's to renew.
 */
export async function cutIntersectingEdges(profile: ProfileGeometry): Promise<void> {
  const [vertices, edges] = [profile.getVertices(), profile.getEdges()];
  const network = new EdgeNetwork();
  const oldToNewVertex = new Int32Array(vertices.length).fill(-1);
  const use = (old: number) => {
    if (oldToNewVertex[old] < 0) oldToNewVertex[old] = append(network.getVertices(), vertices[old])._ID;
    return oldToNewVertex[old];
  };
  const places = new PointTable(vertices.length);
  const placeToVertex: number[] = [];
  const placeOf = ({ x, y, z }: ProfileVertex) => places.add(toCell(x), toCell(y), toCell(z));
  let entered = 0;
  /** An edge that ends where others cross ends in their crossing. */
  const takeEnd = (old: number) => {
    const drawn = network.getVertices();
    for (; entered < drawn.length; entered++) placeToVertex[placeOf(drawn[entered])] ??= entered;
    if (oldToNewVertex[old] < 0) oldToNewVertex[old] = placeToVertex[placeOf(vertices[old])] ?? -1;
    return use(old);
  };
  await runPass(edges.length, SLICE, (from, to) => {
    for (const edge of edges.slice(from, to))
      network.add(Object.assign(edge.clone(), { a: takeEnd(edge.a), b: takeEnd(edge.b) }));
  });
  for (const curve of [...profile.getArcs(), ...profile.getSplines()]) curve.vertexIds = curve.vertexIds.map(use);
  profile.setVertices(network.getVertices());
  profile.setEdges(network.finish());
}

const functions = { cutIntersectingEdges };

declare module '../utilities' {
  interface EdgeUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.EdgeUtils, functions);
