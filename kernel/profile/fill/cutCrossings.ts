import { type LongOperation, runInSlices } from '../../base/slices';
import type { DrawingEdge } from '../../drawing/drawingEdge';
import type { ProfileGeometry } from '../../geometry/contracts';
import { unflatten } from '../planes/planeFrames';
import { appendEdge, appendVertex } from '../profileBuilder';
import { type EdgePlane, PlanarGraph } from './planarGraph';

const SLICE = 1000;

/** A flat sketch whose edges end wherever they meet others; itself when they do. Vertices keep their ids. */
export async function cutCrossings(
  sketch: ProfileGeometry,
  plane: EdgePlane,
  operation: LongOperation,
): Promise<ProfileGeometry> {
  const planar = PlanarGraph.ofPlane(sketch, plane);
  const addEdges = (from: number, to: number) => planar.addCrossingEdges(plane._edgeIds.slice(from, to));
  await runInSlices(plane._edgeIds.length, SLICE, addEdges, operation);
  const edges = planar.takeEdges();
  const vertices = planar.graphToProfileVertex;
  const before = sketch.getEdges();
  const isAsBefore = ({ a, b }: DrawingEdge, id: number) =>
    vertices[a] === before[id].a && vertices[b] === before[id].b;
  if (edges.length === before.length && edges.every(isAsBefore)) return sketch;
  const cut = sketch.topologyClone();
  for (const id of planar.graph.vertices.keys()) {
    vertices[id] ??= appendVertex(cut.getVertices(), unflatten(planar.pointOf(id), plane));
  }
  cut.setEdges([]);
  for (const { a, b } of edges) appendEdge(cut.getEdges(), vertices[a], vertices[b]);
  cut.computeVertexRings();
  return cut;
}
