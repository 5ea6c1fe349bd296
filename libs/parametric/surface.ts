/*
 * Builds the mesh of a loft. `Skin` turns the outlines into tracks, lays each on the one before
 * and then yields points for any columns and heights. `buildLoft` first lets `chooseGrid` sample
 * it coarsely to find how many columns and rings are needed, then samples it again at that
 * fineness, joins the rings into faces and closes the ends with `fillRim`. Vertices lie ring by
 * ring, so a vertex id is `ring * columns + column`, and walls and caps share the vertices of the
 * end rings.
 */
import { Vector3 } from 'three';
import { sidesOfLoops, triangulateInside } from '../../kernel/base/delaunay';
import type { LoftStage, ParametricLoftSettings } from '../../kernel/base/loftRecords';
import { splineWeights } from './alongLoft';
import { distanceAt, matchOutline, type Placement, placeFirst, shareAt } from './matching';
import { listPins, listPulls, pullRing, Rail } from './rails';
import { Track } from './track';

interface LoftMesh {
  /** x, y, z per vertex. */
  vertices: Float32Array;
  /** Four vertices per face, the fourth -1 for a triangle. */
  faces: Int32Array;
}

/**
 * Bounds the quads of the walls; caps are not counted.
 */
const MOST_FACES = 500_000;
/** The first look at the surface, which tells how fine it has to be. */
const COARSE_STEPS = 8;
/** Corners of neighbouring outlines that are no farther apart share a column. */
const SAME_SHARE = 1e-6;

/**
 * Scratch vectors shared by the whole module: their values last only until the next use, so keep
 * none across a call.
 */
const corner = new Vector3();
const beside = new Vector3();

/** Outlines laid on each other, ready to be sampled at any column and any height. */
class Skin {
  /**
   * Tells whether the outlines are closed, not whether the loft runs back to its first outline.
   */
  readonly isClosed: boolean;
  /** Each outline to the next; a closed loft has one more. */
  readonly pieces: number;
  /** Shares that need a column: corners, ends and contacts. */
  readonly stops: number[];
  readonly #outlines: Track[];
  readonly #placements: Placement[] = [];
  readonly #rails: Rail[];
  readonly #weightsAt: ReturnType<typeof splineWeights>;

