import { MathUtils, Vector3 } from 'three';
import { THREEkv } from '../../base/namespace';
import { publish } from '../../base/utilities';
import type { InstancedGeometry } from '../../geometry/instanced/instancedGeometry';
import { type Point2, triangulateRegion } from '../fill/triangulate';
import { PATH_SCALE, type PathSet } from '../outlines/paths';
import { centroidOf } from '../planes/planeFrames';
import '../utilities';
import { joinOutlines, type Side, sidesOf } from './ledges';
import { ShapeMesh, toSixDecimals, transformShape, turnByDegrees } from './shapeMesh';
import { stitchOutlines } from './walls';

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

/** Segments whose rings are equal share their seam. */
const areEqual = (ring: Ring, other: Ring) =>
  (['start', 'sweep', 'sides', 'radius'] as const).every((key) => ring[key] === other[key]);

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

/** What a side of one ring and the side above it span. */
function addWall(mesh: ShapeMesh, below: Side, above: Side): void {
  if (below.length + above.length === 4) mesh.addFace(above[0], above[1], below[1], below[0]);
  else for (const triangle of stitchOutlines(above, below, true)) mesh.addFace(...triangle);
}

/** A band over the gap between two segments. */
function addTransition(mesh: ShapeMesh, from: Ring, to: Ring, steps: number): void {
  const outlineAt = (step: number) => {
    const between = (key: keyof Ring) => MathUtils.lerp(from[key], to[key], step / steps);
    const sides = from.sides + Math.floor((step * (to.sides - from.sides)) / steps);
    return pointsOf({
      sides,
      start: between('start'),
      sweep: between('sweep'),
      radius: between('radius'),
      height: between('height'),
    });
  };
  for (let step = 1; step <= steps; step++) {
    for (const triangle of stitchOutlines(outlineAt(step), outlineAt(step - 1))) mesh.addFace(...triangle);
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
  let height = 0;
  const segments = sideCounts.map((sides, at) => {
    height += gaps[at];
    const bottom = { sides, start: startAngles[at], sweep: sweeps[at], radius: bottomRadii[at], height };
    height += heights[at];
    const bulge = { subdivisions: bulgeSubdivisions[at], amount: bulgeAmounts[at], position: bulgePositions[at] };
    return ringsOfSegment(bottom, { ...bottom, radius: topRadii[at], height }, bulge);
  });
  const topOf = (at: number) => segments[at][segments[at].length - 1];
  const outlines = segments.map((rings) => rings.map((ring) => sidesOf(pointsOf(ring))));
  const ledges = segments.map(([bottom], at) => {
    if (at === 0 || gaps[at] > 0 || areEqual(topOf(at - 1), bottom)) return [];
    const joint = joinOutlines(pointsOf(topOf(at - 1)), pointsOf(bottom));
    outlines[at - 1].splice(-1, 1, joint.lower);
    outlines[at][0] = joint.upper;
    return joint.ledges;
  });
  for (const [at, rings] of segments.entries()) {
    segmentStarts?.push(mesh.triangleAmount);
    if (at > 0 && gaps[at] > 0) addTransition(mesh, topOf(at - 1), rings[0], transitionSteps[at]);
    for (const corners of ledges[at]) mesh.addFace(...corners);
    for (let ring = 1; ring < rings.length; ring++) {
      const [below, above] = [outlines[at][ring - 1], outlines[at][ring]];
      const walls = closingWalls[at] ? above.length : rings[0].sides;
      for (let side = 0; side < walls; side++) addWall(mesh, below[side], above[side]);
    }
    if (at === 0 && bottomCaps[at]) for (const corners of capOf(rings[0], holes ?? [])) mesh.addFace(...corners);
    if (at === segments.length - 1 && topCaps[at]) {
      for (const corners of capOf(topOf(at), holes ?? [])) mesh.addFace(...corners.reverse());
    }
  }
  return transformShape(mesh.finish(), turnByDegrees(turnX, turnY, turnZ));
}

const functions = { prepareShapeGeometry };

declare module '../utilities' {
  interface ContourUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.ContourUtils, functions);
