import type { Vector3 } from 'three';
import { THREEkv } from '../../base/namespace';
import { type LongOperation, nextTurn, runInSlices } from '../../base/slices';
import { publish } from '../../base/utilities';
import type { ProfileGeometry } from '../../geometry/contracts';
import { cellsPerUnit, copyParts, ProfileBuilder } from '../profileBuilder';
import { DEFAULT_THICKNESS, listWalls, type ProfileWall, type WallOptions } from './profileWalls';
import '../utilities';

export interface OffsetOptions extends WallOptions {
  /** Joins the ends of an open path to those of its copy. */
  addConnections?: boolean;
}

const SLICE = 1000;

function addBand(builder: ProfileBuilder, points: readonly Vector3[], group: number, hasConnections = false): void {
  const [start, end, startCopy, endCopy] = points.map((point) => builder.weld(point));
  builder.join(start, end, group);
  if (hasConnections) builder.join(end, endCopy, group);
  builder.join(endCopy, startCopy, group);
  if (hasConnections) builder.join(startCopy, start, group);
}

function addWall(builder: ProfileBuilder, wall: ProfileWall, { thickness, addConnections }: OffsetOptions): void {
  const { points, isClosed, group } = wall.path;
  const [base, copy] = wall.lay(thickness ?? DEFAULT_THICKNESS);
  if (points.length === 2) {
    addBand(builder, [...base, ...copy], group, addConnections);
    return;
  }
  const pairs = base.map((point, at) => [builder.weld(point), builder.weld(copy[at])]);
  for (let at = 0; at < (isClosed ? pairs.length : pairs.length - 1); at++) {
    for (const side of [0, 1]) builder.join(pairs[at][side], pairs[(at + 1) % pairs.length][side], group);
  }
  if (isClosed || !addConnections) return;
  for (const [start, end] of [pairs[0], pairs[pairs.length - 1]]) builder.join(start, end, group);
}

/**
 * Gives every chain of a raw profile a second one beside it, inside a closed chain. The result is not drawn; 0 when
 * the operation was cancelled.
 */
export async function offsetProfile(
  profile: ProfileGeometry,
  options: OffsetOptions,
  operation: LongOperation,
): Promise<ProfileGeometry | 0> {
  const builder = new ProfileBuilder(cellsPerUnit(100));
  const walls = listWalls(profile, options);
  const addSlice = (from: number, to: number) => {
    for (const wall of walls.slice(from, to)) addWall(builder, wall, options);
  };
  await runInSlices(walls.length, SLICE, addSlice, operation);
  await nextTurn();
  return operation.aborting ? 0 : copyParts(profile, builder.geometry);
}

const functions = { offsetProfile };

declare module '../utilities' {
  interface ProfileGeometryUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.ProfileGeometryUtils, functions);
