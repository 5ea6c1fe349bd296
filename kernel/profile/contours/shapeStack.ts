import { MathUtils, Vector3 } from 'three';
import { THREEkv } from '../../base/namespace';
import { publish } from '../../base/utilities';
import type { InstancedGeometry } from '../../geometry/instanced/instancedGeometry';
import { type Point2, triangulateRegion } from '../fill/triangulate';
import { PATH_SCALE, type PathSet } from '../outlines/paths';
import { centroidOf } from '../planes/planeFrames';
import '../utilities';
import { ShapeMesh, transformShape, turnByDegrees } from './shapeMesh';
import { createWallsBasedOnDifferentContours } from './walls';

type PerSegment<Value = number> = readonly Value[];

/** A level regular polygon, or a part of one. */
interface Ring {
  sides: number;
  start: number;
  sweep: number;
  radius: number;
  height: number;
}

interface Bulge {
  subdivisions: number;
  amount: number;
  /** From -5 to 5: where along the height it is widest. */
  position: number;
}

const isWhole = ({ sweep }: Ring) => Math.abs(sweep - 2 * Math.PI) < 1e-9;
const toSixDecimals = (value: number) => Math.round(value * 1e6) / 1e6 + 0;

/** A part of a ring also has the point at its end. */
function pointsOf(ring: Ring): Vector3[] {
  const { sides, start, sweep, radius, height } = ring;
  return Array.from({ length: isWhole(ring) ? sides : sides + 1 }, (_, side) => {
    const angle = start + (side * sweep) / sides + Math.PI / 4;
    return new Vector3(toSixDecimals(Math.cos(angle) * radius), height, toSixDecimals(Math.sin(angle) * radius));
  });
}

/** The rings from the bottom of a segment to its top. */
function ringsOfSegment(bottom: Ring, top: Ring, { subdivisions, amount, position }: Bulge): Ring[] {
  const rings = [bottom];
  const bands = subdivisions + 1;
  const lowerShare = position / 10 + 0.5;
  let share = 0;
  for (let band = 0; amount !== 0 && band < subdivisions; band++) {
    share += (2 * (band <= subdivisions / 2 ? lowerShare : 1 - lowerShare)) / bands;
    const straight = MathUtils.lerp(bottom.radius, top.radius, (band + 1) / bands);
    const radius = straight + Math.sin(((band + 1) * Math.PI) / bands) * amount;
    rings.push({ ...bottom, radius, height: MathUtils.lerp(bottom.height, top.height, share) });
  }
  return [...rings, top];
}

function addSides(mesh: ShapeMesh, lower: Ring, upper: Ring, hasWall: boolean): void {
  const [below, above] = [pointsOf(lower), pointsOf(upper)];
  for (let side = 0; side < (hasWall ? below.length : lower.sides); side++) {
    const next = (side + 1) % below.length;
    mesh.addFace(above[side], above[next], below[next], below[side]);
  }
}

function addTransition(mesh: ShapeMesh, from: Ring, to: Ring, wantedSteps: number): void {
  const keys = ['start', 'sweep', 'sides', 'radius'] as const;
  const isFlat = to.height <= from.height;
  if (isFlat && keys.every((key) => from[key] === to[key])) return;
  // Rings between two of one size in one plane would lie over each other.
  const steps = isFlat && from.radius === to.radius ? 1 : wantedSteps;
  const contourAt = (step: number) => {
    const between = (key: keyof Ring) => MathUtils.lerp(from[key], to[key], step / steps);
    const sides = from.sides + Math.floor((step * (to.sides - from.sides)) / steps);
    const ring = {
      sides,
      start: between('start'),
      sweep: between('sweep'),
      radius: between('radius'),
      height: between('height'),
    };
    return pointsOf(ring).flatMap((point) => point.toArray());
  };
  for (let step = 1; step <= steps; step++) {
    createWallsBasedOnDifferentContours(contourAt(step), contourAt(step - 1), false, (...corners) =>
      mesh.addFace(...[0, 3, 6].map((at) => new Vector3().fromArray(corners, at))),
    );
  }
}

/** Triangles that look down. */
function capOf(ring: Ring, holes: PathSet): Vector3[][] {
  const outline = pointsOf(ring);
  if (holes.length === 0 && ring.sweep >= Math.PI) {
    const middle = centroidOf(outline).setY(ring.height);
    return outline.map((point, at) => [middle, point, outline[(at + 1) % outline.length]]);
  }
  const loops = [
    outline,
    ...holes.map((hole) => hole.map(({ X, Y }) => new Vector3(X / PATH_SCALE, ring.height, Y / PATH_SCALE))),
  ];
  const points = loops.flat();
  const triangles = triangulateRegion(loops.map((loop) => loop.map(({ x, z }): Point2 => [x, z])));
  return triangles.map((corners) => corners.map((corner) => points[corner]));
}

/**
 * A stack of segments along Y, with one entry for each in every list; angles in radians, the final turns in degrees.
 * `segmentStarts` receives the first triangle of each segment.
 */
export function prepareShapeGeometry(
  sideCounts: PerSegment,
  sweeps: PerSegment,
  bottomRadii: PerSegment,
  topRadii: PerSegment,
  heights: PerSegment,
  startAngles: PerSegment,
  gaps: PerSegment,
  transitionSteps: PerSegment,
  bulgeSubdivisions: PerSegment,
  bulgeAmounts: PerSegment,
  bulgePositions: PerSegment,
  bottomCaps: PerSegment<boolean>,
  topCaps: PerSegment<boolean>,
  closingWalls: PerSegment<boolean>,
  segmentStarts?: number[] | null,
  holes?: PathSet | null,
  turnX = 0,
  turnY = 0,
  turnZ = 0,
): InstancedGeometry {
  const mesh = new ShapeMesh();
  if (segmentStarts) segmentStarts.length = 0;
  let below: Ring | undefined;
  for (const [at, sides] of sideCounts.entries()) {
    segmentStarts?.push(mesh.triangleAmount);
    const height = (below?.height ?? 0) + gaps[at];
    const bottom = { sides, start: startAngles[at], sweep: sweeps[at], radius: bottomRadii[at], height };
    const top = { ...bottom, radius: topRadii[at], height: height + heights[at] };
    if (below) addTransition(mesh, below, bottom, transitionSteps[at]);
    const bulge = { subdivisions: bulgeSubdivisions[at], amount: bulgeAmounts[at], position: bulgePositions[at] };
    const rings = ringsOfSegment(bottom, top, bulge);
    for (let ring = 1; ring < rings.length; ring++) addSides(mesh, rings[ring - 1], rings[ring], closingWalls[at]);
    if (at === 0 && bottomCaps[at]) for (const corners of capOf(bottom, holes ?? [])) mesh.addFace(...corners);
    if (at === sideCounts.length - 1 && topCaps[at]) {
      for (const corners of capOf(top, holes ?? [])) mesh.addFace(...corners.reverse());
    }
    below = top;
  }
  return transformShape(mesh.finish(), turnByDegrees(turnX, turnY, turnZ));
}

const functions = { prepareShapeGeometry };

declare module '../utilities' {
  interface ContourUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.ContourUtils, functions);
