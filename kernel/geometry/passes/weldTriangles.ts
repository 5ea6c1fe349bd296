import { copyInSlices } from '../../base/arrays';
import { roundFloat } from '../../base/numbers';
import { runPass } from '../../base/slices';
import { PointTable } from '../../base/weld';

/** Loose triangles: nine coordinates and six texture coordinates each, or none of the latter. */
export interface TriangleSoup {
  positions: Float32Array;
  uvs: Float32Array;
  /** How finely coordinates are told apart. */
  upscale: number;
  digits: number;
}

/** Every triangle that is left is a face and a polygon of its own, drawn as the triangle of the same number. */
export interface WeldedMesh {
  /** Triangles that were left out for coordinates that are no numbers. */
  brokenAmount: number;
  vertices: Float64Array;
  faces: Int32Array;
  faceUVs: Float32Array | null;
  /** Those of the soup itself where no triangle was left out. */
  positions: Float32Array;
  uvs: Float32Array;
  barycentric: Uint8Array;
  faceTriangles: Int32Array;
  polygonsAndGroups: Uint32Array;
}

const SLICE = 10_000;
/** A closed surface has half as many points as triangles, and a few for its ends. */
const FURTHER_POINTS = 1000;

/** The triangles that are left after welding: their corners, and which triangle of the soup each was. */
interface Corners {
  brokenAmount: number;
  vertices: Float64Array;
  faces: Int32Array;
  origins: Uint32Array;
}

async function weldCorners({ positions, upscale, digits }: TriangleSoup): Promise<Corners> {
  const triangles = positions.length / 9;
  const points = new PointTable(Math.min(triangles * 3, Math.ceil(triangles / 2) + FURTHER_POINTS));
  const faces = new Int32Array(triangles * 4);
  const origins = new Uint32Array(triangles);
  const corners = new Float64Array(9);
  let kept = 0;
  let brokenAmount = 0;
  const addTriangle = (triangle: number) => {
    let total = 0;
    for (let at = 0; at < 9; at++) {
      corners[at] = roundFloat(positions[triangle * 9 + at], upscale, digits);
      total += corners[at];
    }
    if (!Number.isFinite(total)) {
      brokenAmount++;
      return;
    }
    if (areEqual(corners, 0, 3) || areEqual(corners, 3, 6) || areEqual(corners, 6, 0)) return;
    for (let corner = 0; corner < 3; corner++) {
      const at = corner * 3;
      faces[kept * 4 + corner] = points.add(corners[at], corners[at + 1], corners[at + 2]);
    }
    faces[kept * 4 + 3] = -1;
    origins[kept++] = triangle;
  };
  await runPass(triangles, SLICE, (from, to) => {
    for (let triangle = from; triangle < to; triangle++) addTriangle(triangle);
  });
  const isWhole = kept === triangles;
  return {
    brokenAmount,
    vertices: await copyInSlices(points.coordinates),
    faces: isWhole ? faces : faces.slice(0, kept * 4),
    origins: isWhole ? origins : origins.slice(0, kept),
  };
}

const areEqual = (corners: Float64Array, a: number, b: number): boolean =>
  corners[a] === corners[b] && corners[a + 1] === corners[b + 1] && corners[a + 2] === corners[b + 2];

/** Brings the kept triangles together at the front of what is drawn. */
async function drawTriangles(origins: Uint32Array, { positions: from, uvs: fromUVs }: TriangleSoup) {
  const count = origins.length;
  const hadUVs = fromUVs.length > 0;
  const isWhole = count * 9 === from.length;
  const positions = isWhole ? from : new Float32Array(count * 9);
  const uvs = new Float32Array(count * 6);
  const faceUVs = hadUVs ? new Float32Array(count * 8) : null;
  const barycentric = new Uint8Array(count * 9);
  await runPass(count, SLICE, (first, end) => {
    for (let triangle = first; triangle < end; triangle++) {
      const source = origins[triangle] * 9;
      const to = triangle * 9;
      for (let at = 0; at < 9 && !isWhole; at++) positions[to + at] = from[source + at];
      for (let at = 0; at < 9; at += 4) barycentric[to + at] = 1;
      for (let at = 0; faceUVs && at < 6; at++) {
        uvs[triangle * 6 + at] = fromUVs[origins[triangle] * 6 + at];
        faceUVs[triangle * 8 + at] = uvs[triangle * 6 + at];
      }
    }
  });
  return { positions, uvs, faceUVs, barycentric };
}

async function numberFaces(count: number) {
  const faceTriangles = new Int32Array(count * 2);
  const polygonsAndGroups = new Uint32Array(count * 2);
  await runPass(count, SLICE, (first, end) => {
    for (let face = first; face < end; face++) {
      faceTriangles[face * 2] = face;
      faceTriangles[face * 2 + 1] = -1;
      polygonsAndGroups[face * 2] = face;
    }
  });
  return { faceTriangles, polygonsAndGroups };
}

/** Welds loose triangles into shared vertices; those without area go. */
export async function weldTriangles(soup: TriangleSoup): Promise<WeldedMesh> {
  const { origins, ...mesh } = await weldCorners(soup);
  return { ...mesh, ...(await drawTriangles(origins, soup)), ...(await numberFaces(origins.length)) };
}
