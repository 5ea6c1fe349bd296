import { Vector3 } from 'three';
import { PairTable } from '../../base/pairTable';
import { DrawingEdge, DrawingVertex } from '../../drawing/drawingEdge';
import { SweepGeometry } from '../../drawing/sweepGeometry';
import type { ProfileGeometry } from '../../geometry/contracts';
import type { IntersectionPlane } from '../../geometry/intersectionPlane';
import { nestLoops } from '../outlines/contourRelations';
import { flatten } from '../planes/planeFrames';
import { findBridges } from './bridges';
import type { Point2 } from './triangulate';

/** A plane and the edges of a sketch that lie in it. */
export type EdgePlane = IntersectionPlane & { _edgeIds: number[] };

/** Edges of a sketch in the coordinates of a plane. */
export class PlanarGraph {
  readonly graph = new SweepGeometry();
  /** The first vertex of the sketch that each vertex of the graph stands for; crossings stand for none. */
  readonly graphToProfileVertex: number[] = [];
  readonly #profileToGraphVertex = new Map<number, number>();
  readonly #pairs = new PairTable();

  constructor(
    private readonly profile: ProfileGeometry,
    private readonly plane: IntersectionPlane,
    private readonly scale = 1,
    private readonly tolerance?: number,
  ) {}

  /** With the vertices of the plane's edges; the plane is turned over when it looks against their directions. */
  static ofPlane(profile: ProfileGeometry, plane: EdgePlane, scale?: number): PlanarGraph {
    const ends = plane._edgeIds.flatMap((id) => [profile.getEdges()[id].a, profile.getEdges()[id].b]);
    const used = [...new Set(ends)].sort((one, other) => one - other);
    const sum = used.reduce((sum, vertex) => sum.add(profile.getVertices()[vertex]._normal), new Vector3());
    // In a flat sketch the directions lie in the plane, but for rounding.
    if (sum.dot(plane._normal) < -1e-6) plane.negate();
    const planar = new PlanarGraph(profile, plane, scale);
    for (const vertex of used) planar.addVertex(vertex);
    return planar;
  }

  addVertex(vertex: number): number {
    const known = this.#profileToGraphVertex.get(vertex);
    if (known !== undefined) return known;
    const [x, y] = flatten(this.profile.getVertices()[vertex], this.plane);
    const id = this.graph.addVertex(new DrawingVertex(x * this.scale, y * this.scale), this.tolerance);
    this.graphToProfileVertex[id] ??= vertex;
    this.#profileToGraphVertex.set(vertex, id);
    return id;
  }

  /** False for an edge that is there already, or has no length in the plane. */
  join(from: number, to: number): boolean {
    const [a, b] = [this.addVertex(from), this.addVertex(to)];
    const known = this.#pairs.size;
    if (a === b || this.#pairs.add(a, b) !== known) return false;
    this.graph.addEdge(new DrawingEdge(a, b));
    return true;
  }

  /** Adds edges of the sketch, cut where they cross. */
  addCrossingEdges(edgeIds: readonly number[]): void {
    for (const id of edgeIds) {
      const { a, b } = this.profile.getEdges()[id];
      if (this.join(a, b)) this.graph.intersectLastEdge();
    }
  }

  readonly pointOf = (vertex: number): Point2 => [this.graph.vertices[vertex].x, this.graph.vertices[vertex].y];

  /** Each once, as lines that run into each other leave the same piece twice. */
  takeEdges(): DrawingEdge[] {
    const edges = this.graph.edges.splice(0);
    const pairs = new PairTable(edges.length);
    return edges.filter(({ a, b }) => pairs.size === pairs.add(a, b));
  }

  /** Every smallest cycle, followed by those directly inside it. The graph loses the edges that bound none. */
  findRegions(): number[][][] {
    const { vertices } = this.graph;
    const distinct = this.takeEdges();
    // A walk round a region gives up at a loose line or at a link to an island.
    const isBridge = findBridges(
      distinct.flatMap(({ a, b }) => [a, b]),
      vertices.length,
    );
    for (const [id, edge] of distinct.entries()) if (isBridge[id] === 0) this.graph.addEdge(edge);
    const cycles = this.graph.extractPrimitives().filter(({ type }) => type === 'minimalCycle');
    return nestLoops(
      cycles.map(({ vertexIndices }) => vertexIndices),
      this.pointOf,
      true,
    );
  }
}
