import { splitPolygon } from '../../base/polygonSplitting';
import { PointTable } from '../../base/weld';
import type { Geometry } from '../../geometry/contracts';
import { cornersOfFace } from '../../geometry/meshElements';
import { FaceList } from '../../profile/fill/regionFaces';
import { groupOfFace, polygonOfFace } from '../../region/elements';
import type { ChosenFaces } from './evenSubdivision';

/** Follows sides of faces through the vertices, from `firstNew` on, that were put into their middles. */
function createSideWalk(geometry: Geometry, firstNew: number): (a: number, b: number) => number[] {
  const { upscale } = geometry;
  const vertices = geometry.getVertices();
  const middles = new PointTable();
  const cellOf = (a: number, b: number, axis: number) =>
    Math.round(((vertices[a * 3 + axis] + vertices[b * 3 + axis]) / 2) * upscale);
  for (let vertex = firstNew; vertex < geometry.getVertexAmount(); vertex++) {
    middles.add(cellOf(vertex, vertex, 0), cellOf(vertex, vertex, 1), cellOf(vertex, vertex, 2));
  }
  return function walk(a, b): number[] {
    const place = middles.find(cellOf(a, b, 0), cellOf(a, b, 1), cellOf(a, b, 2));
    const middle = firstNew + place;
    return place < 0 || middle === a || middle === b ? [a] : [...walk(a, middle), ...walk(middle, b)];
  };
}

/**
 * Only the chosen faces were cut finer: their neighbours are cut to meet the vertices that are new on common sides, or
 * the surface would be open there. Answers the chosen faces by their new ids; what is drawn is the caller's to renew.
 */
export function closeSeams(geometry: Geometry, firstNew: number, chosen: ChosenFaces): ChosenFaces {
  const walk = createSideWalk(geometry, firstNew);
  const faces = new FaceList(geometry);
  const renumbered: ChosenFaces = {};
  for (let face = 0, added = 0; face < geometry.getFaceAmount(); face++) {
    const [polygon, group] = [polygonOfFace(geometry, face), groupOfFace(geometry, face)];
    const corners = Array.from(cornersOfFace(geometry, face));
    const outline = chosen[face] ? corners : corners.flatMap((a, at) => walk(a, corners[(at + 1) % corners.length]));
    if (chosen[face]) renumbered[added] = true;
    if (outline.length === corners.length) {
      faces.keep(face, polygon, group);
      added++;
      continue;
    }
    for (const triangle of splitPolygon(geometry.getVertices(), outline)) {
      faces.add(triangle, polygon, group, faces.slotOf(face));
      added++;
    }
  }
  faces.writeInto(geometry);
  return renumbered;
}