  /**
   * The order matters: rails measure contacts on the tracks, each placement needs the rails and
   * the placement before it, and both the stops and the gaps are read off the finished placements.
   */
  constructor({ profiles, rails, isLoftClosed }: ParametricLoftSettings) {
    this.#outlines = profiles.map(({ curves }) => new Track(curves));
    this.#refuseOutlines();
    const outlines = this.#outlines;
    this.isClosed = outlines[0].isClosed;
    // Two outlines cannot form a loop, so the setting is ignored for them.
    const isRing = isLoftClosed && outlines.length > 2;
    this.pieces = isRing ? outlines.length : outlines.length - 1;
    this.#rails = rails.map((rail) => new Rail(rail, outlines));
    for (const [at, track] of outlines.entries()) {
      if (at === 0) {
        this.#placements.push(placeFirst(track));
        continue;
      }
      const before = { track: outlines[at - 1], placement: this.#placements[at - 1] };
      const pins = listPins(this.#rails, at - 1, (distance) => shareAt(before.placement, distance, before.track));
      // One outline with sharp corners is enough to ask for corners to be paired.
      this.#placements.push(matchOutline(before, track, pins, !profiles[at].smooth || !profiles[at - 1].smooth));
    }
    this.stops = this.#findStops();
    this.#weightsAt = splineWeights(this.#measureGaps(), outlines.length, isRing);
  }

  /** The outlines' own points at the columns, outline by outline. */
  sampleOutlines(shares: readonly number[]): Float64Array[] {
    return this.#outlines.map((track, outline) => {
      const points = new Float64Array(shares.length * 3);
      for (const [column, share] of shares.entries()) {
        track.at(distanceAt(this.#placements[outline], share), corner).toArray(points, column * 3);
      }
      return points;
    });
  }

  /** The rings of one piece, from its outline on; the next outline is not among them. */
  ringsOf(piece: number, steps: number, shares: readonly number[], outlines: readonly Float64Array[]): Float64Array[] {
    const pulls = listPulls(this.#rails, piece, shares, this.isClosed, (distance) => this.#shareOn(piece, distance));
    return Array.from({ length: steps }, (_, step) => {
      // Returns the sampled array itself, not a copy, so the surface meets the outline exactly.
      // Callers must not change it.
      if (step === 0) return outlines[piece];
      const ring = new Float64Array(shares.length * 3);
      // Blends all outlines, not just the two neighbours. With 4 steps the shares are 0.25, 0.5
      // and 0.75; 1 belongs to the next piece.
      for (const [outline, weight] of this.#weightsAt(piece, step / steps).entries()) {
        const points = outlines[outline];
        for (let at = 0; at < ring.length; at++) ring[at] += weight * points[at];
      }
      if (pulls.length > 0) pullRing(ring, pulls, piece, step / steps);
      return ring;
    });
  }

  #refuseOutlines(): void {
    const outlines = this.#outlines;
    // Must come first, as the checks below and the constructor read `outlines[0]`.
    if (outlines.length < 2) throw new Error('A loft needs two outlines.');
    if (outlines.some(({ length }) => length < 1e-6)) throw new Error('An outline has no length.');
    if (outlines.some(({ isClosed }) => isClosed !== outlines[0].isClosed))
      throw new Error('Open outlines cannot be joined to closed ones.');
  }

  #shareOn(outline: number, distance: number): number {
    return shareAt(this.#placements[outline], distance, this.#outlines[outline]);
  }

  #findStops(): number[] {
    const shares = this.#outlines.flatMap((track, outline) => {
      const contacts = this.#rails.map((rail) => rail.contactOn(outline)).filter((contact) => contact !== undefined);
      return [...track.corners, ...contacts].map((distance) => this.#shareOn(outline, distance));
    });
    const sorted = [0, ...shares.sort((one, other) => one - other), 1];
    // Compares with the neighbour in the sorted list, not with the last one kept: 0, 0.25,
    // 0.2500005, 0.9999995, 1 leaves 0, 0.25, 0.9999995.
    const stops = sorted.filter((share, at) => at === 0 || share - sorted[at - 1] > SAME_SHARE);
    // Needed when a chain of close shares leads up to 1 and only its first was kept. Otherwise the
    // last stop is moved to exactly 1, as in the example above.
    if (1 - stops[stops.length - 1] > SAME_SHARE) stops.push(1);
    stops[stops.length - 1] = 1;
    return stops;
  }

  /** The mean way between neighbours: one measure for all columns keeps the rings even. */
  #measureGaps(): number[] {
    const shares = Array.from({ length: 64 }, (_, at) => at / 64);
    const points = this.sampleOutlines(shares);
    return Array.from({ length: this.pieces }, (_, piece) => {
      // In a loop the last piece leads back to the first outline.
      const [from, to] = [points[piece], points[(piece + 1) % points.length]];
      let sum = 0;
      for (let at = 0; at < from.length; at += 3)
        sum += corner.fromArray(from, at).distanceTo(beside.fromArray(to, at));
      return sum / shares.length;
    });
  }
}

/** The stops with as many shares between them as told. */
const fillStops = (stops: readonly number[], counts: readonly number[]): number[] =>
  counts.flatMap((count, at) =>
    Array.from({ length: count }, (_, step) => stops[at] + ((stops[at + 1] - stops[at]) * step) / count),
  );

