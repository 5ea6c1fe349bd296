import { Vector3 } from 'three';
import type { ParametricLoftSettings } from '../../kernel/base/loftRecords';
import type { Pin } from './matching';
import { Track } from './track';

type RailSettings = ParametricLoftSettings['rails'][number];

/** A curve across the outlines, with the distance along it at which each outline is met. */
export class Rail {
  readonly #track: Track;
  readonly #contacts: ({ onOutline: number; onRail: number } | undefined)[];

  constructor({ curves, map }: RailSettings, outlines: readonly Track[]) {
    this.#track = new Track(curves);
    this.#contacts = map.map(([contact], outline) => {
      if (!contact) return undefined;
      return {
        onOutline: outlines[outline].distanceOf(contact.profile),
        onRail: this.#track.distanceOf(contact.rail),
      };
    });
  }

  contactOn(outline: number): number | undefined {
    return this.#contacts[outline]?.onOutline;
  }

  spans(piece: number): boolean {
    return !!this.#contacts[piece] && !!this.#contacts[piece + 1];
  }

  /** At a share of the way between an outline and the next. */
  at(piece: number, share: number, out: Vector3): Vector3 {
    const [from, to] = [this.#contacts[piece]?.onRail ?? 0, this.#contacts[piece + 1]?.onRail ?? 0];
    return this.#track.at(from + (to - from) * share, out);
  }
}

/** What ties the next outline to this one: the share of this one's contact, and the distance on the next. */
export function listPins(rails: readonly Rail[], piece: number, shareOf: (distance: number) => number): Pin[] {
  return rails.flatMap((rail): Pin[] => {
    const [from, to] = [rail.contactOn(piece), rail.contactOn(piece + 1)];
    return from === undefined || to === undefined ? [] : [[shareOf(from), to]];
  });
}

/** How much of a rail's pull each column feels: all on its own, nothing at the next rail or the opposite side. */
function fade(shares: readonly number[], own: number, others: readonly number[], isClosed: boolean): number[] {
  const reachTo = (sign: 1 | -1) => {
    const ways = others.map((other) => (other - own) * sign).map((way) => (isClosed && way <= 0 ? way + 1 : way));
    return Math.min(...ways.filter((way) => way > 0), isClosed ? 1 : sign > 0 ? 1 - own : own);
  };
  const [ahead, behind] = [reachTo(1), reachTo(-1)];
  return shares.map((share) => {
    let way = share - own;
    if (isClosed && others.length === 0) return (1 + Math.cos(2 * Math.PI * way)) / 2;
    if (isClosed && way < 0) way += 1;
    if (way >= 0 && way < ahead) return (1 + Math.cos((Math.PI * way) / ahead)) / 2;
    const back = isClosed ? 1 - way : -way;
    return back > 0 && back < behind ? (1 + Math.cos((Math.PI * back) / behind)) / 2 : 0;
  });
}

export interface Pull {
  rail: Rail;
  /** The column that follows the rail. */
  column: number;
  weights: number[];
}

/** The rails between an outline and the next, as they pull the columns at the given shares. */
export function listPulls(
  rails: readonly Rail[],
  piece: number,
  shares: readonly number[],
  isClosed: boolean,
  shareOf: (distance: number) => number,
): Pull[] {
  const active = rails.filter((rail) => rail.spans(piece));
  const owns = active.map((rail) => shareOf(rail.contactOn(piece) ?? 0));
  const distance = (one: number, other: number) => {
    const way = Math.abs(one - other);
    return isClosed ? Math.min(way, 1 - way) : way;
  };
  return active.map((rail, at) => {
    const ways = shares.map((share) => distance(share, owns[at]));
    const column = ways.indexOf(Math.min(...ways));
    const others = owns.filter((_, other) => other !== at).filter((other) => distance(other, owns[at]) > 1e-6);
    return { rail, column, weights: fade(shares, shares[column], others, isClosed) };
  });
}

const target = new Vector3();

/** Moves one ring's columns after the rails. */
export function pullRing(ring: Float64Array, pulls: readonly Pull[], piece: number, share: number): void {
  const moves = pulls.map(({ rail, column }) => {
    const at = column * 3;
    return rail
      .at(piece, share, target)
      .clone()
      .sub(new Vector3(ring[at], ring[at + 1], ring[at + 2]));
  });
  for (const [index, { weights }] of pulls.entries()) {
    const { x, y, z } = moves[index];
    for (const [column, weight] of weights.entries()) {
      ring[column * 3] += weight * x;
      ring[column * 3 + 1] += weight * y;
      ring[column * 3 + 2] += weight * z;
    }
  }
}
