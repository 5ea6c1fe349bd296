import { Vector3 } from 'three';
import { makeSection, type Section, type SectionShape } from '../../base/section';
import type { FlatPatches } from './flatPatches';
import { BEVELS_OF_A_CORNER } from './segmentLimit';
import { SlidingPoints } from './slidingPoints';

/** A corner of a patch, known by the border side that begins there. */
interface Sector {
  side: number;
  /** What stands in the place of the corner, from the border that ends there to the one that begins. */
  points: number[];
}

/** Where the strip along an edge ends: at a point of the patch that the side belongs to, and one of the other. */
interface StripEnd {
  side: number;
  first: number;
  second: number;
  section: Section;
}

/** What fills the place of a vertex. */
export interface CornerFace {
  loop: number[];
  /** Per point of the loop: true where a strip or a patch meets the next one. */
  isCorner: boolean[];
  /** The side of a neighbour, whose slot it takes. */
  side: number;
}

/** The new faces along an edge: a row for each step from one old face to the other. */
export interface Strip {
  rows: number[][];
  side: number;
}

/** The cosine of the widest angle between a bevelled border and a plain one where the bevel runs out on the plain one. */
const WIDEST_EXIT = -Math.SQRT1_2;
const IN_PLANE = 2e-3;
/** One more than the cosine between the ways into a tip from its two borders: less is a rounding error. */
const NARROWEST_TIP = 1e-9;

/** Takes out what follows itself, and ways that lead nowhere and back. */
function withoutSpurs<Item extends { point: number }>(path: readonly Item[], isClosed: boolean): Item[] {
  const clean: Item[] = [];
  for (const item of path) {
    if (clean.at(-1)?.point === item.point) continue;
    if (clean.at(-2)?.point === item.point) clean.pop();
    else clean.push(item);
  }
  while (isClosed && clean.length > 1) {
    if (clean[0].point === clean.at(-1)?.point) clean.pop();
    else if (clean[1].point === clean.at(-1)?.point) clean.splice(0, 1);
    else if (clean[0].point === clean.at(-2)?.point) clean.pop();
    else break;
  }
  return clean;
}

/** Two strips that meet in a mitre bend alike, or their ends would cross. */
function shareSection(ends: StripEnd[]): void {
  if (ends.length !== 2) return;
  const [one, other] = ends;
  const runAlike = one.first === other.first || one.second === other.second;
  const matching = runAlike ? other.section : turnSection(other.section);
  one.section = one.section.map(([first, second], step): [number, number] => [
    (first + matching[step][0]) / 2,
    (second + matching[step][1]) / 2,
  ]);
  other.section = runAlike ? one.section : turnSection(one.section);
}

const turnSection = (section: Section): Section =>
  section.map(([first, second]): [number, number] => [second, first]).reverse();

/** Where the corners of the patches go when edges are bevelled, and what fills the gaps; true for every size. */
export class BevelPlan {
  readonly points = new SlidingPoints();
  readonly strips: Strip[] = [];
  readonly corners: CornerFace[] = [];
  /** Per patch: 1 when it gets new faces. */
  readonly isTouched: Uint8Array;
  readonly #surface: FlatPatches;
  readonly #isBevelled: Uint8Array;
  readonly #cutVertices: ReadonlySet<number>;
  readonly #shape: SectionShape;
  readonly #sectors = new Map<number, Sector>();
  /** Per border side that begins a bevelled chain: the points from its own patch to the other. */
  readonly #curves = new Map<number, number[]>();
  /** By two neighbours on the end of a strip: points between them that faces beyond need. */
  readonly #crossings = new Map<string, number[]>();

  constructor(surface: FlatPatches, isBevelled: Uint8Array, cutVertices: ReadonlySet<number>, shape: SectionShape) {
    this.#surface = surface;
    this.#isBevelled = isBevelled;
    this.#cutVertices = cutVertices;
    this.#shape = shape;
    this.isTouched = new Uint8Array(surface.patchAmount);
    const starts: number[] = [];
    for (let side = 0; side < surface.edges.length; side++) {
      if (surface.edges[side] < 0 || !surface.isBorder(side)) continue;
      const isChainStart = this.#isBevelledSide(side) && !this.#isPassed(side);
      if (isChainStart) starts.push(side);
      if (isChainStart || cutVertices.has(surface.start(side))) this.#moveCorners(side);
    }
    for (const side of starts) this.#moveCorners(surface.borderAfter(this.#chainEnd(side)));
    for (const side of starts) this.#addStrip(side);
  }

