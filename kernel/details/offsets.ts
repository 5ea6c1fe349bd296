import { Vector3 } from 'three';
import type { Geometry } from '../geometry/contracts';
import { cornersOfFace, endsOfEdge } from '../geometry/meshElements';
import { pointToLineDistance } from '../mesh/orientation';

/** New points keep this distance from vertices that are there, in millimetres. */
export const LEAST_DISTANCE = 0.1;

/** What a new point is measured in, and the steps in which it follows the pointer. */
export interface OffsetSettings {
  isPercentage: boolean;
  autoPrecision: boolean;
  minStepSize: number;
}

/** How far from an edge or corner the pointer is: a share from 0 to 1 for percentages, else millimetres. */
export interface AlphaData {
  alpha: number;
  /** The value as it was before it was drawn to a middle or cut to its limit. */
  cleanAlpha: number;
  snapped: boolean;
  /** The most that the measurement label takes, in the unit that it shows. */
  labelMax: number;
}

const start = new Vector3();
const end = new Vector3();
const far = new Vector3();
const edgeWay = new Vector3();

const readVertex = (geometry: Geometry, vertex: number, out: Vector3): Vector3 =>
  out.fromArray(geometry.getVertices(), vertex * 3);

export const distanceBetween = (geometry: Geometry, a: number, b: number): number =>
  readVertex(geometry, a, start).distanceTo(readVertex(geometry, b, far));

export const isNearMiddle = (share: number): boolean => share > 0.45 && share < 0.55;

export const roundToStep = (value: number, step: number): number =>
  step > 0 ? Math.round(value / step) * step : value;

/** The corner next to one end of a face's side, away from the side's other end. */
export function farCorner(geometry: Geometry, face: number, vertex: number, otherEnd: number): number {
  const corners = cornersOfFace(geometry, face);
  const at = corners.indexOf(vertex);
  const next = corners[(at + 1) % corners.length];
  return next === otherEnd ? corners[(at + corners.length - 1) % corners.length] : next;
}

/** The middle of a side counts as met when the pointer is about half as far away as the side is long. */
function snapToMiddle(distances: readonly number[], lengths: readonly number[]): number | undefined {
  const misses = distances.map((distance, at) => {
    const share = distance / lengths[at];
    return isNearMiddle(share) ? Math.abs(0.5 - share) : 1;
  });
  const nearest = misses[1] < misses[0] ? 1 : 0;
  return misses[nearest] < 1 ? lengths[nearest] / 2 : undefined;
}

function measureShare(share: number, { autoPrecision, minStepSize }: OffsetSettings, most: number): AlphaData {
  const cleanAlpha = autoPrecision && minStepSize <= 100 ? roundToStep(share, minStepSize / 100) : share;
  const snapped = isNearMiddle(cleanAlpha);
  return { alpha: Math.min(snapped ? 0.5 : cleanAlpha, most), cleanAlpha, snapped, labelMax: 100 };
}

function measureLength(
  distance: number,
  middle: number | undefined,
  { autoPrecision, minStepSize }: OffsetSettings,
  labelMax: number,
): AlphaData {
  if (middle !== undefined) return { alpha: middle, cleanAlpha: distance, snapped: true, labelMax };
  const alpha = autoPrecision && minStepSize <= labelMax ? roundToStep(distance, minStepSize) : distance;
  return { alpha, cleanAlpha: alpha, snapped: false, labelMax };
}

/** How far the point lies from a side of the face, in the object's own space. */
export function computeAlphaValue(
  geometry: Geometry,
  face: number,
  edge: number,
  point: Vector3,
  settings: OffsetSettings,
): AlphaData {
  const ends = endsOfEdge(geometry, edge);
  const lengths: number[] = [];
  const sines: number[] = [];
  for (const [at, vertex] of ends.entries()) {
    const corner = farCorner(geometry, face, vertex, ends[1 - at]);
    lengths.push(distanceBetween(geometry, vertex, corner));
    edgeWay.subVectors(readVertex(geometry, ends[1], end), readVertex(geometry, ends[0], start)).normalize();
    const way = readVertex(geometry, corner, far).sub(at === 0 ? start : end);
    sines.push(Math.max(way.normalize().cross(edgeWay).length(), Number.EPSILON));
  }
  const distance = pointToLineDistance(point, readVertex(geometry, ends[0], start), readVertex(geometry, ends[1], end));
  if (settings.isPercentage) return measureShare(distance / Math.min(...lengths), settings, 1);
  const along = sines.map((sine) => distance / sine);
  return measureLength(distance, snapToMiddle(along, lengths), settings, Math.max(...lengths));
}

/** How far the point lies from a corner of the face; nothing where no cut is possible. */
export function computeDiagonalAlphaValue(
  geometry: Geometry,
  face: number,
  corner: number,
  point: Vector3,
  settings: OffsetSettings,
): AlphaData | undefined {
  const corners = cornersOfFace(geometry, face);
  const at = corners.indexOf(corner);
  const neighbours = [corners[(at + corners.length - 1) % corners.length], corners[(at + 1) % corners.length]];
  const lengths = neighbours.map((neighbour) => distanceBetween(geometry, corner, neighbour));
  const distance = readVertex(geometry, corner, start).distanceTo(point);
  if (!settings.isPercentage) {
    return measureLength(distance, snapToMiddle([distance, distance], lengths), settings, Math.max(...lengths));
  }
  const shorter = Math.min(...lengths);
  if (distance < LEAST_DISTANCE || shorter - distance < LEAST_DISTANCE) return undefined;
  return measureShare(distance / shorter, settings, 0.99);
}
