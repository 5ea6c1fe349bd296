import { type Box3, BufferAttribute, BufferGeometry } from 'three';
import { MeshBVH } from 'three-mesh-bvh';
import { countUp, sortByKey } from '../sorting';
import {
  boxesMeet,
  boxOf,
  nextCorner,
  pairSides,
  squaredDistance,
  type Triangles,
  triangleOf,
  writeBox,
  writeNormal,
} from './triangles';

/** Faces this near to a plane, in millimetres, are meant to lie in it. */
export const SHARED_PLANE = 1e-3;
/** How far a side is put past the faces in its plane. */
const REACH = 1e-6;
/** How uneven a flat side may be: corners rounded to 32 bits stay within it. */
const FLATNESS = 1e-4;
/** Sides that meet in a sharp wedge push their corner to and fro for a while. */
const MOST_PUSHES = 64;

/** A flat side of the tool, and what it has found of the other solid in its plane. */
interface Side {
  normal: Float64Array;
  /** Of the plane, along the normal. */
  height: number;
  lowest: number;
  highest: number;
  /** Some of those faces look the same way as the side. */
  isFlush: boolean;
}

/** 1 moves a side outward, -1 inward. */
export type ReachDirection = (side: { isFlush: boolean }) => 1 | -1;

const normal = new Float64Array(3);
const toolBox = new Float64Array(6);
const subjectBox = new Float64Array(6);

const heightOf = (positions: Float64Array, vertex: number, direction: Float64Array) =>
  positions[vertex * 3] * direction[0] +
  positions[vertex * 3 + 1] * direction[1] +
  positions[vertex * 3 + 2] * direction[2];

function liesIn({ positions, triangles }: Triangles, triangle: number, side: Side, tolerance: number): boolean {
  for (let corner = triangle * 3; corner < triangle * 3 + 3; corner++) {
    if (Math.abs(heightOf(positions, triangles[corner], side.normal) - side.height) > tolerance) return false;
  }
  return true;
}

function looksAlong(mesh: Triangles, triangle: number, side: Side): boolean {
  const length = writeNormal(mesh, triangle, normal);
  return heightOf(normal, 0, side.normal) * 2 > length;
}

function trianglesNear(mesh: Triangles, box: Float64Array): Uint32Array {
  return countUp(mesh.triangles.length / 3).filter((triangle) => {
    writeBox(mesh, triangle, toolBox);
    return boxesMeet(toolBox, box, SHARED_PLANE);
  });
}

/** The plane of a triangle; a sliver has none that could be trusted. */
function startSide(mesh: Triangles, triangle: number): Side | undefined {
  const doubleArea = writeNormal(mesh, triangle, normal);
  for (let corner = triangle * 3; corner < triangle * 3 + 3; corner++) {
    const length = Math.sqrt(
      squaredDistance(mesh.positions, mesh.triangles[corner], mesh.triangles[nextCorner(corner)]),
    );
    if (doubleArea <= length * FLATNESS) return undefined;
  }
  const unit = normal.map((part) => part / doubleArea);
  const height = heightOf(mesh.positions, mesh.triangles[triangle * 3], unit);
  return { normal: unit, height, lowest: Infinity, highest: -Infinity, isFlush: false };
}

/** The side of each seed and of what lies flat beside it. Large triangles go first: their planes are the exact ones. */
function findSides(tool: Triangles, seeds: Uint32Array): (Side | undefined)[] {
  const opposite = pairSides(tool.triangles);
  const sides = new Array<Side | undefined>(tool.triangles.length / 3).fill(undefined);
  const smallness = new Uint8ClampedArray(sides.length);
  for (const seed of seeds) smallness[seed] = 128 - 2 * Math.log2(writeNormal(tool, seed, normal));
  for (const seed of sortByKey(seeds, smallness, 256)) {
    const side = sides[seed] ? undefined : startSide(tool, seed);
    if (!side) continue;
    sides[seed] = side;
    const queue = [seed];
    for (const triangle of queue) {
      for (let corner = triangle * 3; opposite && corner < triangle * 3 + 3; corner++) {
        const neighbour = triangleOf(opposite[corner]);
        if (sides[neighbour] || !liesIn(tool, neighbour, side, FLATNESS)) continue;
        if (!looksAlong(tool, neighbour, side) && startSide(tool, neighbour)) continue;
        sides[neighbour] = side;
        queue.push(neighbour);
      }
    }
  }
  return sides;
}

