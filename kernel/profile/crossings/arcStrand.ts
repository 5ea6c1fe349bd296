import { Vector3 } from 'three';
import { EPSILON } from '../../base/constants';
import type { ProfileArc, ProfileGeometry } from '../../geometry/contracts';
import { append, type VertexWelder } from '../profileBuilder';
import { NEAR } from './edgeCrossings';
import { CurveStrand } from './strands';

const TURN = 2 * Math.PI;
/** As a share of the radius: a line that grazes the arc, or a straight arc, has no circle nearby. */
const LONGEST_REFINEMENT = 0.03;
const arm = new Vector3();

export const isValidArc = ({ vertexIds }: ProfileArc): boolean =>
  vertexIds.every((id, at) => at === 0 || id !== vertexIds[at - 1]);

/** Angles on the circle of an arc, from its start on in its own direction. */
class ArcFrame {
  readonly #center: Vector3;
  readonly #toStart: Vector3;
  readonly #onward: Vector3;
  readonly #sweep: number;

  constructor(center: Vector3, [start, through, end]: Vector3[]) {
    this.#center = center.clone();
    this.#toStart = start.clone().sub(center).normalize();
    const normal = through.clone().sub(start).normalize().cross(arm.subVectors(end, through).normalize());
    this.#onward = normal.length() < 1e-9 ? new Vector3() : normal.cross(this.#toStart).normalize();
    this.#sweep = this.#angleOf(end);
  }

  /** Three vertices in a row are drawn as a straight line. */
  get isStraight(): boolean {
    return this.#onward.lengthSq() === 0;
  }

