/*
 * Builds a threaded screw, or a nut whose hole carries the same thread, as one closed surface.
 * Thread places a four-point profile at each station along a helix, joins neighbouring profiles
 * into flanks and crest, and joins each turn to the one below. The first and last turns are tied
 * to plain rings at the bottom and top, which are then closed by fans for a screw or by a
 * surrounding prism for a nut. The result is written into a Geometry, at once or through a
 * promise.
 */
import { Vector3 } from 'three';
import { Geometry } from '../geometry/geometry';
import { ShapeWriter } from './shapeWriter';

/** Lengths in millimetres; scales are factors. */
export interface ScrewSizes {
  radius: number;
  /** How far the thread climbs in a turn. */
  pitch: number;
  segments: number;
  rotations: number;
  /** Of the point on a screw. */
  topOffset: number;
  /** The width of the thread at its ends, which runs out over so many segments. A nut keeps its full groove. */
  tipScale: number;
  tipSegments: number;
  threadScale: number;
  /** Of a nut. */
  outsideEdges: number;
}

const STEPS_UP = Math.sqrt(0.6) / 2.2;
/** The radius of the nut's prism for few edges, whose sides come closer to the hole. */
const PRISM_RADII: Readonly<Record<number, number>> = { 3: 2.5, 4: 2 };

/**
 * About 7.04 for a pitch of 20.
 */
const depthOf = ({ pitch }: ScrewSizes) => pitch * STEPS_UP;
/**
 * Half the width at the root: 7.5 for a pitch of 20, so that the thread takes 15 of each 20 and
 * leaves 5 of bare core between turns.
 */
const rootWidthOf = ({ pitch, threadScale }: ScrewSizes) => 0.375 * pitch * threadScale;
/** The play between a screw and its nut. */
const playOf = (sizes: ScrewSizes) => Math.min(sizes.radius / 30, depthOf(sizes) / 3);

/** Why a thread of these sizes can't be made; undefined when it can. */
export function findThreadFault(sizes: ScrewSizes, isNut: boolean): 'noCore' | 'noWall' | undefined {
  // The makers below don't ask this themselves, so a caller has to do it first.
  const { radius, outsideEdges } = sizes;
  if (!isNut) return depthOf(sizes) >= radius ? 'noCore' : undefined;
  // The distance from the axis to the middle of a flat side, where the wall is thinnest. For
  // radius 60 and 6 edges it is about 83.1, against a hole of about 65.5. A triangle at the usual
  // factor 1.6 would only reach 48, hence its 2.5, which gives 75.
  const wall = radius * (PRISM_RADII[outsideEdges] ?? 1.6) * Math.cos(Math.PI / outsideEdges);
  return radius + playOf(sizes) + depthOf(sizes) / 2 >= wall ? 'noWall' : undefined;
}

/** A thread round a core, or the same thread as the hole of a prism. */
class Thread {
  readonly #writer = new ShapeWriter();
  /**
   * Steps along the helix; there is one profile more than this, for the end.
   */
  readonly #stations: number;
  readonly #height: number;
  /**
   * By station, the four point numbers of a profile from its lower root to its upper root.
   */
  readonly #profiles: number[][] = [];
  /**
   * Point numbers of the end rings, one per segment. Index and angle agree with the stations of a
   * turn, which lets the thread be joined to them by step.
   */
  readonly #bottom: number[] = [];
  readonly #top: number[] = [];

  constructor(
    private readonly sizes: ScrewSizes,
    private readonly isNut: boolean,
  ) {
    const { segments, rotations, pitch } = sizes;
    this.#stations = segments * rotations;
    // One millimetre stays free below and above the thread: 2 + 120 + 15 = 137 for pitch 20 and 6
    // rotations.
    this.#height = 2 + pitch * rotations + 2 * rootWidthOf(sizes);
  }

