/*
 * Decides whether a rail fits a stack of outlines. `findContacts` compares every outline point
 * with every rail point and records the touching pairs as places, and `canRailBeUsed` judges those
 * places along the rail. The contacts must be listed in the order in which the loft passes through
 * the outlines.
 */
import type { LoftCurve, LoftPoint, ProfileRailContact } from '../../base/loftRecords';
import type { ProfilePathIds } from './loftCurves';

/**
 * Indexes of a curve in its list and of a point within that curve.
 */
type Place = readonly [curve: number, point: number];

/** Squared. */
const TOUCHING = 0.001;

/**
 * No root is taken, so the limit of 0.001 amounts to a distance of about 0.032.
 */
const distanceSquared = (one: LoftPoint, other: LoftPoint) =>
  (one.x - other.x) ** 2 + (one.y - other.y) ** 2 + (one.z - other.z) ** 2;

const placesOf = (curves: readonly LoftCurve[]) =>
  curves.flatMap(({ vertices }, curve) =>
    vertices.map((point, at): { point: LoftPoint; place: [number, number] } => ({ point, place: [curve, at] })),
  );

/** Where the points of an outline and those of a rail touch. */
export const findContacts = (outline: readonly LoftCurve[], rail: readonly LoftCurve[]): ProfileRailContact[] =>
  placesOf(outline).flatMap((ofProfile) =>
    placesOf(rail)
      .filter((ofRail) => distanceSquared(ofProfile.point, ofRail.point) < TOUCHING)
      .map((ofRail) => ({ profile: ofProfile.place, rail: ofRail.place })),
  );

/**
 * Orders places along the rail, the curve before the point: [0, 5] comes before [1, 0].
 */
const compare = (one: Place, other: Place) => one[0] - other[0] || one[1] - other[1];
const isSame = (one: Place, other: Place) => compare(one, other) === 0;

/** A rail meets each outline once, passes over none between two that it meets, and ends on the outermost. */
export function canRailBeUsed(rail: readonly LoftCurve[], contacts: readonly ProfileRailContact[][]): boolean {
  // Several outline points may touch the rail, as long as they all touch it at the same rail
  // point.
  if (contacts.some(([first, ...others]) => others.some((other) => !isSame(other.rail, first.rail)))) return false;
  const met = contacts.map(([first]) => first?.rail);
  if (met.some((place, at) => !place && met[at - 1] && met[at + 1])) return false;
  const places = met.filter((place) => place !== undefined);
  const [first, last] = [places[0], places.at(-1)];
  if (!first || !last) return false;
  const [start, end]: Place[] = [
    [0, 0],
    [rail.length - 1, rail[rail.length - 1].vertices.length - 1],
  ];
  // The rail may run from the first outline to the last or the other way.
  const isWhole = (isSame(first, start) && isSame(last, end)) || (isSame(first, end) && isSame(last, start));
  // Places must advance in one direction: [0, 0], [0, 4], [0, 2] gives the steps 1 and -1 and is
  // refused. Equal places give 0, which fits both directions.
  const steps = places.slice(1).map((place, at) => Math.sign(compare(place, places[at])));
  return isWhole && (steps.every((step) => step >= 0) || steps.every((step) => step <= 0));
}

/** One path for each of its elements. */
export const splitPath = ({ edgeIds, splineIds, arcIds }: ProfilePathIds): ProfilePathIds[] => [
  ...edgeIds.map((id) => ({ edgeIds: [id], splineIds: [], arcIds: [] })),
  ...splineIds.map((id) => ({ edgeIds: [], splineIds: [id], arcIds: [] })),
  ...arcIds.map((id) => ({ edgeIds: [], splineIds: [], arcIds: [id] })),
];
