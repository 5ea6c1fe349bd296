/*
 * Lays triangles out in the unit square with the generator of watlas, which runs twice. The first
 * run cuts the pieces of the mesh into charts; these are then turned the right way round and
 * mended where a quad was parted, all in place on one shared Charts object. The second run only
 * packs the mended charts anew, and triangles without area borrow their places at the end.
 * startGenerator must have finished before createAtlas is called.
 */
import { Atlas, Initialize } from 'watlas';
import { type PreparedMesh, prepareMesh, splitIntoPieces } from './meshPieces';
import type { AtlasConfig } from './messages';
import type { Triangles } from './objText';
import { overlaps } from './overlap';

export const startGenerator = (): Promise<void> => Initialize();

/** u and v of the three corners of each triangle, and the chart that it lies in; -1 for a triangle without area. */
interface Charts {
  /**
   * Triangle t starts at t * 6. Until packCharts runs, different charts may cover the same places.
   */
  uvs: Float64Array;
  ofTriangle: Int32Array;
  /**
   * Also the next free chart number, which joinQuads hands out.
   */
  count: number;
}

/**
 * The atlas lives in the memory of the WebAssembly module, which the garbage collector does not
 * free, so it is deleted even when the work throws. The work must be synchronous and answer
 * copies, since the atlas is gone afterwards.
 */
function withAtlas<Result>(work: (atlas: Atlas) => Result): Result {
  const atlas = new (Atlas as unknown as new () => Atlas)();
  try {
    return work(atlas);
  } finally {
    atlas.delete();
  }
}

/**
 * Hands over one piece with vertices numbered from 0 in the order of their first use: corners 7,
 * 3, 7, 9 become 0, 1, 0, 2. Pieces must be added in the order of their list, because findCharts
 * reads them back by that index.
 */
function addPiece(atlas: Atlas, { positions, triangles }: PreparedMesh, piece: Uint32Array): void {
  const known = new Map<number, number>();
  const indexData = new Uint32Array(piece.length * 3);
  for (const [place, triangle] of piece.entries()) {
    for (let slot = 0; slot < 3; slot++) {
      const vertex = triangles[triangle * 3 + slot];
      const own = known.get(vertex) ?? known.size;
      known.set(vertex, own);
      indexData[place * 3 + slot] = own;
    }
  }
  // Three floats of four bytes for each vertex, hence the stride of 12.
  const vertexPositionData = new Float32Array(known.size * 3);
  for (const [vertex, own] of known) vertexPositionData.set(positions.subarray(vertex * 3, vertex * 3 + 3), own * 3);
  atlas.addMesh({
    vertexPositionData,
    vertexCount: known.size,
    vertexPositionStride: 12,
    indexData,
    indexCount: indexData.length,
  });
}

/** Reads what the generator made of one of the meshes that it was given. */
function readUvs(
  atlas: Atlas,
  index: number,
  write: (corner: number, u: number, v: number, chart: number) => void,
): void {
  const mesh = atlas.getMesh(index);
  // The generator may split vertices, but the corners are taken to keep the order in which they
  // were given; that is how callers find the triangle again.
  const corners = new Uint32Array(mesh.indexCount);
  mesh.getIndexArray(corners);
  for (const [corner, vertex] of corners.entries()) {
    const { uv, chartIndex } = mesh.getVertex(vertex);
    write(corner, uv[0], uv[1], chartIndex);
  }
}