/** How many columns between two stops, and rings in each piece, keep every side below the length. */
function chooseGrid(skin: Skin, longest: number, mostFaces: number): { columns: number[]; rings: number[] } {
  const { stops, pieces, isClosed } = skin;
  const coarse = fillStops(stops, new Array(stops.length - 1).fill(COARSE_STEPS));
  // An open outline needs a column at its end; on a closed one that would double column 0.
  if (!isClosed) coarse.push(1);
  const outlines = skin.sampleOutlines(coarse);
  const all = Array.from({ length: pieces }, (_, piece) => skin.ringsOf(piece, COARSE_STEPS, coarse, outlines)).flat();
  const isRing = pieces === outlines.length;
  if (!isRing) all.push(outlines[outlines.length - 1]);
  // Scales one coarse step up to the whole stretch as if every step were as long, so the longest
  // step decides: 3 becomes 24, which a side of 5 divides into 5 columns.
  const way = (from: Float64Array, at: number, to: Float64Array, next: number) =>
    corner.fromArray(from, at * 3).distanceTo(beside.fromArray(to, next * 3)) * COARSE_STEPS;
  const widths = new Array<number>(stops.length - 1).fill(0);
  const heights = new Array<number>(pieces).fill(0);
  for (const [at, ring] of all.entries()) {
    for (let column = 0; column < coarse.length; column++) {
      const stop = Math.floor(column / COARSE_STEPS);
      // The end column of an open outline starts no stretch; likewise below, the last ring of an
      // unlooped loft starts no piece.
      if (stop < widths.length)
        widths[stop] = Math.max(widths[stop], way(ring, column, ring, (column + 1) % coarse.length));
      const piece = Math.floor(at / COARSE_STEPS);
      if (piece < pieces)
        heights[piece] = Math.max(heights[piece], way(ring, column, all[(at + 1) % all.length], column));
    }
  }
  const sum = (lengths: readonly number[], side: number) =>
    lengths.reduce((total, length) => total + Math.max(1, Math.ceil(length / side)), 0);
  let side = longest;
  // Coarsens by 2 percent at a time until columns times rings fit the limit.
  while (sum(widths, side) * sum(heights, side) > mostFaces) side *= 1.02;
  // The small deduction keeps rounding from adding a step: 4.00000000001 gives 4, not 5. It can
  // only lower a count, so the limit still holds.
  const countOf = (length: number) => Math.max(1, Math.ceil(length / side - 1e-9));
  return { columns: widths.map(countOf), rings: heights.map(countOf) };
}

/** The triangles of a rim in its own plane, running the way of the rim; none when it crosses itself. */
function fillRim(rim: Float64Array): number[][] {
  const points = Array.from({ length: rim.length / 3 }, (_, at) => new Vector3().fromArray(rim, at * 3));
  const center = points.reduce((sum, point) => sum.add(point), new Vector3()).divideScalar(points.length);
  const normal = new Vector3();
  for (const [at, point] of points.entries()) {
    const next = points[(at + 1) % points.length];
    // The cross products add up to twice the enclosed area as a vector, so the normal takes its
    // side from the way the rim runs, even when the rim is dented.
    normal.add(corner.subVectors(point, center).cross(beside.subVectors(next, center)));
  }
  normal.normalize();
  // Takes whichever of the x and y axes is not close to the normal, so that something is left once
  // the part along the normal is removed.
  const axisX = new Vector3(Math.abs(normal.x) < 0.5 ? 1 : 0, Math.abs(normal.x) < 0.5 ? 0 : 1, 0);
  axisX.addScaledVector(normal, -axisX.dot(normal)).normalize();
  // This order makes a right-handed frame, in which the rim runs counter-clockwise.
  const axisY = normal.clone().cross(axisX);
  const flat = points.map((point) => {
    corner.subVectors(point, center);
    return [corner.dot(axisX), corner.dot(axisY)] as const;
  });
  try {
    return triangulateInside(flat, sidesOfLoops([flat]));
  } catch {
    return [];
  }
}