  /** The new borders of a touched patch, given its border sides. */
  outlinesOf(borderSides: readonly number[]): number[][] {
    const done = new Set<number>();
    const outlines: number[][] = [];
    for (const first of borderSides) {
      if (done.has(first) || this.#isPassed(first)) continue;
      const outline: { point: number }[] = [];
      for (let side = first; !done.has(side); ) {
        done.add(side);
        for (const point of this.#pointsOf(side)) outline.push({ point });
        const last = this.#chainEnd(side);
        for (const point of this.#pointsAlong(side, last)) outline.push({ point });
        side = this.#surface.borderAfter(last);
      }
      const points = withoutSpurs(outline, true).map(({ point }) => point);
      if (points.length > 2) outlines.push(points);
    }
    return outlines;
  }

  #isBevelledSide = (side: number): boolean => this.#isBevelled[this.#surface.edges[side]] === 1;

  /** True where a border runs straight on between the same two patches: such a vertex limits nothing. */
  #isPassed(side: number): boolean {
    const surface = this.#surface;
    const before = surface.borderBefore(side);
    if (this.#isBevelledSide(before) !== this.#isBevelledSide(side)) return false;
    if (surface.isTangled[surface.edges[before]] || surface.isTangled[surface.edges[side]]) return false;
    if (this.#cutVertices.has(surface.start(side)) || !surface.runsStraightOn(before, side)) return false;
    const [across, twin] = [surface.twins[before], surface.twins[side]];
    return across < 0 || twin < 0 ? across === twin : surface.borderBefore(across) === twin;
  }

  #chainEnd(side: number): number {
    let last = side;
    for (let after = this.#surface.borderAfter(last); after !== side && this.#isPassed(after); ) {
      last = after;
      after = this.#surface.borderAfter(last);
    }
    return last;
  }

  #chainStart(side: number): number {
    let first = side;
    while (this.#isPassed(first)) {
      first = this.#surface.borderBefore(first);
      if (first === side) break;
    }
    return first;
  }

  #pointsOf(side: number): number[] {
    return this.#sectors.get(side)?.points ?? [this.points.still(this.#surface.start(side))];
  }

  /** The ends of bevels that run out on this side of a plain border, and old vertices where nothing has changed. */
  #pointsAlong(side: number, last: number): number[] {
    const surface = this.#surface;
    if (this.#isBevelledSide(side)) return [];
    const [from, to] = [this.#pointsOf(side).at(-1) ?? 0, this.#pointsOf(surface.borderAfter(last))[0]];
    const twin = surface.twins[side];
    const across = twin < 0 ? from : this.#pointsOf(surface.borderAfter(twin))[0];
    const acrossEnd = twin < 0 ? to : (this.#pointsOf(surface.twins[last]).at(-1) ?? to);
    if ([from, to, across, acrossEnd].every(this.points.isStill)) {
      const passed: number[] = [];
      for (let at = side; at !== last; ) {
        at = surface.borderAfter(at);
        passed.push(this.points.still(surface.start(at)));
      }
      return passed;
    }
    const isFarther = (one: number, other: number) =>
      this.points.ways[one].lengthSq() > this.points.ways[other].lengthSq();
    return [...(isFarther(across, from) ? [across] : []), ...(isFarther(acrossEnd, to) ? [acrossEnd] : [])];
  }

  /** The directions from the corner along the border that begins there, along the one that ends there, and the normal. */
  #frameOf(side: number) {
    const surface = this.#surface;
    const corner = new Vector3().fromArray(surface.vertices, surface.start(side) * 3);
    const toward = (vertex: number) =>
      new Vector3()
        .fromArray(surface.vertices, vertex * 3)
        .sub(corner)
        .normalize();
    const normal = new Vector3().fromArray(surface.normals, surface.patchOf(side) * 3);
    const out = toward(surface.end(this.#chainEnd(side)));
    const back = toward(surface.start(this.#chainStart(surface.borderBefore(side))));
    return { normal, out, back };
  }

  #moveSector(side: number): number[] {
    const surface = this.#surface;
    const vertex = surface.start(side);
    const before = surface.borderBefore(side);
    const [isOut, isIn] = [this.#isBevelledSide(side), this.#isBevelledSide(before)];
    const isFixed = (border: number) => surface.isTangled[surface.edges[border]] === 1;
    const point = (way: Vector3) => this.points.add(vertex, way);
    if (!isOut && !isIn) {
      if (!this.#cutVertices.has(vertex)) return [this.points.still(vertex)];
      const { out, back } = this.#frameOf(side);
      return [isFixed(before) ? new Vector3() : back, isFixed(side) ? new Vector3() : out].map(point);
    }
    const { normal, out, back } = this.#frameOf(side);
    const intoFromOut = new Vector3().crossVectors(normal, out).normalize();
    const intoFromIn = new Vector3().crossVectors(back, normal).normalize();
    if (isOut && isIn) {
      const spread = 1 + intoFromOut.dot(intoFromIn);
      // Round a slit a mitre would run away; in a tip it stays inside the face, however narrow that is.
      const least = intoFromOut.dot(back) > 0 ? NARROWEST_TIP : IN_PLANE;
      return [point(spread > least ? intoFromOut.add(intoFromIn).divideScalar(spread) : intoFromOut)];
    }
    const [plain, plainSide, into] = isOut ? [back, before, intoFromOut] : [out, side, intoFromIn];
    const reach = plain.dot(into);
    const runsOut = reach > 0 && out.dot(back) > WIDEST_EXIT && !isFixed(plainSide);
    if (runsOut) return [point(plain.divideScalar(reach))];
    const step = [this.points.still(vertex), point(into)];
    return isOut ? step : step.reverse();
  }

  /** All sectors round one vertex, each followed by the one beyond the border that ends there. */
  #listFan(side: number): { fan: number[]; isClosed: boolean } {
    const surface = this.#surface;
    let first = side;
    while (surface.twins[first] >= 0) {
      first = surface.borderAfter(surface.twins[first]);
      if (first === side) break;
    }
    const fan = [first];
    for (let next = surface.twins[surface.borderBefore(first)]; next >= 0 && next !== first; ) {
      fan.push(next);
      next = surface.twins[surface.borderBefore(next)];
    }
    return { fan, isClosed: surface.twins[first] >= 0 };
  }

  #moveCorners(start: number): void {
    if (this.#sectors.has(start)) return;
    const surface = this.#surface;
    const { fan, isClosed } = this.#listFan(start);
    const sectors = fan.map((side): Sector => ({ side, points: this.#moveSector(side) }));
    for (const sector of sectors) this.#sectors.set(sector.side, sector);
    this.#joinSteps(sectors);
    this.#drawCurves(sectors);
    const loop = this.#traceGap(sectors);
    const ends = [fan[0], surface.borderBefore(fan[fan.length - 1])];
    if (!isClosed && ends.some((side) => surface.isTangled[surface.edges[side]])) {
      loop.push({ point: this.points.still(surface.start(start)), isCorner: true, sector: undefined });
    }
    const across = isClosed ? this.#findFacesAcross(sectors, loop) : [];
    if (across.length > 0) {
      const [first, last] = [across[0], across[across.length - 1]].map((one) =>
        loop.findIndex(({ sector }) => sector === one),
      );
      const path = first <= last ? [...loop.slice(last + 1), ...loop.slice(0, first)] : loop.slice(last + 1, first);
      this.#cutAcross(
        across,
        withoutSpurs(path, false).map(({ point }) => point),
      );
    } else {
      const tips = isClosed ? this.#cutTips(sectors) : undefined;
      const gap = withoutSpurs(
        loop.filter(({ sector }) => !sector || !tips?.has(sector)),
        true,
      );
      if (gap.length > 2) {
        const side = fan.find((one) => this.#isBevelledSide(one)) ?? start;
        this.corners.push({
          loop: gap.map(({ point }) => point),
          isCorner: gap.map(({ isCorner }) => isCorner),
          side,
        });
      }
    }
    this.#markTouched(sectors);
  }

  /** A bevel that ends in a step begins where the plain border beside it begins now. */
  #joinSteps(sectors: readonly Sector[]): void {
    for (const [at, { points }] of sectors.entries()) {
      if (points.length < 2) continue;
      const before = sectors[(at + sectors.length - 1) % sectors.length];
      const after = sectors[(at + 1) % sectors.length];
      if (this.points.isStill(points[0]) && after.points.length === 1) points[0] = after.points[0];
      if (this.points.isStill(points[1]) && before.points.length === 1) points[1] = before.points[0];
    }
  }

  /** A patch that only touches a bevelled rim loses its tip, between the places where its neighbours begin now. */
  #cutTips(sectors: readonly Sector[]): Set<Sector> {
    if (sectors.filter(({ side }) => this.#isBevelledSide(side)).length < 2) return new Set();
    const isStill = ({ points }: Sector) => points.length === 1 && this.points.isStill(points[0]);
    const slides = ({ points }: Sector) => points.length === 1 && !this.points.isStill(points[0]);
    const isTip = (sector: Sector, at: number) => {
      if (!isStill(sector) || !slides(sectors.at(at - 1) ?? sector)) return false;
      const { normal, out, back } = this.#frameOf(sector.side);
      return slides(sectors[(at + 1) % sectors.length]) && normal.cross(out).dot(back) > 0;
    };
    const tips = new Set(sectors.filter(isTip));
    for (const [at, sector] of sectors.entries()) {
      const [before, after] = [sectors.at(at - 1), sectors[(at + 1) % sectors.length]];
      if (before && tips.has(sector)) sector.points = [after.points[0], before.points[0]];
    }
    return tips;
  }

  #traceGap(sectors: readonly Sector[]) {
    const loop: { point: number; isCorner: boolean; sector: Sector | undefined }[] = [];
    for (const [at, sector] of sectors.entries()) {
      for (const point of [...sector.points].reverse()) loop.push({ point, isCorner: true, sector });
      const next = sectors[(at + 1) % sectors.length];
      const curve = this.#surface.twins[next.side] >= 0 ? this.#curves.get(next.side) : undefined;
      // The curve leads from the next sector to this one.
      for (const point of curve?.slice(1, -1).reverse() ?? []) loop.push({ point, isCorner: false, sector: undefined });
    }
    return loop;
  }

  /** A bevel that ends before a flat face is cut out of it. Parts of different slots follow each other round the vertex. */
  #findFacesAcross(sectors: readonly Sector[], loop: readonly { point: number }[]): Sector[] {
    const normal = new Vector3();
    const isAcross = ({ side, points }: Sector) => {
      if (points.length !== 1 || !this.points.isStill(points[0])) return false;
      normal.fromArray(this.#surface.normals, this.#surface.patchOf(side) * 3);
      return loop.every(({ point }) => Math.abs(this.points.ways[point].dot(normal)) < IN_PLANE);
    };
    const amount = sectors.length;
    const starts = sectors.filter((sector, at) => isAcross(sector) && !isAcross(sectors[(at + amount - 1) % amount]));
    if (starts.length !== 1) return [];
    const first = sectors.indexOf(starts[0]);
    const turned = [...sectors.slice(first), ...sectors.slice(0, first)];
    const end = turned.findIndex((sector) => !isAcross(sector));
    return end < 0 ? [] : turned.slice(0, end);
  }

  /** Gives each of the faces its part of the path; where it crosses a border between them, the strip gets a point. */
  #cutAcross(across: readonly Sector[], path: readonly number[]): void {
    let rest = [...path];
    for (let at = across.length - 1; at > 0; at--) {
      const { out, normal } = this.#frameOf(across[at].side);
      const sideOf = (point: number) => new Vector3().crossVectors(out, this.points.ways[point]).dot(normal);
      const next = rest.findIndex(
        (point, place) =>
          place > 0 && sideOf(rest[place - 1]) * sideOf(point) <= 0 && this.points.ways[point].dot(out) > 0,
      );
      if (next < 0) continue;
      const [before, after] = [rest[next - 1], rest[next]];
      const [from, to] = [Math.abs(sideOf(before)), Math.abs(sideOf(after))];
      const way = new Vector3().lerpVectors(this.points.ways[before], this.points.ways[after], from / (from + to || 1));
      const crossing = this.points.add(this.#surface.start(across[at].side), way);
      if (crossing !== before && crossing !== after) {
        this.#crossings.set(`${before} ${after}`, [...(this.#crossings.get(`${before} ${after}`) ?? []), crossing]);
      }
      across[at].points = crossing === before ? rest.slice(0, next) : [...rest.slice(0, next), crossing];
      rest = crossing === after ? rest.slice(next) : [crossing, ...rest.slice(next)];
    }
    across[0].points = rest;
  }

  /** Points that lie between two neighbours on the end of a strip. */
  #listCrossings(from: number, to: number): number[] {
    return this.#crossings.get(`${from} ${to}`) ?? [...(this.#crossings.get(`${to} ${from}`) ?? [])].reverse();
  }

  /** The ends of the strips. */
  #drawCurves(sectors: readonly Sector[]): void {
    const surface = this.#surface;
    const ends: StripEnd[] = [];
    for (const { side, points } of sectors) {
      const twin = surface.twins[side];
      if (!this.#isBevelledSide(side) || twin < 0) continue;
      const [first, second] = [points.at(-1) ?? 0, this.#pointsOf(surface.borderAfter(twin))[0]];
      ends.push({ side, first, second, section: this.#sectionAt(side) });
    }
    if (ends.length < BEVELS_OF_A_CORNER) shareSection(ends);
    const curves = ends.map((end) => this.#bendEnd(end, ends.length >= BEVELS_OF_A_CORNER));
    for (const [at, { side, first, second }] of ends.entries()) {
      // Where two strips join each other, both end on the mean of their curves.
      const joined = curves.filter((_, other) => ends[other].first === first && ends[other].second === second);
      const turned = curves.filter((_, other) => ends[other].first === second && ends[other].second === first);
      const all = [...joined, ...turned.map((curve) => [...curve].reverse())];
      const vertex = surface.start(side);
      const mean = (step: number) =>
        all.reduce((sum, curve) => sum.add(curve[step]), new Vector3()).divideScalar(all.length);
      this.#curves.set(
        side,
        curves[at].map((_, step) => this.points.add(vertex, mean(step))),
      );
    }
  }

  /** Square to the edge where a curved corner carries on; else the end leans towards the vertex. */
  #bendEnd({ side, first, second, section }: StripEnd, isSquare: boolean): Vector3[] {
    const [one, other] = [this.points.ways[first], this.points.ways[second]];
    const { out } = this.#frameOf(side);
    const [oneAhead, otherAhead] = [one.dot(out), other.dot(out)];
    return section.map(([toOne, toOther]) => {
      const way = new Vector3().addScaledVector(one, toOne).addScaledVector(other, toOther);
      const ahead = oneAhead + ((otherAhead - oneAhead) * (1 + toOther - toOne)) / 2;
      return isSquare ? way.addScaledVector(out, ahead - toOne * oneAhead - toOther * otherAhead) : way;
    });
  }

  #sectionAt(side: number): Section {
    const surface = this.#surface;
    const { out } = this.#frameOf(side);
    const [one, other] = [side, surface.twins[side]].map((each) =>
      new Vector3().fromArray(surface.normals, surface.patchOf(each) * 3),
    );
    const intoOne = one.cross(out).normalize();
    const intoOther = out.cross(other).normalize();
    return makeSection(intoOne.dot(intoOther), this.#shape);
  }

  #addStrip(side: number): void {
    const surface = this.#surface;
    const twin = surface.twins[this.#chainEnd(side)];
    // Each strip is met from both sides.
    if (twin < 0 || side > twin) return;
    const near = this.#curves.get(side);
    const far = this.#curves.get(twin);
    if (!near || !far) return;
    const last = far.length - 1;
    const rows = near
      .slice(1)
      .map((point, row) => [
        far[last - row],
        near[row],
        ...this.#listCrossings(near[row], point),
        point,
        far[last - row - 1],
        ...this.#listCrossings(far[last - row - 1], far[last - row]),
      ]);
    this.strips.push({ rows, side });
  }

  #markTouched(sectors: readonly Sector[]): void {
    const surface = this.#surface;
    for (const [at, { side, points }] of sectors.entries()) {
      if (points.length > 1 || !this.points.isStill(points[0])) this.isTouched[surface.patchOf(side)] = 1;
      const next = sectors[(at + 1) % sectors.length];
      if (surface.twins[next.side] < 0 || points[0] === next.points.at(-1)) continue;
      this.isTouched[surface.patchOf(side)] = this.isTouched[surface.patchOf(next.side)] = 1;
    }
  }
}
