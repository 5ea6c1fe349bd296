import { BoxGeometry, type BufferGeometry } from 'three';
import { checkSolid, type SolidReport } from '../../kernel/base/solidCheck';
import type { Triangles } from '../../kernel/base/solids/triangles';
import { PointTable } from '../../kernel/base/weld';
import type { Geometry as AnyMesh } from '../../kernel/geometry/contracts';
import { extractFromVerticesAndFaces } from '../../kernel/geometry/drawn/renderBuffers';
import { Geometry } from '../../kernel/geometry/geometry';
import { NO_ID, polygonsAndGroupsOf } from '../../kernel/geometry/layout';
import { Mesh } from '../../kernel/geometry/mesh';
import { cornersOfFace, readVertex } from '../../kernel/geometry/meshElements';
import { areaVectorOf } from '../../kernel/profile/planes/planeFrames';

/** The quads of a box whose corners are numbered by bits: 1 is x, 2 is y, 4 is z. */
const BOX_QUADS = [0, 4, 6, 2, 1, 3, 7, 5, 0, 1, 5, 4, 2, 6, 7, 3, 0, 2, 3, 1, 4, 5, 7, 6];

/** Builds all that follows from the vertices and faces. */
export async function prepare<Kind extends AnyMesh>(geometry: Kind): Promise<Kind> {
  await extractFromVerticesAndFaces(geometry);
  geometry.allocateArrays();
  geometry.initFaceRings();
  geometry.computeFaceNormals();
  await geometry.populateEdges();
  return geometry;
}

/** A geometry of faces with four ids each, -1 as the fourth of a triangle. */
export function makeGeometry(vertices: number[], faces: number[], polygonsAndGroups?: number[]): Promise<Geometry> {
  const geometry = new Geometry();
  geometry.setVertices(Float64Array.from(vertices));
  geometry.setFaces(Int32Array.from(faces));
  if (polygonsAndGroups) geometry.setFacePolygonsAndGroups(Uint32Array.from(polygonsAndGroups));
  return prepare(geometry);
}

export const geometryOf = ({ positions, triangles }: Triangles): Promise<Geometry> =>
  makeGeometry([...positions], Array.from(triangles, (vertex, at) => (at % 3 === 2 ? [vertex, NO_ID] : vertex)).flat());

/** A box of quads with its lowest corner at the given point. */
export async function makeBox(size = 1, x = 0, y = 0, z = 0): Promise<Mesh> {
  const corners = Array.from({ length: 8 }, (_, at) => [
    x + (at & 1) * size,
    y + ((at >> 1) & 1) * size,
    z + (at >> 2) * size,
  ]);
  return new Mesh(await makeGeometry(corners.flat(), BOX_QUADS));
}

/** A mesh of triangles, from a shape of the library. */
export async function makeSoupMesh(source: BufferGeometry = new BoxGeometry()): Promise<Mesh> {
  const geometry = new Geometry();
  geometry.convertFromBufferGeometry(source);
  await geometry.mergeVerticesAndPopulateFaces();
  return new Mesh(await prepare(geometry));
}

/** Whether the cell in that row and column of a side is left out; the sides look to -x, +x, -y, +y, -z, +z. */
type IsMissing = (side: number, row: number, column: number) => boolean;

/** A cube of 100 with so many quads along each edge, its lowest corner at the origin; every quad is a polygon. */
export function makeCellCube(cells: number, isMissing: IsMissing = () => false): Promise<Geometry> {
  const points = new PointTable();
  const faces: number[] = [];
  for (let side = 0; side < 6; side++) {
    const [axis, isHigh] = [side >> 1, side % 2 === 1];
    const vertexAt = (row: number, column: number) => {
      const place = [isHigh ? 100 : 0, (row * 100) / cells, (column * 100) / cells];
      return points.add(place[(3 - axis) % 3], place[(4 - axis) % 3], place[(5 - axis) % 3]);
    };
    for (let cell = 0; cell < cells * cells; cell++) {
      const [row, column] = [Math.floor(cell / cells), cell % cells];
      if (isMissing(side, row, column)) continue;
      const quad = [0, 1, 2, 3].map((corner) => vertexAt(row + ((corner + 1) & 2) / 2, column + (corner >> 1)));
      faces.push(...(isHigh ? quad : quad.reverse()));
    }
  }
  return makeGeometry([...points.coordinates], faces);
}

export const solidOf = (geometry: AnyMesh): SolidReport => checkSolid(geometry.getVertices(), geometry.getFaces());

/** To three decimals. */
export function areasOfPolygons(geometry: AnyMesh): number[] {
  const areas: number[] = [];
  for (let face = 0; face < geometry.getFaceAmount(); face++) {
    const corners = Array.from(cornersOfFace(geometry, face), (vertex) => readVertex(geometry, vertex));
    const polygon = polygonsAndGroupsOf(geometry)[face * 2];
    areas[polygon] = (areas[polygon] ?? 0) + areaVectorOf(corners).length() / 2;
  }
  return areas.map((area) => Math.round(area * 1000) / 1000);
}
