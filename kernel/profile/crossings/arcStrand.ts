import { Vector3 } from 'three';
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

  constructor(center: Vector3, [start, through, end]: Vector3[]) {
    this.#center = center.clone();
    this.#toStart = start.clone().sub(center).normalize();
    const normal = through.clone().sub(start).normalize().cross(arm.subVectors(end, through).normalize());
    this.#onward = normal.length() < 1e-9 ? new Vector3() : normal.cross(this.#toStart).normalize();
  }

  /** The point half way round from one point to a later one, and whether that is the long way. */
  between(from: Vector3, to: Vector3): { point: Vector3; isLong: boolean } {
    // Three vertices in a row are drawn as a straight line.
    if (this.#onward.lengthSq() === 0) return { point: new Vector3().lerpVectors(from, to, 0.5), isLong: false };
    const start = this.#angleOf(from);
    const sweep = (this.#angleOf(to) - start + 2 * TURN) % TURN;
    const radius = (from.distanceTo(this.#center) + to.distanceTo(this.#center)) / 2;
    const point = this.#center.clone().addScaledVector(this.#toStart, radius * Math.cos(start + sweep / 2));
    return {
      point: point.addScaledVector(this.#onward, radius * Math.sin(start + sweep / 2)),
      isLong: sweep > Math.PI,
    };
  }

  #angleOf(point: Vector3): number {
    arm.subVectors(point, this.#center);
    return Math.atan2(arm.dot(this.#onward), arm.dot(this.#toStart));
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

  /** Makes the vertex that it passes through the end of two pieces. */
  cutAtThrough(): void {
    this.#isCutAtThrough = true;
  }

  /** Answers the ids of the pieces that were appended; one piece stays in the arc's own record. */
  cutIntoPieces(welder: VertexWelder): number[] {
    if (!this.isChanged) return [];
    const through = this.#original[1];
    const frame = new ArcFrame(
      this.#arc._center,
      this.#original.map((id) => this.vertices[id]),
    );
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

  #appendPiece(): ProfileArc {
    return append(this.profile.getArcs(), Object.assign(this.#arc.clone(), { _bufferIndexes: [], _selected: false }));
  }
}