function findCharts(mesh: PreparedMesh, config: AtlasConfig): Charts {
  const pieces = splitIntoPieces(mesh);
  if (pieces.length === 0) throw new Error('No triangle of the mesh has an area.');
  return withAtlas((atlas) => {
    for (const piece of pieces) addPiece(atlas, mesh, piece);
    atlas.generate(config, { ...config, rotateCharts: false });
    const uvs = new Float64Array(mesh.triangles.length * 2);
    // Triangles that are in no piece keep the -1.
    const ofTriangle = new Int32Array(mesh.partners.length).fill(-1);
    const chartIds = new Map<string, number>();
    for (const [index, piece] of pieces.entries()) {
      readUvs(atlas, index, (corner, u, v, chart) => {
        // Corner 7 of a piece is slot 1 of its third triangle; if that is triangle 5 of the mesh,
        // u goes to 5 * 6 + 2 = 32.
        const triangle = piece[Math.floor(corner / 3)];
        uvs.set([u, v], triangle * 6 + (corner % 3) * 2);
        // The piece is part of the key, so equal chart numbers in two pieces stay two charts.
        const key = `${index};${chart}`;
        const id = chartIds.get(key) ?? chartIds.size;
        chartIds.set(key, id);
        ofTriangle[triangle] = id;
      });
    }
    return { uvs, ofTriangle, count: chartIds.size };
  });
}

/** Turns charts over whose picture would be mirrored. */
function unmirror({ uvs, ofTriangle, count }: Charts): void {
  const areas = new Float64Array(count);
  for (const [triangle, chart] of ofTriangle.entries()) {
    if (chart < 0) continue;
    const [au, av, bu, bv, cu, cv] = uvs.subarray(triangle * 6, triangle * 6 + 6);
    // Twice the signed area, summed over the chart, so the chart is judged as a whole and not
    // triangle by triangle.
    areas[chart] += (bu - au) * (cv - av) - (cu - au) * (bv - av);
  }
  for (const [triangle, chart] of ofTriangle.entries()) {
    if (chart < 0 || areas[chart] >= 0) continue;
    // Negating u mirrors the whole chart. It may land on others, which does no harm before
    // packing.
    for (let at = triangle * 6; at < triangle * 6 + 6; at += 2) uvs[at] = -uvs[at];
  }
}

/** The second triangle of a quad, unfolded beside the first one's place in its chart. */
function unfoldBeside(
  { positions, triangles }: PreparedMesh,
  { uvs }: Charts,
  first: number,
  second: number,
): number[] {
  const place = (corner: number) => positions.subarray(triangles[corner] * 3, triangles[corner] * 3 + 3);
  // The triangles of a quad are a b c and a c d, so the second one starts with the shared
  // diagonal.
  const [a, c, d] = [place(second * 3), place(second * 3 + 1), place(second * 3 + 2)];
  const [along, across] = [c.map((value, axis) => value - a[axis]), d.map((value, axis) => value - a[axis])];
  const square = along.reduce((sum, value) => sum + value * value, 0);
  // Where the foot of d falls on the diagonal, as a share of its length; the height below is a
  // share of the same length. For a square with a = (0, 0), c = (10, 10) and d = (0, 10) both are
  // 0.5.
  const share = along.reduce((sum, value, axis) => sum + value * across[axis], 0) / square;
  const height = Math.hypot(...across.map((value, axis) => value - along[axis] * share)) / Math.sqrt(square);
  const [au, av, , , cu, cv] = uvs.subarray(first * 6, first * 6 + 6);
  const [du, dv] = [cu - au, cv - av];
  // Steps along the diagonal and then to its left, where d belongs once the chart is not mirrored.
  // In the square above this gives u = 5 - 5 = 0 and v = 5 + 5 = 10.
  return [au, av, cu, cv, au + du * share - dv * height, av + dv * share + du * height];
}

