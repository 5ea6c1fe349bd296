/*
 * Decides whether points, segments, sketch lines and whole objects lie in a frustum, or at least
 * touch it. Positions are first brought into the scene, as the planes are compared with placed
 * points. The scratch vectors are shared by the whole module, so what they hold is good only until
 * the next placement. Results for vertices are remembered in a FrustumTest, which therefore suits
 * one position of the object and one frustum.
 */
import { Box3, Vector3 } from 'three';
import type { Profile, SceneObject } from '../geometry/contracts';
import type { IntersectionPlane } from '../geometry/intersectionPlane';
import { placeInScene } from '../geometry/meshElements';
import { type Line, segmentsOfLine } from './elements';

/** The planes around what a rectangle on the screen shows; their normals point outwards. */
export type Frustum = readonly IntersectionPlane[];

const NUMBERS_PER_SEGMENT = 6;
/**
 * UNKNOWN has to be 0, because a new Uint8Array is filled with zeros.
 */
const [UNKNOWN, INSIDE, OUTSIDE] = [0, 1, 2];

const one = new Vector3();
const other = new Vector3();
const box = new Box3();

function isInFrustum(frustum: Frustum, point: Vector3): boolean {
  for (const plane of frustum) if (plane.classifyPointSide(point) === 1) return false;
  return true;
}

/** Cuts off what lies beyond each plane, and asks whether anything is left. */
function touchesFrustum(frustum: Frustum, from: Vector3, to: Vector3): boolean {
  // The part still left, as shares of the way between the two points. Distances of 1 and -3 move
  // the start to 1 / 4 = 0.25; distances of -1 and 3 move the end to -1 / -4 = 0.25. The divisor
  // can't be 0, since just one of the distances is positive there.
  let [start, end] = [0, 1];
  for (const plane of frustum) {
    const [atStart, atEnd] = [plane.distanceToVectorWithoutAbs(from), plane.distanceToVectorWithoutAbs(to)];
    if (atStart > 0 && atEnd > 0) return false;
    if (atStart > 0) start = Math.max(start, atStart / (atStart - atEnd));
    else if (atEnd > 0) end = Math.min(end, atStart / (atStart - atEnd));
  }
  // A segment can pass each plane and still miss: a start of 0.6 from one plane and an end of 0.4
  // from another leave nothing.
  return start <= end;
}

/** The elements of one object against a frustum; each vertex is placed once. */
export class FrustumTest {
  readonly #frustum: Frustum;
  readonly #object: SceneObject;
  readonly #sides: Uint8Array;

  constructor(frustum: Frustum, object: SceneObject) {
    this.#frustum = frustum;
    this.#object = object;
    this.#sides = new Uint8Array(object.geometry.getVertexAmount());
  }

  readonly holdsVertex = (vertex: number): boolean => {
    if (this.#sides[vertex] === UNKNOWN) {
      this.#sides[vertex] = isInFrustum(this.#frustum, placeInScene(this.#object, vertex, one)) ? INSIDE : OUTSIDE;
    }
    return this.#sides[vertex] === INSIDE;
  };

  touchesSegment(a: number, b: number): boolean {
    return touchesFrustum(this.#frustum, placeInScene(this.#object, a, one), placeInScene(this.#object, b, other));
  }

  /**
   * The box needs eight points at most and often settles it. A box that sticks out proves nothing,
   * so the vertices are asked then, up to the first one outside.
   */
  holdsObject(): boolean {
    if (this.#holdsBox()) return true;
    return this.#sides.every((_, vertex) => this.holdsVertex(vertex));
  }

  /**
   * What planes enclose is convex, so with all eight corners inside, everything between them is
   * inside too. False only means that the box gives no proof.
   */
  #holdsBox(): boolean {
    const { geometry, matrix } = this.#object;
    if (!geometry.boundingBox) return false;
    const { min, max } = box.copy(geometry.boundingBox);
    for (let corner = 0; corner < 8; corner++) {
      // The bits of the number choose the sides: corner 5 is binary 101 and takes the largest x,
      // the smallest y and the largest z.
      one.set((corner & 1 ? max : min).x, (corner & 2 ? max : min).y, (corner & 4 ? max : min).z);
      if (!isInFrustum(this.#frustum, one.applyMatrix4(matrix))) return false;
    }
    return true;
  }
}

/**
 * Leaves the ends in the two scratch vectors. Segment 2 starts at number 12 and ends at number 15.
 */
function placeSegment({ geometry, matrix }: Profile, segment: number): void {
  one.fromArray(geometry.getPositions(), segment * NUMBERS_PER_SEGMENT).applyMatrix4(matrix);
  other.fromArray(geometry.getPositions(), segment * NUMBERS_PER_SEGMENT + 3).applyMatrix4(matrix);
}

/** A curve counts as it is drawn. */
export const touchesLine = (frustum: Frustum, profile: Profile, line: Line): boolean =>
  segmentsOfLine(line).some((segment) => {
    placeSegment(profile, segment);
    return touchesFrustum(frustum, one, other);
  });

/**
 * Both ends are enough for a straight segment, again because the frustum is convex. A line without
 * segments counts as held, though not as touched.
 */
export const holdsLine = (frustum: Frustum, profile: Profile, line: Line): boolean =>
  segmentsOfLine(line).every((segment) => {
    placeSegment(profile, segment);
    return isInFrustum(frustum, one) && isInFrustum(frustum, other);
  });
