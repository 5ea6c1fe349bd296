/*
 * Performs one Catmull-Clark step on the wanted faces of a polygon mesh. The new points lie in one
 * array: first the old vertices, then one point per edge, then one per face. Face points come
 * first because edge points and moved vertices are averaged from them; faces are built last, from
 * point numbers alone. In linear mode the faces are divided but nothing is smoothed.
 */
import { findOpenBorders, smoothOpenBorders } from './openBorders';
import { addStayingFaces, FaceList, findHeldVertices, type PolygonMesh, Sides } from './polygonMesh';

const BORDER_WEIGHT = 6 / 8;

/** Puts a point into the middle of every wanted face; answers the first one's number. */
function placeFacePoints({ positions, corners, starts, isWanted }: PolygonMesh, points: Float64Array): void {
  // Face points fill the end of the array, one for each face whether wanted or not, so a face's
  // number leads straight to its point. They must start at zero, as the corners are added up.
  const first = points.length / 3 - isWanted.length;
  for (let face = 0; face < isWanted.length; face++) {
    const count = starts[face + 1] - starts[face];
    for (let side = starts[face]; side < starts[face + 1]; side++) {
      for (let axis = 0; axis < 3; axis++) {
        points[(first + face) * 3 + axis] += positions[corners[side] * 3 + axis] / count;
      }
    }
  }
}

/** Moves the vertices inside the wanted surface towards their neighbours and the middles of their faces. */
function moveVertices(mesh: PolygonMesh, sides: Sides, isHeld: Uint8Array, points: Float64Array): void {
  const { positions, corners, isWanted } = mesh;
  const borders = findOpenBorders(mesh, sides);
  const sums = new Float64Array(positions.length);
  const valences = new Uint32Array(positions.length / 3);
  const firstFacePoint = points.length / 3 - isWanted.length;
  for (let side = 0; side < corners.length; side++) {
    // Takes only the neighbour that follows, so that in evenly wound faces each neighbour of an
    // inner vertex is added once.
    const [vertex, neighbour] = [corners[side], corners[sides.next(side)]];
    const facePoint = firstFacePoint + sides.faces[side];
    valences[vertex]++;
    for (let axis = 0; axis < 3; axis++) {
      sums[vertex * 3 + axis] += positions[neighbour * 3 + axis] + points[facePoint * 3 + axis];
    }
  }
  for (let vertex = 0; vertex < valences.length; vertex++) {
    const count = valences[vertex];
    // Unused vertices would divide by zero; held ones keep the place copied from the old mesh, and
    // those on open borders are left to `smoothOpenBorders`.
    if (count === 0 || isHeld[vertex] || borders.openSides[vertex]) continue;
    for (let at = vertex * 3; at < vertex * 3 + 3; at++) {
      // With four faces a vertex keeps (4 − 2) / 4 = 1/2 of its place; four neighbours and four
      // face points add 1/16 each.
      points[at] = (sums[at] / count + (count - 2) * positions[at]) / count;
    }
  }
  smoothOpenBorders(positions, points, isHeld, borders, BORDER_WEIGHT);
}

/** Cuts every wanted face into quads round its middle. */
export function catmullClark(mesh: PolygonMesh, isLinear: boolean): PolygonMesh {
  const { positions, corners, starts, sources, isWanted } = mesh;
  const sides = new Sides(mesh);
  const vertexCount = positions.length / 3;
  const firstFacePoint = vertexCount + sides.edgeCount;
  const points = new Float64Array((firstFacePoint + sources.length) * 3);
  points.set(positions);
  placeFacePoints(mesh, points);

  for (let side = 0; side < corners.length; side++) {
    const twin = sides.twins[side];
    // Handles an edge once, from the higher-numbered of its two sides; a side without a twin has a
    // negative number there and passes.
    if (twin > side) continue;
    const [a, b, edge] = [corners[side], corners[sides.next(side)], vertexCount + sides.edges[side]];
    const isSmooth = !isLinear && isWanted[sides.faces[side]] === 1 && !sides.isRim(side);
    for (let axis = 0; axis < 3; axis++) {
      const middle = (positions[a * 3 + axis] + positions[b * 3 + axis]) / 2;
      const across = isSmooth
        ? (points[(firstFacePoint + sides.faces[side]) * 3 + axis] +
            points[(firstFacePoint + sides.faces[twin]) * 3 + axis]) /
          2
        : middle;
      // Ends at 0 and 4 with face points at 1 and 5 give (2 + 3) / 2 = 2.5. Edges that are not
      // smooth stay at their middle.
      points[edge * 3 + axis] = (middle + across) / 2;
    }
  }
  if (!isLinear) moveVertices(mesh, sides, findHeldVertices(mesh), points);

  const faces = new FaceList();
  addStayingFaces(mesh, faces, (side) => {
    const twin = sides.twins[side];
    // A staying face takes in the edge point where its neighbour is cut, or the surface would have
    // a crack there.
    if (twin >= 0 && isWanted[sides.faces[twin]]) faces.addCorner(vertexCount + sides.edges[side]);
  });
  for (let face = 0; face < sources.length; face++) {
    if (!isWanted[face]) continue;
    for (let side = starts[face]; side < starts[face + 1]; side++) {
      const before = vertexCount + sides.edges[sides.previous(side)];
      // One quad per corner, in the winding of the old face: a triangle becomes three quads, all
      // with its source.
      faces.addQuad(corners[side], vertexCount + sides.edges[side], firstFacePoint + face, before, sources[face]);
    }
  }
  return faces.finish(points);
}
