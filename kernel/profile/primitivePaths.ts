import { THREEkv } from '../base/namespace';
import { publish } from '../base/utilities';
import type { ProfileGeometry, ProfileVertex } from '../geometry/contracts';
import './utilities';

export type PrimitiveKind = 'edge' | 'spline' | 'arc';

interface Primitive {
  kind: PrimitiveKind;
  id: number;
}

function endsOf(profile: ProfileGeometry, { kind, id }: Primitive): [first: number, last: number] {
  if (kind === 'edge') return [profile.getEdges()[id].a, profile.getEdges()[id].b];
  const { vertexIds } = kind === 'spline' ? profile.getSplines()[id] : profile.getArcs()[id];
  return [vertexIds[0], vertexIds[vertexIds.length - 1]];
}

/** What meets the given primitive at a vertex where exactly two meet. */
function otherAt({ edgeIds, splineIds, arcIds }: ProfileVertex, current: Primitive): Primitive | undefined {
  if (edgeIds.length + splineIds.length + arcIds.length !== 2) return undefined;
  const ofKind = (kind: PrimitiveKind, ids: number[]) => ids.map((id) => ({ kind, id }));
  return [...ofKind('edge', edgeIds), ...ofKind('spline', splineIds), ...ofKind('arc', arcIds)].find(
    ({ kind, id }) => kind !== current.kind || id !== current.id,
  );
}

/**
 * Fills the lists with the chain of edges, splines and arcs through one of them, each list in walking order. The chain
 * ends where lines branch, and enters no curve between its ends. The vertex rings must be current.
 */
export function findPrimitivePath(
  profile: ProfileGeometry,
  startId: number,
  startKind: PrimitiveKind,
  edgeIds: number[],
  splineIds: number[],
  arcIds: number[],
): void {
  const start = { kind: startKind, id: startId };
  const visited = { edge: new Set<number>(), spline: new Set<number>(), arc: new Set<number>() };
  visited[startKind].add(startId);

  const walkFrom = (firstVertex: number): Primitive[] => {
    const found: Primitive[] = [];
    for (let vertex = firstVertex; ; ) {
      const next = otherAt(profile.getVertices()[vertex], found.at(-1) ?? start);
      if (!next || visited[next.kind].has(next.id)) return found;
      const [first, last] = endsOf(profile, next);
      if (vertex !== first && vertex !== last) return found;
      visited[next.kind].add(next.id);
      found.push(next);
      vertex = vertex === first ? last : first;
    }
  };

  const [backward, forward] = endsOf(profile, start).map(walkFrom);
  const lists = { edge: edgeIds, spline: splineIds, arc: arcIds };
  for (const { kind, id } of [...backward.reverse(), start, ...forward]) lists[kind].push(id);
}

const functions = { findPrimitivePath };

declare module './utilities' {
  interface PathUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.PathUtils, functions);
