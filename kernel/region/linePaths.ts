/*
 * Gathers the chains that sketch lines belong to, and joins sets of lines. A set holds one list of
 * ids per kind of line, and the place in the set stands for the kind throughout.
 */
import type { ProfileGeometry } from '../geometry/contracts';
import { findPrimitivePath, type PrimitiveKind } from '../profile/primitivePaths';
import { LINE_KINDS, type LineIds, mapLineKinds } from './elements';

/** The unbranched chain of lines through one of them. */
export function findLinePath(profile: ProfileGeometry, kind: PrimitiveKind, id: number): LineIds {
  const path = mapLineKinds((): number[] => []);
  findPrimitivePath(profile, id, kind, ...path);
  return path;
}

/** Each chain that one of the lines belongs to, once. */
export function findLinePaths(profile: ProfileGeometry, lines: LineIds): LineIds[] {
  // An id counts only within its kind, so each kind has its own set.
  const taken = mapLineKinds(() => new Set<number>());
  const paths: LineIds[] = [];
  for (const [place, kind] of LINE_KINDS.entries()) {
    for (const id of lines[place]) {
      if (taken[place].has(id)) continue;
      const path = findLinePath(profile, kind, id);
      // Marking the whole chain keeps a second line of it from giving the same path again.
      for (const [at, ids] of path.entries()) for (const member of ids) taken[at].add(member);
      paths.push(path);
    }
  }
  return paths;
}

/**
 * Lists are joined kind by kind; an id that is in two sets appears twice.
 */
export const joinLines = (all: readonly LineIds[]): LineIds =>
  mapLineKinds((_, place) => all.flatMap((lines) => lines[place]));