  build(): ShapeWriter {
    // Profiles and core rings have to exist before the faces that use their numbers. All of it is
    // collected in the fields, so a Thread can be built only once.
    for (let station = 0; station <= this.#stations; station++) this.#profiles.push(this.#addProfile(station));
    this.#addCore();
    this.#addThread();
    if (this.isNut) this.#addPrism();
    else this.#addEnds();
    return this.#writer;
  }

  #pointAt(station: number, radius: number, out = new Vector3()): Vector3 {
    const angle = (station * 2 * Math.PI) / this.sizes.segments;
    const climb = (station * this.sizes.pitch) / this.sizes.segments;
    return out.set(Math.cos(angle) * radius, Math.sin(angle) * radius, climb);
  }

  /** The thread is reckoned with its axis along Z and stands along Y. */
  #addPoint({ x, y, z }: Vector3): number {
    // A quarter turn about X, which keeps the thread's handedness; the 1 lifts it off the bottom
    // ring.
    return this.#writer.addPoint(x, z + 1, -y);
  }

  /** Lower root, lower crest, upper crest, upper root. */
  #addProfile(station: number): number[] {
    const { sizes, isNut } = this;
    const { radius, segments, rotations } = sizes;
    // The very last station belongs to the last turn as its step 32 of 32, not to a turn of its
    // own.
    const turn = Math.min(rotations - 1, Math.floor(station / segments));
    const step = station - turn * segments;
    const [isFirst, isLast] = [turn === 0, turn === rotations - 1];
    const [depth, play] = [depthOf(sizes), playOf(sizes)];
    const helixRadius = isNut ? radius + play : radius;
    const center = this.#pointAt(station, helixRadius);
    const outwards = new Vector3(center.x, center.y, 0).normalize();
    // Square to both the radius and the helix, so the profile leans with the climb instead of
    // standing upright.
    const upwards = outwards
      .clone()
      .cross(this.#pointAt(station + 1, helixRadius).sub(center))
      .normalize();

    const width = isNut ? 1 : this.#narrow(isFirst, isLast, step);
    // The groove of a nut is wider than the thread in the middle turns, so that the flanks don't
    // touch. For pitch 20 the half crest is about 1.73 on the screw and 2.00 in the nut.
    const boost = isNut && !isFirst && !isLast ? 1.05 : 1;
    const root = rootWidthOf(sizes);
    const crest = (2.775 * sizes.pitch * sizes.threadScale) / 32;
    const crestWidth = crest * width * boost * (isNut ? 1.1 : 1);
    const rootWidth = root * width * boost;

    const inner = center.clone().addScaledVector(outwards, helixRadius - radius - depth);
    const outer = center.clone().addScaledVector(outwards, helixRadius - radius);
    const ridge = center.clone().addScaledVector(outwards, this.#findCrestOffset(isFirst, isLast, step, depth));
    // Where a nut's profile is joined to an end ring, its root lies outside the crest, towards the
    // wider mouth. With radius 60 and pitch 20, outer is 64 and inner about 56.96, while the ring
    // is at about 65.5.
    const lower = isNut && (isFirst || station === this.#stations) ? outer : inner;
    const upper = isNut && (isLast || station === 0) ? outer : inner;
    // Cloned, because addScaledVector changes its vector and ridge is used twice. Heights count
    // from the helix, so a narrowed profile shrinks towards its middle at root.
    const at = (point: Vector3, height: number) => this.#addPoint(point.clone().addScaledVector(upwards, height));
    return [
      at(lower, root - rootWidth),
      at(ridge, root - crestWidth),
      at(ridge, root + crestWidth),
      at(upper, root + rootWidth),
    ];
  }

  #findCrestOffset(isFirst: boolean, isLast: boolean, step: number, depth: number): number {
    const { segments } = this.sizes;
    const fromStart = step / segments;
    const toEnd = (segments - step - 1) / segments;
    // Lowers the crest of a screw towards both ends by up to a fifth of the depth, and moves that
    // of a nut outwards in the same turns.
    if (isFirst) return 0.2 * depth * (this.isNut ? fromStart : -toEnd);
    return isLast ? 0.2 * depth * (this.isNut ? toEnd : -fromStart) : 0;
  }

  #narrow(isFirst: boolean, isLast: boolean, step: number): number {
    const { tipScale, tipSegments, segments } = this.sizes;
    const slope = (1 - tipScale) / tipSegments;
    // Grows from tipScale at step 0 to 1 at step tipSegments: with 0.1 and 16, step 8 gives 0.55.
    // The last turn mirrors this. tipSegments shouldn't exceed segments, or the width would jump
    // where the turn ends.
    if (isFirst) return 1 - Math.max(0, slope * (tipSegments - step));
    return isLast ? 1 - Math.max(0, slope * (tipSegments + step - segments)) : 1;
  }

  #addCore(): void {
    const { sizes, isNut } = this;
    const depth = depthOf(sizes);
    // The ring of a screw is its core, while that of a nut is a mouth wider than the groove.
    const radius = isNut ? sizes.radius + playOf(sizes) + depth / 2 : sizes.radius - depth;
    for (let step = 0; step < sizes.segments; step++) {
      const { x, y } = this.#pointAt(step, radius);
      this.#bottom.push(this.#writer.addPoint(x, 0, -y));
      this.#top.push(this.#writer.addPoint(x, this.#height, -y));
    }
  }

  /** The surface of the thread faces into the hole of a nut. */
  #face(...corners: number[]): void {
    if (!this.isNut) this.#writer.addFace(corners);
    else if (corners.length === 4) this.#writer.addFace([corners[1], corners[0], corners[3], corners[2]]);
    else this.#writer.addFace(corners.reverse());
  }

  #addThread(): void {
    const { segments, rotations } = this.sizes;
    for (let station = 0; station < this.#stations; station++) {
      const turn = Math.floor(station / segments);
      const [[p0, p1, p2, p3], [n0, n1, n2, n3]] = [this.#profiles[station], this.#profiles[station + 1]];
      this.#face(p0, n0, n1, p1);
      this.#face(p1, n1, n2, p2);
      this.#face(p2, n2, n3, p3);
      if (turn === 0) this.#addFoot(station);
      else {
        // One turn earlier is the same angle one pitch lower, so this strip is the bare core
        // between two turns.
        const [below, next] = [this.#profiles[station - segments][3], this.#profiles[station - segments + 1][3]];
        this.#face(below, next, n0, p0);
      }
      if (turn === rotations - 1) this.#addHead(station, station - turn * segments);
    }
    // The two blunt ends of the thread; they look in opposite directions along the helix, hence
    // the opposite orders.
    const [[a, b, c, d], [e, f, g, h]] = [this.#profiles[0], this.#profiles[this.#stations]];
    this.#face(a, b, c, d);
    this.#face(h, g, f, e);
  }

  /** From the ring at the bottom to the first turn. */
  #addFoot(station: number): void {
    const { segments } = this.sizes;
    const bottom = this.#bottom;
    const [p0] = this.#profiles[station];
    const [n0] = this.#profiles[station + 1];
    // Only the last step of the first turn is irregular: there the next profile already stands
    // above the start of the thread.
    if (station < segments - 1) {
      this.#face(bottom[station], bottom[station + 1], n0, p0);
      return;
    }
    // Three faces go round the blunt start: from the ring to its lower root, up along its root
    // side, and on to the next turn's lower root.
    const [start0, , , start3] = this.#profiles[0];
    this.#face(bottom[station], bottom[0], start0);
    this.#face(bottom[station], start0, start3, p0);
    this.#face(p0, start3, n0);
  }

  /** From the last turn to the ring at the top. */
  #addHead(station: number, step: number): void {
    const { segments } = this.sizes;
    const top = this.#top;
    const p3 = this.#profiles[station][3];
    const n3 = this.#profiles[station + 1][3];
    if (step > 0) {
      this.#face(p3, n3, top[(step + 1) % segments], top[step]);
      return;
    }
    // The counterpart of the foot: at the first step of the last turn the blunt end stands one
    // pitch above, so the faces climb past it to the ring.
    const [end0, , , end3] = this.#profiles[this.#stations];
    this.#face(p3, n3, end0);
    this.#face(end0, n3, top[1], end3);
    this.#face(end3, top[1], top[0]);
  }

  #addEnds(): void {
    const writer = this.#writer;
    const { segments, topOffset } = this.sizes;
    const foot = writer.addPoint(0, 0, 0);
    const tip = writer.addPoint(0, this.#height + topOffset, 0);
    const next = (step: number) => (step + 1) % segments;
    writer.addPolygon(this.#bottom, () => {
      for (const [step, vertex] of this.#bottom.entries()) writer.addFace([this.#bottom[next(step)], vertex, foot]);
    });
    const addTop = () => {
      for (const [step, vertex] of this.#top.entries()) writer.addFace([vertex, this.#top[next(step)], tip]);
    };
    // With an offset the triangles form a cone and share no plane, so they can't be one polygon.
    if (topOffset === 0) writer.addPolygon(this.#top, addTop);
    else addTop();
  }

  #addPrism(): void {
    const writer = this.#writer;
    const { radius, outsideEdges: edges } = this.sizes;
    const reach = radius * (PRISM_RADII[edges] ?? 1.6);
    const [below, above]: number[][] = [[], []];
    for (let edge = 0; edge < edges; edge++) {
      const angle = (edge / edges) * 2 * Math.PI;
      // Same start and direction of turning as the core rings, which the filling between them
      // relies on.
      const [x, z] = [Math.cos(angle) * reach, -Math.sin(angle) * reach];
      below.push(writer.addPoint(x, 0, z));
      above.push(writer.addPoint(x, this.#height, z));
    }
    for (let edge = 0; edge < edges; edge++) {
      const next = (edge + 1) % edges;
      writer.addFace([below[edge], below[next], above[next], above[edge]]);
    }
    // The corners of the prism first, then those of the hole.
    const around = (ring: readonly number[], hole: readonly number[]) => [...ring, ...hole];
    writer.addPolygon(around(below, this.#bottom), () => this.#addRing(this.#bottom, below, true));
    writer.addPolygon(around(above, this.#top), () => this.#addRing(this.#top, above, false));
  }

  /** Goes round both rings at once, always on along the one that is behind. */
  #addRing(inner: readonly number[], outer: readonly number[], looksDown: boolean): void {
    const add = (...corners: number[]) => this.#writer.addFace(looksDown ? corners : corners.reverse());
    // Steps already taken along each ring. Both may reach the full length, where the remainder
    // leads back to the first point and closes the ring.
    let [i, o] = [0, 0];
    while (i < inner.length || o < outer.length) {
      const [a, b] = [inner[i % inner.length], outer[o % outer.length]];
      // Compares the middles of the next steps as shares of a full turn. With 32 inner and 6 outer
      // points, three inner steps come before the first outer one, as 3.5 / 32 exceeds 0.5 / 6.
      // There is one triangle per step, 38 in all.
      const isInnerBehind = (i + 0.5) / inner.length < (o + 0.5) / outer.length;
      // A finished ring stays put while the other completes its turn.
      if (o === outer.length || (isInnerBehind && i < inner.length)) add(b, a, inner[++i % inner.length]);
      else add(outer[++o % outer.length], b, a);
    }
  }
}

/** Turns, in degrees. */
type Turn = readonly [x: number, y: number, z: number];

/** Without a turn for the page, for constructors. */
export const makeThreadAtOnce = (sizes: ScrewSizes, isNut: boolean): Geometry =>
  new Thread(sizes, isNut).build().writeAtOnce(new Geometry(), [0, 0, 0]);

/**
 * The turn is handed to the writer in degrees; without one the axis stands along Y.
 */
export const makeScrew = (sizes: ScrewSizes, turn: Turn = [0, 0, 0]): Promise<Geometry> =>
  new Thread(sizes, false).build().writeInto(new Geometry(), turn);

export const makeNut = (sizes: ScrewSizes, turn: Turn = [0, 0, 0]): Promise<Geometry> =>
  new Thread(sizes, true).build().writeInto(new Geometry(), turn);
