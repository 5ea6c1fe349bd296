import type { Vector3 } from 'three';
import type { RegionListName } from '../../../kernel/tutorial/regionLists';

/** A value that the active step asks for, and whether the user has given it already. */
export interface ExpectedParameter {
  value: unknown;
  validated: boolean;
}

type ExpectedByName = Readonly<Record<string, ExpectedParameter>>;

/** Steps that choose objects list them by uuid under "selectedObjects". */
export type ExpectedParameters = ExpectedByName & { readonly selectedObjects?: ExpectedByName };

/** The seams of one object. */
interface SeamData {
  seamEdgeIds: readonly number[];
  seamEdgeMap: Readonly<Record<number, unknown>>;
}

/** By the uuid of the object. */
export type SeamStates = Readonly<Record<string, SeamData | undefined>>;

/** Per island its faces that are selected. */
export type IslandFaces = Readonly<Record<number, Readonly<Record<number, boolean>>>>;

/** What the player has worked out for the active step; every step begins with none. */
export interface Expectations {
  parameters?: ExpectedParameters;
  /** All that is to be selected in the end. */
  regions?: Record<RegionListName, ReadonlySet<number>>;
  /** In the world. */
  point?: Vector3;
  islandFaces?: IslandFaces;
  segmentOrder?: readonly string[];
}
