import { THREEkv } from '../../base/namespace';
import { publish } from '../../base/utilities';
import type { FaceMap } from '../contracts';
import type { InstancedGeometry } from './instancedGeometry';

const DEFAULT_TOLERANCE = 1e-6;

/** The faces that share an edge, or two corners, with a face, in rising order. */
function neighborsOf(geometry: InstancedGeometry, faceId: number): number[] {
  const shared = new Map<number, number>();
  for (const vertex of geometry._faces[faceId].vertexIds) {
    for (const other of geometry._vertices[vertex]._faceIds) shared.set(other, (shared.get(other) ?? 0) + 1);
  }
  return [...shared]
    .filter(([other, corners]) => other !== faceId && corners > 1)
    .map(([other]) => other)
    .sort((one, other) => one - other);
}

/** The region around a face, in its part, whose faces all look the way it does. */
export function findAdjacentFacesInstanced(
  geometry: InstancedGeometry,
  start: number,
  tolerance = DEFAULT_TOLERANCE,
  excluded: FaceMap = {},
): number[] {
  const threshold = 1 - (tolerance || DEFAULT_TOLERANCE);
  const { _normal: normal, _groupId: group } = geometry._faces[start];
  const visited = new Set<number>();
  const region: number[] = [];
  const queue = [start];
  for (const id of queue) {
    const face = geometry._faces[id];
    if (visited.has(id) || excluded[id] || face._groupId !== group) continue;
    visited.add(id);
    if (id !== start && normal.dot(face._normal) <= threshold) continue;
    region.push(id);
    queue.push(...neighborsOf(geometry, id));
  }
  return region;
}

const functions = { findAdjacentFacesInstanced };

declare module '../../base/utilities' {
  interface FaceUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.FaceUtils, functions);
