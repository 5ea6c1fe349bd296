/*
 * Takes a mesh of triangles and quads through a number of subdivision steps and writes it back in
 * the same layout. The input is checked and read into polygons of any size, which each step turns
 * into a new polygon mesh; the marks for wanted faces and the source of each face travel along.
 * Only at the end are larger polygons cut, unused vertices dropped and the rest numbered anew.
 */
import { GrowingNumbers } from '../../kernel/base/growingNumbers';
import { splitPolygon } from '../../kernel/base/polygonSplitting';
import { catmullClark } from './catmullClark';
import { dooSabin } from './dooSabin';
import { MODES } from './messages';
import { checkIndices, FaceList, type PolygonMesh, readFaces } from './polygonMesh';
import { loop, sqrt3 } from './triangleSchemes';

/**
 * `vertices` holds three numbers a vertex and `quads` four ids a face, with -1 as the fourth for a
 * triangle. An empty `selected` means all faces. With zero `steps` no scheme runs, but the mesh is
 * still read and written anew.
 */
export interface SubdivisionInput {
  vertices: Float64Array;
  quads: Int32Array;
  steps: number;
  mode: number;
  selected: Uint32Array;
  triangulate: boolean;
  linear: boolean;
}

/** Cuts the wanted faces into triangles. */
function splitWantedFaces({ positions, starts, corners, sources, isWanted }: PolygonMesh): PolygonMesh {
  const faces = new FaceList();
  for (let face = 0; face < sources.length; face++) {
    const polygon = corners.subarray(starts[face], starts[face + 1]);
    // Faces that stay keep their corners, however many; the pieces of a cut face keep its source.
    if (isWanted[face] && polygon.length > 3) {
      for (const [a, b, c] of splitPolygon(positions, polygon)) faces.addTriangle(a, b, c, sources[face]);
      continue;
    }
    for (const vertex of polygon) faces.addCorner(vertex);
    faces.endFace(sources[face], isWanted[face] === 1);
  }
  return faces.finish(positions);
}

/**
 * `dooSabin` and `sqrt3` have no linear form, so linear runs use `catmullClark` and `loop` in
 * their place. `step` counts from 0 and matters to `sqrt3` alone, which alternates between two
 * ways to treat the rim.
 */
function runStep(mesh: PolygonMesh, step: number, { mode, linear }: SubdivisionInput): PolygonMesh {
  switch (mode) {
    case MODES.CATMULL_CLARK:
      return catmullClark(mesh, linear);
    case MODES.DOO_SABIN:
      return linear ? catmullClark(mesh, true) : dooSabin(mesh);
    case MODES.LOOP:
      return loop(mesh, linear);
    case MODES.SQRT_3:
      return linear ? loop(mesh, true) : sqrt3(mesh, step);
    default:
      throw new Error(`There is no subdivision scheme ${mode}.`);
  }
}

/** Leaves out the vertices that no face uses, and cuts faces with more than four corners. */
function writeFaces({ positions, starts, corners, sources }: PolygonMesh, triangulate: boolean) {
  const quads = new GrowingNumbers(new Int32Array(sources.length * 4));
  const material = new GrowingNumbers(new Int32Array(sources.length));
  const tris = new GrowingNumbers(new Uint32Array(triangulate ? sources.length * 6 : 0));
  const oldToNew = new Int32Array(positions.length / 3).fill(-1);
  const vertices = new GrowingNumbers(new Float64Array(positions.length));
  // A vertex gets its number when a face first names it, and later uses find it in `oldToNew`.
  // Both `quads` and `tris` go through here, so they share one numbering.
  const number = (vertex: number) => {
    if (oldToNew[vertex] >= 0) return oldToNew[vertex];
    for (let axis = 0; axis < 3; axis++) vertices.push(positions[vertex * 3 + axis]);
    oldToNew[vertex] = vertices.length / 3 - 1;
    return oldToNew[vertex];
  };
  const add = (polygon: ArrayLike<number>, source: number) => {
    // A triangle gets -1 as its fourth entry.
    for (let corner = 0; corner < 4; corner++) quads.push(corner < polygon.length ? number(polygon[corner]) : -1);
    // Sources count from 0, `material` from 1.
    material.push(source + 1);
  };
  for (let face = 0; face < sources.length; face++) {
    const polygon = corners.subarray(starts[face], starts[face + 1]);
    // More than four corners arise where a face that stays has taken up points of its neighbours,
    // or where Doo-Sabin fills the gap at a vertex with many faces. Each triangle then gets its
    // own entry in `material`.
    if (polygon.length <= 4) add(polygon, sources[face]);
    else for (const triangle of splitPolygon(positions, polygon)) add(triangle, sources[face]);
    if (!triangulate) continue;
    const triangles = polygon.length === 3 ? [polygon] : splitPolygon(positions, polygon);
    for (const triangle of triangles) for (const vertex of triangle) tris.push(number(vertex));
  }
  return { vertices: vertices.finish(), quads: quads.finish(), tris: tris.finish(), material: material.finish() };
}

/** Subdivides the selected faces, or all; their neighbours are cut to meet the new vertices on the common sides. */
export function subdivide(input: SubdivisionInput) {
  // Must come first, as the steps use the ids as array positions without a check.
  checkIndices(input.quads, input.vertices.length / 3);
  let mesh = readFaces(input.vertices, input.quads, input.selected);
  // Both schemes read exactly three sides of each wanted face. Once is enough, since the wanted
  // faces they make are triangles again.
  if (input.mode === MODES.LOOP || input.mode === MODES.SQRT_3) mesh = splitWantedFaces(mesh);
  for (let step = 0; step < input.steps; step++) mesh = runStep(mesh, step, input);
  return writeFaces(mesh, input.triangulate);
}
