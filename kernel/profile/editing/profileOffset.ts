import type { Vector3 } from 'three';
import { THREEkv } from '../../base/namespace';
import { type LongOperation, nextTurn, runInSlices } from '../../base/slices';
import { publish } from '../../base/utilities';
import type { ProfileGeometry } from '../../geometry/contracts';
import { cellsPerUnit, copyParts, ProfileBuilder } from '../profileBuilder';
import { layWall, listWallPaths, type WallOptions, type WallPath } from './profileWalls';
import '../utilities';

export interface OffsetOptions extends WallOptions {
  /** Joins the ends of an open path to those of its copy. */
  addConnections?: boolean;
}

const SLICE = 1000;

/** The points of both lines take turns. */
function addPairs(builder: ProfileBuilder, [base, copy]: Vector3[][], path: WallPath, hasConnections = false): void {
  const { isClosed, group } = path;
  const pairs = base.map((point, at) => [builder.weld(point), builder.weld(copy[at])]);
  for (let at = 0; at < (isClosed ? pairs.length : pairs.length - 1); at++) {
    for (const side of [0, 1]) builder.join(pairs[at][side], pairs[(at + 1) % pairs.length][side], group);
  }
  if (isClosed || !hasConnections) return;
  for (const [start, end] of [pairs[0], pairs[pairs.length - 1]]) builder.join(start, end, group);
}

function addBand(builder: ProfileBuilder, [base, copy]: Vector3[][], group: number, hasConnections = false): void {
  const [start, end, startCopy, endCopy] = [...base, ...copy].map((point) => builder.weld(point));
  builder.join(start, end, group);
  if (hasConnections) builder.join(end, endCopy, group);
  builder.join(endCopy, startCopy, group);
  if (hasConnections) builder.join(startCopy, start, group);
}

function addLoop(builder: ProfileBuilder, points: readonly Vector3[], group: number): void {
  const ids = points.map((point) => builder.weld(point));
  for (const [at, id] of ids.entries()) builder.join(id, ids[(at + 1) % ids.length], group);
}

function addWall(builder: ProfileBuilder, path: WallPath, options: OffsetOptions): void {
  const { points, group } = path;
  const { lines, isTrimmed } = layWall(path, options);
  if (isTrimmed) for (const loop of lines.flat()) addLoop(builder, loop, group);
  else if (points.length === 2) addBand(builder, lines.flat(), group, options.addConnections);
  else addPairs(builder, lines.flat(), path, options.addConnections);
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
  const paths = listWallPaths(profile);
  const addSlice = (from: number, to: number) => {
    for (const path of paths.slice(from, to)) addWall(builder, path, options);
  };
  await runInSlices(paths.length, SLICE, addSlice, operation);
  await nextTurn();
  return operation.aborting ? 0 : copyParts(profile, builder.geometry);
}

const functions = { offsetProfile };

declare module '../utilities' {
  interface ProfileGeometryUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.ProfileGeometryUtils, functions);