  /** How far round the point lies. A near miss beyond an end counts as at that end, not as a turn away. */
  placeOf(point: Vector3): number {
    const angle = this.#angleOf(point);
    return angle > (this.#sweep + TURN) / 2 ? 0 : Math.min(angle, this.#sweep);
  }

  /** The point half way round from one point to a later one, and whether that is the long way. */
  between(from: Vector3, to: Vector3): { point: Vector3; isLong: boolean } {
    const start = this.placeOf(from);
    const sweep = this.placeOf(to) - start;
    if (this.isStraight || sweep < EPSILON) return { point: new Vector3().lerpVectors(from, to, 0.5), isLong: false };
    const radius = (from.distanceTo(this.#center) + to.distanceTo(this.#center)) / 2;
    const point = this.#center.clone().addScaledVector(this.#toStart, radius * Math.cos(start + sweep / 2));
    return {
      point: point.addScaledVector(this.#onward, radius * Math.sin(start + sweep / 2)),
      isLong: sweep > Math.PI,
    };
  }

  #angleOf(point: Vector3): number {
    arm.subVectors(point, this.#center);
    return (Math.atan2(arm.dot(this.#onward), arm.dot(this.#toStart)) + TURN) % TURN;
  }
}

/** An arc that gathers crossings, and is then cut back into pieces of three vertices. */
export class ArcStrand extends CurveStrand {
  readonly #arc: ProfileArc;
  readonly #original: readonly number[];
  #isCutAtThrough = false;

  constructor(
    private readonly profile: ProfileGeometry,
    readonly id: number,
  ) {
    super(profile, profile.getArcs()[id]);
    this.#arc = profile.getArcs()[id];
    this.#original = [...this.#arc.vertexIds];
  }

  get isChanged(): boolean {
    return this.#isCutAtThrough || this.vertexIds.length > this.#original.length;
  }

  override meetAt(vertex: number): void {
    if (vertex === this.#original[1]) this.#isCutAtThrough = true;
  }

  /** On the chord that is drawn, a crossing would dent the circle. */
  override refine(crossing: Vector3, from: Vector3, to: Vector3): void {
    const { _center } = this.#arc;
    const radius = this.vertices[this.#original[0]].distanceTo(_center);
    const direction = to.clone().sub(from).normalize();
    const outward = arm.subVectors(crossing, _center).dot(direction);
    const way = Math.sign(outward) * Math.sqrt(outward ** 2 + radius ** 2 - arm.lengthSq()) - outward;
    const along = crossing.distanceTo(from) + way;
    const staysOnSegment = along > NEAR && along < from.distanceTo(to) - NEAR;
    if (staysOnSegment && Math.abs(way) < radius * LONGEST_REFINEMENT) crossing.addScaledVector(direction, way);
  }

  /** Where it passes the mirror between itself and its image; none for a piece of the same arc. */
  findPassesTo(image: ArcStrand): { point: Vector3; segment: number }[] {
    const { _center } = this.#arc;
    const across = image.#arc._center.clone().sub(_center);
    if (across.length() < NEAR) return [];
    const [start, through, end] = this.#original.map((id) => this.vertices[id]);
    const along = through.clone().sub(start).cross(arm.subVectors(end, through)).cross(across);
    along.setLength(start.distanceTo(_center));
    const heights = this.points.map((point) => arm.subVectors(point, _center).dot(across) / across.lengthSq() - 0.5);
    return heights.slice(1).flatMap((height, segment) => {
      const before = heights[segment];
      if (before < 0 === height < 0) return [];
      const point = this.points[segment].clone().lerp(this.points[segment + 1], before / (before - height));
      this.refine(point, point.clone().sub(along), point.clone().add(along));
      return { point, segment };
    });
  }

  /** Makes the vertex that it passes through the end of two pieces. */
  cutAtThrough(): void {
    this.#isCutAtThrough = true;
  }

  /** Answers the ids of the pieces that were appended; one piece stays in the arc's own record. */
  cutIntoPieces(welder: VertexWelder): number[] {
    if (!this.isChanged) return [];
    const through = this.#original[1];
    if (this.#isCornerOfOthers(through)) this.cutAtThrough();
    const frame = new ArcFrame(
      this.#arc._center,
      this.#original.map((id) => this.vertices[id]),
    );
    if (!frame.isStraight) this.#sortAlong(frame);
    const ends = this.vertexIds.filter((id) => this.#isCutAtThrough || id !== through);
    const ownPiece = this.vertexIds.indexOf(through) - 1;
    const added: number[] = [];
    for (let piece = 0; piece + 1 < ends.length; piece++) {
      const { point, isLong } = frame.between(this.vertices[ends[piece]], this.vertices[ends[piece + 1]]);
      const keepsThrough = piece === ownPiece && !this.#isCutAtThrough;
      if (keepsThrough) this.vertices[through].copy(point);
      const arc = piece === ownPiece ? this.#arc : this.#appendPiece();
      arc.vertexIds = [ends[piece], keepsThrough ? through : welder.weld(point), ends[piece + 1]];
      arc._flipped = isLong;
      if (arc !== this.#arc) added.push(arc._ID);
    }
    return added;
  }

  /** Such a vertex can't move into the middle of a piece. */
  #isCornerOfOthers(vertex: number): boolean {
    const curves = [...this.profile.getArcs(), ...this.profile.getSplines()];
    return (
      this.profile.getEdges().some(({ a, b }) => a === vertex || b === vertex) ||
      curves.some((curve) => curve !== this.#arc && curve.vertexIds.includes(vertex))
    );
  }

  /** The drawn chords give the order only roughly: a piece between two swapped vertices would go all the way round. */
  #sortAlong(frame: ArcFrame): void {
    const placeOf = (id: number) => frame.placeOf(this.vertices[id]);
    const inner = this.vertexIds.slice(1, -1).sort((one, other) => placeOf(one) - placeOf(other));
    this.vertexIds.splice(1, inner.length, ...inner);
  }

  #appendPiece(): ProfileArc {
    return append(this.profile.getArcs(), Object.assign(this.#arc.clone(), { _bufferIndexes: [], _selected: false }));
  }
}