function buildTree(subject: Triangles, near: Uint32Array): MeshBVH {
  const index = new Uint32Array(near.length * 3).map((_, at) => subject.triangles[near[triangleOf(at)] * 3 + (at % 3)]);
  const geometry = new BufferGeometry()
    .setAttribute('position', new BufferAttribute(Float32Array.from(subject.positions), 3))
    .setIndex(new BufferAttribute(index, 1));
  return new MeshBVH(geometry, { indirect: true });
}

/** Whether a box of the tree meets both the box of the tool's triangle and the plane of its side. */
function mayHoldFaces({ min, max }: Box3, side: Side): boolean {
  const margin = SHARED_PLANE * 2;
  if (min.x > toolBox[3] + margin || min.y > toolBox[4] + margin || min.z > toolBox[5] + margin) return false;
  if (max.x < toolBox[0] - margin || max.y < toolBox[1] - margin || max.z < toolBox[2] - margin) return false;
  const { 0: x, 1: y, 2: z } = side.normal;
  const centre = ((min.x + max.x) * x + (min.y + max.y) * y + (min.z + max.z) * z) / 2;
  const radius = ((max.x - min.x) * Math.abs(x) + (max.y - min.y) * Math.abs(y) + (max.z - min.z) * Math.abs(z)) / 2;
  return Math.abs(centre - side.height) <= radius + margin;
}

function noteFace(subject: Triangles, triangle: number, side: Side): void {
  if (!liesIn(subject, triangle, side, SHARED_PLANE)) return;
  writeBox(subject, triangle, subjectBox);
  if (!boxesMeet(subjectBox, toolBox, SHARED_PLANE)) return;
  for (let corner = triangle * 3; corner < triangle * 3 + 3; corner++) {
    const height = heightOf(subject.positions, subject.triangles[corner], side.normal);
    side.lowest = Math.min(side.lowest, height);
    side.highest = Math.max(side.highest, height);
  }
  side.isFlush ||= looksAlong(subject, triangle, side);
}

/** For each triangle of the tool its side, where faces of the subject lie in that side's plane. */
function findSharedSides(subject: Triangles, tool: Triangles): (Side | undefined)[] {
  const near = trianglesNear(subject, boxOf(tool.positions));
  if (near.length === 0) return [];
  const seeds = trianglesNear(tool, boxOf(subject.positions));
  const sides = findSides(tool, seeds);
  const tree = buildTree(subject, near);
  for (const seed of seeds) {
    const side = sides[seed];
    if (!side) continue;
    writeBox(tool, seed, toolBox);
    tree.shapecast({
      intersectsBounds: (box) => mayHoldFaces(box, side),
      intersectsRange(offset, count) {
        for (let at = offset; at < offset + count; at++) noteFace(subject, near[tree.resolveTriangleIndex(at)], side);
        return false;
      },
    });
  }
  return sides.map((side) => (side && side.lowest <= side.highest ? side : undefined));
}

/** Whether the vertex had to move to be past the faces in the side's plane. */
function pushPast(positions: Float64Array, vertex: number, side: Side, direction: 1 | -1): boolean {
  const goal = (direction > 0 ? side.highest : side.lowest) + direction * REACH;
  const missing = goal - heightOf(positions, vertex, side.normal);
  if (missing * direction < REACH / 100) return false;
  for (let axis = 0; axis < 3; axis++) positions[vertex * 3 + axis] += side.normal[axis] * missing;
  return true;
}

/**
 * Faces that are meant to lie in one plane never quite do, and cutting them as they are leaves skins and gaps. Answers the
 * tool's positions with every such side moved just past the subject's faces.
 */
export function reachPastSharedPlanes(subject: Triangles, tool: Triangles, directionOf: ReachDirection): Float64Array {
  const sides = findSharedSides(subject, tool);
  const positions = tool.positions.slice();
  for (let round = 0, hasMoved = true; hasMoved && round < MOST_PUSHES; round++) {
    hasMoved = false;
    for (let corner = 0; corner < sides.length * 3; corner++) {
      const side = sides[triangleOf(corner)];
      if (side && pushPast(positions, tool.triangles[corner], side, directionOf(side))) hasMoved = true;
    }
  }
  return positions;
}
