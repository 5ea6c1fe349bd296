/*
 * Turns straight lines and sampled curves into outlines in the coordinates of their plane. The
 * lines of a sheet become a graph, whose cycles and open chains become paths. The drawn ones are
 * merged with the existing paths before the erasing ones are subtracted, so the eraser also cuts
 * what was just drawn.
 */
import { Vector3 } from 'three';
import { PairTable } from '../../base/pairTable';
import type { IntersectionPlane } from '../../geometry/intersectionPlane';
import { mergePaths, removeInnerEdgesFromPaths, simplifyPaths, subtractPaths } from '../../profile/outlines/clip';
import { type PathSet, toPathPoint } from '../../profile/outlines/paths';
import { DrawingEdge, DrawingVertex } from '../drawingEdge';
import { SweepGeometry } from '../sweepGeometry';
import type { Lines, Sheet, SplineSamples } from './sheets';

const place = new Vector3();

/** The regions that lines enclose; an open chain encloses what a line between its ends closes. */
function findRegions(lines: Lines, plane: IntersectionPlane, samples: SplineSamples, cutsCurves: boolean): PathSet {
  const graph = new SweepGeometry();
  const pairs = new PairTable();
  const add = (point: Vector3) => {
    const { x, y } = plane.projectPoint(place.copy(point));
    return graph.addVertex(new DrawingVertex(x, y));
  };
  const join = (a: number, b: number, isCut: boolean) => {
    const known = pairs.size;
    // A new pair gets the old size as its number, so another result means that the edge is there
    // already. A segment whose ends share a vertex has no length and is left out.
    if (a === b || pairs.add(a, b) !== known) return;
    graph.addEdge(new DrawingEdge(a, b));
    // Works on the edge added last, so it has to come right after addEdge.
    if (isCut) graph.intersectLastEdge();
  };
  const ids = lines.vertices.map(add);
  for (const { a, b } of lines.edges) join(ids[a], ids[b], true);
  for (const spline of lines.splines) {
    const points = samples.read(spline, lines).map(add);
    for (let end = 1; end < points.length; end++) join(points[end - 1], points[end], cutsCurves);
  }
  const regions = graph.extractPrimitives().filter(({ type }) => type === 'minimalCycle' || type === 'filament');
  return regions.map(({ vertexIndices }) =>
    vertexIndices.map((id) => toPathPoint(graph.vertices[id].x, graph.vertices[id].y)),
  );
}

/** The paths of a plane with what its lines enclose, and without what its erasing lines enclose. */
export function finishPaths({ paths, plane, drawn, erasing }: Sheet, samples: SplineSamples): PathSet {
  // Copies the lists, so that merging and subtracting do not add to or shorten those of the sheet.
  const finished = paths.map((path) => [...path]);
  mergePaths(finished, removeInnerEdgesFromPaths(findRegions(drawn, plane, samples, false)));
  const cut = removeInnerEdgesFromPaths(findRegions(erasing, plane, samples, true));
  if (cut.length > 0) subtractPaths(finished, cut);
  return simplifyPaths(finished);
}
