/*
 * Holds the two schemes for triangles: one cuts each into four, the other puts a point inside and
 * turns the edges. Both pair the sides, place new points behind the old ones, build faces from
 * their numbers and move the old vertices. Positions are read from the old mesh and written to a
 * new array, so no result depends on a vertex already moved. Wanted faces must be triangles; faces
 * that stay may have any number of corners and take up new points on sides shared with wanted
 * ones.
 */
import { findOpenBorders, smoothOpenBorders } from './openBorders';
import { addStayingFaces, FaceList, findHeldVertices, type PolygonMesh, Sides } from './polygonMesh';

/**
 * What remains is shared by the two neighbours along the border: 1/8 each here, 4/27 each for the
 * root of three.
 */
const LOOP_BORDER_WEIGHT = 6 / 8;
const SQRT_3_BORDER_WEIGHT = 19 / 27;

/** The weight that all neighbours of a vertex have together. */
const loopWeight = (valence: number) => 5 / 8 - (3 / 8 + Math.cos((2 * Math.PI) / valence) / 4) ** 2;
/**
 * With six neighbours the cosine is 1/2, so they weigh (4 - 1) / 9 = 1/3 together; with three it
 * is -1/2 and they weigh 5/9.
 */
const sqrt3Weight = (valence: number) => (4 - 2 * Math.cos((2 * Math.PI) / valence)) / 9;

/** Moves the vertices inside the wanted surface towards the middle of their neighbours. */
function moveInnerVertices(
  { positions, corners }: PolygonMesh,
  sides: Sides,
  isFixed: (vertex: number) => boolean,
  points: Float64Array,
  weightOf: (valence: number) => number,
): void {
  // Each side adds its end to its beginning. Around an inner vertex every neighbour is the end of
  // exactly one such side and so counts once; at an open border one would be missing, which is why
  // callers fix those vertices.
  const sums = new Float64Array(positions.length);
  const valences = new Uint32Array(positions.length / 3);
  for (let side = 0; side < corners.length; side++) {
    const [vertex, neighbour] = [corners[side], corners[sides.next(side)]];
    valences[vertex]++;
    for (let axis = 0; axis < 3; axis++) sums[vertex * 3 + axis] += positions[neighbour * 3 + axis];
  }
  for (let vertex = 0; vertex < valences.length; vertex++) {
    // Unused vertices have no neighbours, and their mean would be a division by zero.
    if (valences[vertex] === 0 || isFixed(vertex)) continue;
    const weight = weightOf(valences[vertex]);
    for (let at = vertex * 3; at < vertex * 3 + 3; at++) {
      points[at] = positions[at] * (1 - weight) + (sums[at] / valences[vertex]) * weight;
    }
  }
}

/** Cuts every wanted triangle into four at the middles of its sides. */
export function loop(mesh: PolygonMesh, isLinear: boolean): PolygonMesh {
  const { positions, corners, starts, sources, isWanted } = mesh;
  const sides = new Sides(mesh);
  const vertexCount = positions.length / 3;
  // Every edge has a place, also those between faces that stay; no face names these points, so
  // they are left out when the mesh is written.
  const points = new Float64Array((vertexCount + sides.edgeCount) * 3);
  points.set(positions);
  for (let side = 0; side < corners.length; side++) {
    const twin = sides.twins[side];
    // Of two paired sides only the later one goes on, so each edge is computed once; a side at an
    // open border has -1 and goes on too.
    if (twin > side) continue;
    const [a, b, edge] = [corners[side], corners[sides.next(side)], vertexCount + sides.edges[side]];
    // At the rim the plain middle is kept, so that the new point lies on the side of the face that
    // stays.
    const isSmooth = !isLinear && isWanted[sides.faces[side]] === 1 && !sides.isRim(side);
    for (let axis = 0; axis < 3; axis++) {
      const ends = positions[a * 3 + axis] + positions[b * 3 + axis];
      points[edge * 3 + axis] = ends / 2;
      if (!isSmooth) continue;
      // The corners opposite the edge in its two triangles. With ends at 0 and 8 and these at 4
      // and 12, the point is (24 + 16) / 8 = 5 instead of the middle 4. `twin` is a real side
      // here, as rim sides never get this far.
      const [left, right] = [corners[sides.previous(side)], corners[sides.previous(twin)]];
      points[edge * 3 + axis] = (ends * 3 + positions[left * 3 + axis] + positions[right * 3 + axis]) / 8;
    }
  }
  if (!isLinear) {
    const [isHeld, borders] = [findHeldVertices(mesh), findOpenBorders(mesh, sides)];
    // Vertices of open borders are fixed for the inner rule because the curve rule moves them
    // afterwards; held ones are moved by neither.
    const isFixed = (vertex: number) => isHeld[vertex] + borders.openSides[vertex] > 0;
    moveInnerVertices(mesh, sides, isFixed, points, loopWeight);
    smoothOpenBorders(positions, points, isHeld, borders, LOOP_BORDER_WEIGHT);
  }

  const faces = new FaceList();
  addStayingFaces(mesh, faces, (side) => {
    const twin = sides.twins[side];
    // Without this corner the face that stays would keep one long side against two short ones, and
    // the surface would be open there.
    if (twin >= 0 && isWanted[sides.faces[twin]]) faces.addCorner(vertexCount + sides.edges[side]);
  });
  for (let face = 0; face < sources.length; face++) {
    if (!isWanted[face]) continue;
    const at = starts[face];
    // In the order of the sides, which gives three corner triangles and one in the middle, all
    // wound as the old one.
    const [ab, bc, ca] = [0, 1, 2].map((side) => vertexCount + sides.edges[at + side]);
    faces.addTriangle(corners[at], ab, ca, sources[face]);
    faces.addTriangle(corners[at + 1], bc, ab, sources[face]);
    faces.addTriangle(corners[at + 2], ca, bc, sources[face]);
    faces.addTriangle(ab, bc, ca, sources[face]);
  }
  return faces.finish(points);
}

