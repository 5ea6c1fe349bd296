import { addStayingFaces, FaceList, findHeldVertices, type PolygonMesh, Sides } from './polygonMesh';

/** Each wanted face gets a smaller one inside; answers the point of every corner, which is numbered as its side. */
function placeCornerPoints({ positions, corners, starts, isWanted }: PolygonMesh, points: Float64Array): void {
  for (let face = 0; face < isWanted.length; face++) {
    const [start, count] = [starts[face], starts[face + 1] - starts[face]];
    for (let corner = 0; corner < count; corner++) {
      const at = positions.length + (start + corner) * 3;
      for (let other = 0; other < count; other++) {
        const turn = 3 + 2 * Math.cos((2 * Math.PI * (corner - other)) / count);
        const weight = (turn + (corner === other ? count : 0)) / (4 * count);
        const from = corners[start + other] * 3;
        for (let axis = 0; axis < 3; axis++) points[at + axis] += positions[from + axis] * weight;
      }
    }
  }
}

/** Shrinks every wanted face and fills the gaps along the edges and at the vertices with new faces. */
export function dooSabin(mesh: PolygonMesh): PolygonMesh {
  const { positions, corners, starts, sources, isWanted } = mesh;
  const sides = new Sides(mesh);
  const isHeld = findHeldVertices(mesh);
  const vertexCount = positions.length / 3;
  const isActive = (side: number) => isWanted[sides.faces[side]] === 1;
  const pointOf = (side: number) => vertexCount + side;

  /** Per side at the rim: the first of the two points on it. */
  const rimPoints = new Int32Array(corners.length).fill(-1);
  let next = vertexCount + corners.length;
  for (let side = 0; side < corners.length; side++) {
    if (!isActive(side) || !sides.isRim(side)) continue;
    rimPoints[side] = next;
    next += 2;
  }
  const points = new Float64Array(next * 3);
  points.set(positions);
  placeCornerPoints(mesh, points);

  const faces = new FaceList();
  for (let face = 0; face < sources.length; face++) {
    if (!isWanted[face]) continue;
    for (let side = starts[face]; side < starts[face + 1]; side++) faces.addCorner(pointOf(side));
    faces.endFace(sources[face]);
  }
  for (let side = 0; side < corners.length; side++) {
    if (!isActive(side)) continue;
    const [after, twin, source] = [sides.next(side), sides.twins[side], sources[sides.faces[side]]];
    const first = rimPoints[side];
    if (first >= 0) {
      const [from, to] = [corners[side] * 3, corners[after] * 3];
      for (let axis = 0; axis < 3; axis++) {
        points[first * 3 + axis] = (positions[from + axis] * 3 + positions[to + axis]) / 4;
        points[first * 3 + 3 + axis] = (positions[from + axis] + positions[to + axis] * 3) / 4;
      }
      faces.addQuad(pointOf(after), pointOf(side), first, first + 1, source);
    } else if (side < twin) {
      faces.addQuad(pointOf(after), pointOf(side), pointOf(sides.next(twin)), pointOf(twin), source);
    }
  }

  const isDone = new Uint8Array(corners.length);
  /** The gap at the vertex where the side begins; at the rim it starts there. */
  const fillVertex = (start: number) => {
    const gap = rimPoints[start] >= 0 ? [rimPoints[start]] : [];
    for (let side = start; ; ) {
      isDone[side] = 1;
      gap.push(pointOf(side));
      const before = sides.previous(side);
      if (rimPoints[before] >= 0) gap.push(rimPoints[before] + 1);
      side = rimPoints[before] >= 0 ? start : sides.twins[before];
      if (side === start) break;
    }
    const [vertex, source] = [corners[start], sources[sides.faces[start]]];
    if (rimPoints[start] < 0 || !isHeld[vertex]) {
      for (const point of gap) faces.addCorner(point);
      faces.endFace(source);
    } else if (gap.length === 3) {
      faces.addQuad(vertex, gap[0], gap[1], gap[2], source);
    } else {
      // A cut from the first to the last of them could run along one in the face that stays.
      for (let at = 1; at < gap.length; at++) faces.addTriangle(vertex, gap[at - 1], gap[at], source);
    }
  };
  for (let side = 0; side < corners.length; side++) if (rimPoints[side] >= 0) fillVertex(side);
  for (let side = 0; side < corners.length; side++) if (isActive(side) && !isDone[side]) fillVertex(side);

  addStayingFaces(mesh, faces, (side) => {
    const first = sides.twins[side] < 0 ? -1 : rimPoints[sides.twins[side]];
    if (first < 0) return;
    faces.addCorner(first + 1);
    faces.addCorner(first);
  });
  return faces.finish(points);
}
