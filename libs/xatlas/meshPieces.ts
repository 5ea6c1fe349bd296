import { PointTable } from '../../kernel/base/weld';
import type { Triangles } from './objText';

/** The time for charts grows with the square of a mesh's size. */
const LARGEST_PIECE = 4000;
/** The generator's tolerances fit models of about this size. */
const SIZE = 100;
/** Points nearer than this are one, at that size. */
const ROUNDING = 1e5;
/** Twice the area, at that size, below which a triangle has no place in an atlas. */
const LEAST_AREA = 1e-7;

export interface PreparedMesh {
  /** At the generator's size, one vertex per place. */
  positions: Float32Array;
  triangles: Uint32Array;
  /** For each triangle the one after it with which it makes up a quad, or -1. */
  partners: Int32Array;
  isFlat: Uint8Array;
}

/** Joins vertices at one place, so that the triangles there hang together. */
export function prepareMesh({ positions, triangles }: Triangles): PreparedMesh {
  const low = [0, 1, 2].map((axis) => minimumOf(positions, axis));
  const extent = Math.max(...[0, 1, 2].map((axis) => -minimumOf(positions, axis, -1) - low[axis])) || 1;
  const points = new PointTable(positions.length / 3);
  const vertexToPoint = new Uint32Array(positions.length / 3);
  const toCell = (vertex: number, axis: number) =>
    Math.round(((positions[vertex * 3 + axis] - low[axis]) / extent) * SIZE * ROUNDING);
  for (let vertex = 0; vertex < vertexToPoint.length; vertex++)
    vertexToPoint[vertex] = points.add(toCell(vertex, 0), toCell(vertex, 1), toCell(vertex, 2));
  const welded = triangles.map((vertex) => vertexToPoint[vertex]);
  const scaled = Float32Array.from(points.coordinates, (value) => value / ROUNDING);
  const count = welded.length / 3;
  const partners = new Int32Array(count).fill(-1);
  for (let triangle = 0; triangle + 1 < count; triangle++) {
    const [at, next] = [triangle * 3, triangle * 3 + 3];
    if (welded[at] !== welded[next] || welded[at + 2] !== welded[next + 1]) continue;
    partners[triangle] = triangle + 1;
    triangle++;
  }
  const isFlat = Uint8Array.from({ length: count }, (_, triangle) =>
    doubleAreaOf(scaled, welded, triangle) > LEAST_AREA ? 0 : 1,
  );
  return { positions: scaled, triangles: welded, partners, isFlat };
}

function minimumOf(positions: Float64Array, axis: number, sign = 1): number {
  let least = Number.POSITIVE_INFINITY;
  for (let at = axis; at < positions.length; at += 3) least = Math.min(least, positions[at] * sign);
  return least;
}

function doubleAreaOf(positions: Float32Array, triangles: Uint32Array, triangle: number): number {
  const [a, b, c] = triangles.subarray(triangle * 3, triangle * 3 + 3);
  const [ux, uy, uz] = [0, 1, 2].map((axis) => positions[b * 3 + axis] - positions[a * 3 + axis]);
  const [vx, vy, vz] = [0, 1, 2].map((axis) => positions[c * 3 + axis] - positions[a * 3 + axis]);
  return Math.hypot(uy * vz - uz * vy, uz * vx - ux * vz, ux * vy - uy * vx);
}

/** Halves the mesh along its longest side until no piece is too large; the triangles of a quad stay together. */
export function splitIntoPieces({ positions, triangles, partners, isFlat }: PreparedMesh): Uint32Array[] {
  const centreOf = (triangle: number, axis: number) =>
    positions[triangles[triangle * 3] * 3 + axis] +
    positions[triangles[triangle * 3 + 1] * 3 + axis] +
    positions[triangles[triangle * 3 + 2] * 3 + axis];
  const isSecond = new Uint8Array(partners.length);
  for (const partner of partners) if (partner >= 0) isSecond[partner] = 1;
  const leading: number[] = [];
  for (let triangle = 0; triangle < partners.length; triangle++) if (!isSecond[triangle]) leading.push(triangle);
  const pieces: Uint32Array[] = [];
  const waiting = [Uint32Array.from(leading)];
  for (let piece = waiting.pop(); piece; piece = waiting.pop()) {
    const whole = piece.reduce((count, triangle) => count + (partners[triangle] < 0 ? 1 : 2), 0);
    if (whole <= LARGEST_PIECE) {
      const members = Array.from(piece).flatMap((triangle) =>
        partners[triangle] < 0 ? [triangle] : [triangle, partners[triangle]],
      );
      const solid = members.filter((triangle) => !isFlat[triangle]);
      if (solid.length > 0) pieces.push(Uint32Array.from(solid));
      continue;
    }
    const lengths = [0, 1, 2].map((axis) => {
      let [low, high] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
      for (const triangle of piece) {
        low = Math.min(low, centreOf(triangle, axis));
        high = Math.max(high, centreOf(triangle, axis));
      }
      return high - low;
    });
    const axis = lengths.indexOf(Math.max(...lengths));
    piece.sort((a, b) => centreOf(a, axis) - centreOf(b, axis) || a - b);
    waiting.push(piece.slice(piece.length >> 1), piece.slice(0, piece.length >> 1));
  }
  return pieces;
}
