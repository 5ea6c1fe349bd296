import type { Mesh as LibraryMesh, MeshPhongMaterial } from 'three';
import { extractFromVerticesAndFaces } from '../../kernel/geometry/drawn/renderBuffers';
import type { Mesh } from '../../kernel/geometry/mesh';

/** Numbers per drawn triangle: three for each corner. */
const TRIANGLE = 9;

/** The colour of every corner that the source draws; nothing when its material alone colours it. */
function readCornerColors({ geometry }: LibraryMesh, { color, vertexColors }: MeshPhongMaterial) {
  if (!vertexColors || !geometry.hasAttribute('color')) return undefined;
  const { index } = geometry;
  const source = geometry.getAttribute('color');
  const colors = new Float32Array((index?.count ?? source.count) * 3);
  for (let at = 0; at < colors.length; at += 3) {
    const vertex = index ? index.getX(at / 3) : at / 3;
    colors[at] = source.getX(vertex) * color.r;
    colors[at + 1] = source.getY(vertex) * color.g;
    colors[at + 2] = source.getZ(vertex) * color.b;
  }
  return colors;
}

function isSameTriangle(a: Float32Array, atA: number, b: Float32Array, atB: number): boolean {
  for (let part = 0; part < TRIANGLE; part++) if (a[atA + part] !== b[atB + part]) return false;
  return true;
}

/** Welding leaves out triangles without area; the others keep their corners and their order. */
function keepColorsOfFaces(colors: Float32Array, corners: Float32Array, drawn: Float32Array): Float32Array {
  const kept = new Float32Array(drawn.length);
  let from = 0;
  for (let to = 0; to < drawn.length; to += TRIANGLE) {
    while (from < corners.length && !isSameTriangle(corners, from, drawn, to)) from += TRIANGLE;
    kept.set(colors.subarray(from, from + TRIANGLE), to);
    from += TRIANGLE;
  }
  return kept;
}

function isPaintedByFace(colors: Float32Array): boolean {
  for (let at = 0; at < colors.length; at++) if (colors[at] !== colors[at - (at % TRIANGLE) + (at % 3)]) return false;
  return true;
}

/** Faces in several colours get a material for each; colours that change across a face, or lie under a picture, go to the vertices. */
export async function paintLikeSource(mesh: Mesh, source: LibraryMesh, corners: Float32Array): Promise<void> {
  const look = [source.material].flat()[0] as MeshPhongMaterial;
  const sourceColors = readCornerColors(source, look);
  if (!sourceColors) return;
  if (sourceColors.every((part, at) => part === sourceColors[at % 3])) {
    look.color.fromArray(sourceColors);
    return;
  }
  const { geometry } = mesh;
  const colors = keepColorsOfFaces(sourceColors, corners, geometry.getPositions());
  if (!look.map && isPaintedByFace(colors)) {
    geometry.getColors().set(colors);
    mesh.convertColorAttributeIntoMaterials();
    look.color.fromArray(mesh.getMaterialColors());
  } else {
    const faces = geometry.getFaces();
    const vertexColors = new Float32Array(geometry.getVertexAmount() * 3);
    for (let corner = 0; corner * 3 < colors.length; corner++) {
      const vertex = faces[Math.floor(corner / 3) * 4 + (corner % 3)];
      vertexColors.set(colors.subarray(corner * 3, corner * 3 + 3), vertex * 3);
    }
    geometry.setVertexColors(vertexColors);
    geometry.setVertexColorsUsed(true);
  }
  await extractFromVerticesAndFaces(geometry);
}