/** Puts two points on the side, at its thirds; an open border bends like a curve. */
function placeThirds(
  mesh: PolygonMesh,
  sides: Sides,
  side: number,
  neighbours: Int32Array | undefined,
  points: Float64Array,
  first: number,
): void {
  const { positions, corners } = mesh;
  const ends = [corners[side], corners[sides.next(side)]];
  // The first pass places the point near the beginning of the side, the second, with the ends
  // swapped, the one near its end.
  for (const [place, [near, far]] of [ends, [...ends].reverse()].entries()) {
    const [before, after] = neighbours ? [neighbours[near * 2], neighbours[near * 2 + 1]] : [-1, -1];
    // The border goes on from `near` in two directions; this is the one that leads away from the
    // side.
    const behind = before === far ? after : before;
    for (let axis = 0; axis < 3; axis++) {
      const [own, ahead] = [positions[near * 3 + axis], positions[far * 3 + axis]];
      // Weights of 16, 10 and 1 out of 27 bend the border. If it is straight and even, with
      // `behind` at -27, `near` at 0 and `far` at 27, the result is (270 - 27) / 27 = 9, the plain
      // third. Without neighbours, or where several borders meet, the plain third is used.
      points[(first + place) * 3 + axis] =
        before < 0 ? (own * 2 + ahead) / 3 : (own * 16 + ahead * 10 + positions[behind * 3 + axis]) / 27;
    }
  }
}

/**
 * Puts a point into every wanted triangle and turns the edges between them. Every second step cuts the sides at the rim
 * into thirds instead, or the triangles there would grow ever flatter.
 */
export function sqrt3(mesh: PolygonMesh, step: number): PolygonMesh {
  const { positions, corners, starts, sources, isWanted } = mesh;
  const sides = new Sides(mesh);
  const vertexCount = positions.length / 3;
  const cutsRim = step % 2 === 1;
  const borders = findOpenBorders(mesh, sides);
  const isHeld = findHeldVertices(mesh);

  /** Per side of a wanted triangle: the point in front of it. */
  const apexes = new Int32Array(corners.length).fill(-1);
  // Room for two points a face, the most that one can add; the end is cut off when finishing.
  const points = new Float64Array((vertexCount + sources.length * 2) * 3);
  points.set(positions);
  const faces = new FaceList();
  let next = vertexCount;
  const thirds = new Map<number, number>();
  for (let face = 0; face < sources.length; face++) {
    if (!isWanted[face]) continue;
    const at = starts[face];
    const rim = cutsRim ? [at, at + 1, at + 2].filter((side) => sides.isRim(side)) : [];
    // A triangle with one rim side gets no point inside: the thirds of that side do its work. One
    // with two or three rim sides is treated like an inner one.
    if (rim.length === 1) {
      const [side] = rim;
      placeThirds(mesh, sides, side, sides.twins[side] < 0 ? borders.neighbours : undefined, points, next);
      thirds.set(side, next);
      // The thirds stand in front of the other two sides, each before the side that begins or ends
      // near it. The rim side itself keeps -1, so the loop below makes no triangle on it; the one
      // between the thirds and the opposite corner is added here.
      apexes[sides.previous(side)] = next;
      apexes[sides.next(side)] = next + 1;
      faces.addTriangle(next, next + 1, corners[sides.previous(side)], sources[face]);
      next += 2;
      continue;
    }
    apexes.fill(next, at, at + 3);
    for (let axis = 0; axis < 3; axis++) {
      for (let side = at; side < at + 3; side++) points[next * 3 + axis] += positions[corners[side] * 3 + axis] / 3;
    }
    next++;
  }

  // Needs the apexes of all faces, as a twin may belong to a later one. Each of the two sides of
  // an inner edge adds one triangle, and together they replace the old edge by one between both
  // apexes.
  for (let side = 0; side < corners.length; side++) {
    if (apexes[side] < 0) continue;
    const [from, to, source] = [corners[side], corners[sides.next(side)], sources[sides.faces[side]]];
    if (sides.isRim(side)) faces.addTriangle(from, to, apexes[side], source);
    else faces.addTriangle(from, apexes[sides.twins[side]], apexes[side], source);
  }
  addStayingFaces(mesh, faces, (side) => {
    // The face that stays runs along the side in the opposite direction, so it meets the second
    // point first. An open side looks up -1, which is never a key.
    const first = thirds.get(sides.twins[side]);
    if (first === undefined) return;
    faces.addCorner(first + 1);
    faces.addCorner(first);
  });

  const isFixed = (vertex: number) => isHeld[vertex] + borders.openSides[vertex] > 0;
  moveInnerVertices(mesh, sides, isFixed, points, sqrt3Weight);
  // In the other steps the vertices of open borders stay where they are, since their sides are not
  // cut then.
  if (cutsRim) smoothOpenBorders(positions, points, isHeld, borders, SQRT_3_BORDER_WEIGHT);
  return faces.finish(points.slice(0, next * 3));
}