/** Where the generator has parted a quad, it is put together in the first one's chart, or in one of its own. */
function joinQuads(mesh: PreparedMesh, charts: Charts): void {
  const { uvs, ofTriangle } = charts;
  const members: number[][] = Array.from({ length: charts.count }, () => []);
  // The -1 of a triangle without area finds no list and is skipped.
  for (const [triangle, chart] of ofTriangle.entries()) members[chart]?.push(triangle);
  for (const [first, second] of mesh.partners.entries()) {
    if (second < 0 || ofTriangle[first] === ofTriangle[second]) continue;
    if (ofTriangle[first] < 0 || ofTriangle[second] < 0) continue;
    const unfolded = unfoldBeside(mesh, charts, first, second);
    // The unfolded triangle touches the first along the diagonal, so this relies on a shared edge
    // not counting as an overlap.
    const isInTheWay = members[ofTriangle[first]].some(
      (triangle) => triangle !== second && overlaps(unfolded, uvs.subarray(triangle * 6, triangle * 6 + 6)),
    );
    uvs.set(unfolded, second * 6);
    if (isInTheWay) {
      // The new number equals the length of members, so the list pushed next lands at that index.
      // The first triangle keeps its u and v, and packing parts it from its old chart.
      ofTriangle[first] = charts.count++;
      members.push([first]);
    }
    ofTriangle[second] = ofTriangle[first];
    members[ofTriangle[first]].push(second);
  }
}

/** Lays the finished charts out anew, since they have changed their outlines. Answers u and v within the unit square. */
function packCharts({ uvs, ofTriangle }: Charts, config: AtlasConfig): Float32Array {
  // Leaves out what has no area, so a place in this list is not the number of a triangle; solid
  // leads back to it.
  const solid = Uint32Array.from(ofTriangle.keys()).filter((triangle) => ofTriangle[triangle] >= 0);
  const vertexUvData = new Float32Array(solid.length * 6);
  for (const [place, triangle] of solid.entries())
    vertexUvData.set(uvs.subarray(triangle * 6, triangle * 6 + 6), place * 6);
  return withAtlas((atlas) => {
    // Each triangle brings its own three vertices. The chart number goes along as the material,
    // which keeps charts apart that cover the same places.
    atlas.addUvMesh({
      vertexUvData,
      vertexCount: solid.length * 3,
      vertexStride: 8,
      indexData: Uint32Array.from({ length: solid.length * 3 }, (_, corner) => corner),
      indexCount: solid.length * 3,
      faceMaterialData: Uint32Array.from(solid, (triangle) => ofTriangle[triangle]),
    });
    atlas.computeCharts(config);
    atlas.packCharts({ ...config, rotateCharts: false });
    // One divisor for both axes keeps the proportions: in an atlas of 1024 by 512 the far corner
    // becomes (1, 0.5).
    const side = Math.max(atlas.width, atlas.height);
    const packed = new Float32Array(ofTriangle.length * 6);
    readUvs(atlas, 0, (corner, u, v) =>
      packed.set([u / side, v / side], solid[Math.floor(corner / 3)] * 6 + (corner % 3) * 2),
    );
    return packed;
  });
}

/** What has no area lies where its corners lie in the triangles beside it. */
function fillFlatTriangles({ triangles }: PreparedMesh, { ofTriangle }: Charts, uvs: Float32Array): void {
  if (!ofTriangle.includes(-1)) return;
  const cornerAt = new Map<number, number>();
  // The first laid out corner of each vertex wins, though a vertex on a seam has several places.
  for (const [corner, vertex] of triangles.entries())
    if (ofTriangle[Math.floor(corner / 3)] >= 0 && !cornerAt.has(vertex)) cornerAt.set(vertex, corner);
  for (const [corner, vertex] of triangles.entries()) {
    const known = cornerAt.get(vertex);
    // A vertex that no laid out triangle uses stays at 0, 0.
    if (ofTriangle[Math.floor(corner / 3)] >= 0 || known === undefined) continue;
    uvs.copyWithin(corner * 2, known * 2, known * 2 + 2);
  }
}

/** Lays all triangles out in the unit square: six numbers for each, none mirrored, and no quad parted. */
export function createAtlas(triangles: Triangles, config: AtlasConfig): Float32Array {
  const mesh = prepareMesh(triangles);
  const charts = findCharts(mesh, config);
  // Must come before joinQuads, which unfolds to the left of the diagonal and would otherwise fold
  // the second triangle onto the first.
  unmirror(charts);
  joinQuads(mesh, charts);
  const uvs = packCharts(charts, config);
  fillFlatTriangles(mesh, charts, uvs);
  return uvs;
}