/** Six times the volume between the faces and the origin. */
function sixfoldVolume(vertices: ArrayLike<number>, faces: readonly number[]): number {
  const [a, b, c] = [corner, beside, new Vector3()];
  let volume = 0;
  for (let at = 0; at < faces.length; at += 4) {
    // A quad counts as the triangles 0, 1, 2 and 0, 2, 3, the same split that `addQuad` makes. The
    // sum is positive when the faces of a closed surface point outward.
    for (const second of faces[at + 3] < 0 ? [1] : [1, 2]) {
      a.fromArray(vertices, faces[at] * 3);
      b.fromArray(vertices, faces[at + second] * 3);
      volume += a.dot(b.cross(c.fromArray(vertices, faces[at + second + 1] * 3)));
    }
  }
  return volume;
}

/** Passes a smooth surface through the outlines in their order, bent to the rails. */
export function buildLoft(settings: ParametricLoftSettings, report: (stage: LoftStage) => void = () => {}): LoftMesh {
  report('outlines');
  const skin = new Skin(settings);
  report('surface');
  const isQuads = settings.quad_dominated !== 0;
  // Each quad becomes two triangles, so only half as many are allowed then.
  const counts = chooseGrid(skin, settings.maxh, isQuads ? MOST_FACES : MOST_FACES / 2);
  const shares = fillStops(skin.stops, counts.columns);
  if (!skin.isClosed) shares.push(1);
  const outlines = skin.sampleOutlines(shares);
  const rings = counts.rings.flatMap((steps, piece) => skin.ringsOf(piece, steps, shares, outlines));
  const isRing = skin.pieces === outlines.length;
  if (!isRing) rings.push(outlines[outlines.length - 1]);

  const columns = shares.length;
  const vertices = new Float32Array(rings.length * columns * 3);
  for (const [at, ring] of rings.entries()) vertices.set(ring, at * columns * 3);
  const faces: number[] = [];
  const addQuad = (a: number, b: number, c: number, d: number) => {
    if (isQuads) faces.push(a, b, c, d);
    else faces.push(a, b, c, -1, a, c, d, -1);
  };
  for (let ring = 0; ring < (isRing ? rings.length : rings.length - 1); ring++) {
    const [low, high] = [ring * columns, ((ring + 1) % rings.length) * columns];
    for (let column = 0; column < (skin.isClosed ? columns : columns - 1); column++) {
      const next = (column + 1) % columns;
      addQuad(low + column, low + next, high + next, high + column);
    }
  }
  report('caps');
  // Walls run along the first ring forward and along the last one backward. A cap must run each
  // shared edge the other way, hence the first is turned round.
  const capOf = (ring: number, isFirst: boolean) =>
    fillRim(rings[ring]).flatMap(([a, b, c]) =>
      (isFirst ? [c, b, a] : [a, b, c]).map((column) => ring * columns + column).concat(-1),
    );
  const hasEnds = skin.isClosed && !isRing;
  const [first, last] = hasEnds ? [capOf(0, true), capOf(rings.length - 1, false)] : [[], []];
  // Counts both caps even if they are not wanted: without them the surface is open and its volume
  // would depend on where the origin lies.
  const isInsideOut =
    skin.isClosed && sixfoldVolume(vertices, faces) + sixfoldVolume(vertices, [...first, ...last]) < 0;
  // Pushed one by one, since spreading a very long list into a call can exceed the limit on
  // arguments.
  if (settings.fillFirst) for (const id of first) faces.push(id);
  if (settings.fillLast) for (const id of last) faces.push(id);
  const result = Int32Array.from(faces);
  if (isInsideOut) {
    for (let at = 0; at < result.length; at += 4) {
      const corners = result[at + 3] < 0 ? 3 : 4;
      // Reverses in place through a view and leaves the -1 of a triangle last: 4, 7, 9, -1 becomes
      // 9, 7, 4, -1.
      result.subarray(at, at + corners).reverse();
    }
  }
  return { vertices, faces: result };
}
