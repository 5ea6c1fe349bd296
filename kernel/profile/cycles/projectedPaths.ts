import { Vector3 } from 'three';
import { THREEkv } from '../../base/namespace';
import { publish } from '../../base/utilities';
import type { Geometry, Ids, ProfileGeometry } from '../../geometry/contracts';
import { IntersectionPlane } from '../../geometry/intersectionPlane';
import { readVertex } from '../../geometry/meshElements';
import type { PathRecord } from '../coplanarPaths';
import { PlanarGraph } from '../fill/planarGraph';
import { nestLoops } from '../outlines/contourRelations';
import { PATH_SCALE } from '../outlines/paths';
import { flatten } from '../planes/planeFrames';
import '../utilities';

/** In the units of paths. */
const MERGE_TOLERANCE = 0.01;

/** The cycles and chains that some edges form when they are seen along a plane's normal. */
export async function findCoplanarPaths(
  profile: ProfileGeometry,
  plane: IntersectionPlane,
  selectedEdges: ReadonlySet<number>,
): Promise<PathRecord[]> {
  const planar = new PlanarGraph(profile, plane, PATH_SCALE, MERGE_TOLERANCE);
  for (const id of Uint32Array.from(selectedEdges).sort())
    planar.join(profile.getEdges()[id].a, profile.getEdges()[id].b);
  return planar.graph
    .extractPrimitives()
    .filter(({ type }) => type !== 'isolatedVertex')
    .map(({ type, vertexIndices }) => ({
      ids: vertexIndices.map((vertex) => planar.graphToProfileVertex[vertex]),
      closed: type === 'minimalCycle',
    }));
}

/** For each loop, written as its length and then its vertex ids: true for an outer contour, false for a hole. */
export function generatePathOrders(geometry: Geometry, flatPaths: Ids, normal: Vector3): boolean[] {
  const loops: number[][] = [];
  for (let at = 0; at < flatPaths.length; at += flatPaths[at] + 1) {
    loops.push(Array.from({ length: flatPaths[at] }, (_, place) => flatPaths[at + 1 + place]));
  }
  const plane = new IntersectionPlane(false).setFromPointAndNormal(new Vector3(), normal);
  const regions = nestLoops(loops, (vertex) => flatten(readVertex(geometry, vertex), plane), false);
  const outlines = new Set(regions.map(([outline]) => outline));
  return loops.map((loop) => outlines.has(loop));
}

const functions = { findCoplanarPaths, generatePathOrders };

declare module '../utilities' {
  interface PolygonUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.PolygonUtils, functions);
