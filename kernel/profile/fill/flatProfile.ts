import { Vector3 } from 'three';
import { THREEkv } from '../../base/namespace';
import { type LongOperation, nextTurn, runInSlices } from '../../base/slices';
import { publish } from '../../base/utilities';
import { makeAxesExact } from '../../drawing/drawingPlane';
import type { Profile, ProfileGeometry } from '../../geometry/contracts';
import type { IntersectionPlane } from '../../geometry/intersectionPlane';
import { liesInPlane } from '../coplanarPaths';
import { getFilementsOutsidePolygons, removeInnerEdgesFromPaths } from '../outlines/clip';
import { type IntegerPath, PATH_SCALE, type PathSet, toPathPoint } from '../outlines/paths';
import { fitPlaneThrough } from '../planes/planeFrames';
import { placePathPoint } from '../planes/planeUtils';
import { cellsPerUnit, copyParts, ProfileBuilder } from '../profileBuilder';
import { createRawProfileGeometry } from '../rawProfile';
import { type EdgePlane, PlanarGraph } from './planarGraph';
import '../utilities';

/** In the coordinates of a plane. */
interface ProfilePaths {
  cycles: PathSet;
  filaments: PathSet;
  /** Of the drawing once it is cut where lines cross. */
  edgeAmount: number;
  vertexAmount: number;
}

/** How many fewer there are than before, and how many the cuts where lines cross had added first. */
export interface CleanUpResult {
  edgeDifference: number;
  vertexDifference: number;
  cutEdges: number;
  cutVertices: number;
}

const UNCHANGED: CleanUpResult = { edgeDifference: 0, vertexDifference: 0, cutEdges: 0, cutVertices: 0 };

const SLICE = 100;
const point = new Vector3();

/** True when all vertices lie in one plane. The given plane becomes the one that fits them, with all edges listed. */
export function checkIfCoplanar(profile: ProfileGeometry, plane: IntersectionPlane): boolean {
  const vertices = profile.getVertices();
  fitPlaneThrough(plane, vertices[0] ?? point.set(0, 0, 0), vertices);
  makeAxesExact(plane);
  Object.assign(plane, { _edgeIds: [...profile.getEdges().keys()] });
  return liesInPlane(vertices, plane);
}

/** The closed regions and loose chains that the plane's edges form; none when cancelled. */
export async function getPathsFromProfile(
  profile: ProfileGeometry,
  plane: EdgePlane,
  operation: LongOperation,
): Promise<ProfilePaths> {
  const planar = PlanarGraph.ofPlane(profile, plane, PATH_SCALE);
  const addEdges = (from: number, to: number) => planar.addCrossingEdges(plane._edgeIds.slice(from, to));
  await runInSlices(plane._edgeIds.length, SLICE, addEdges, operation);
  await nextTurn();
  const { edges, vertices } = planar.graph;
  const paths: ProfilePaths = { cycles: [], filaments: [], edgeAmount: edges.length, vertexAmount: vertices.length };
  if (operation.aborting) return paths;
  for (const { type, vertexIndices } of planar.graph.extractPrimitives()) {
    const path = vertexIndices.map((vertex) => toPathPoint(...planar.pointOf(vertex), 1));
    if (type === 'minimalCycle') paths.cycles.push(path);
    else if (type === 'filament') paths.filaments.push(path);
  }
  return paths;
}

function buildProfile(cycles: PathSet, filaments: PathSet, plane: IntersectionPlane): ProfileGeometry {
  const builder = new ProfileBuilder(cellsPerUnit(100));
  const addChain = (path: IntegerPath) => {
    const ids = path.map((corner) => builder.weld(placePathPoint(corner, plane, point)));
    for (let at = 1; at < ids.length; at++) builder.join(ids[at - 1], ids[at]);
  };
  for (const cycle of cycles) addChain([...cycle, cycle[0]]);
  for (const filament of filaments) addChain(filament);
  return builder.geometry;
}

function describeCleanUp(removeInner: boolean, removeLoose: boolean): string {
  if (!removeInner) return 'Removing Loose Edges';
  return removeLoose ? 'Removing Inner and Loose Edges' : 'Removing Inner Edges';
}

/**
 * Gives a flat sketch a new geometry of its regions and loose chains, which the caller draws. When it is cancelled or
 * nothing would be left, the sketch stays as it is.
 */
export async function cleanProfileGeometry(
  sketch: Pick<Profile, 'geometry'>,
  plane: IntersectionPlane,
  removeInner: boolean,
  removeLoose: boolean,
  operation: LongOperation,
): Promise<CleanUpResult> {
  const raw = createRawProfileGeometry(sketch.geometry);
  operation.updateInfiniteProgress?.(describeCleanUp(removeInner, removeLoose));
  const edgePlane = Object.assign(plane, { _edgeIds: [...raw.getEdges().keys()] });
  const found = await getPathsFromProfile(raw, edgePlane, operation);
  const cycles = removeInner ? removeInnerEdgesFromPaths(found.cycles) : found.cycles;
  const filaments = removeLoose ? [] : getFilementsOutsidePolygons(cycles, found.filaments);
  const cleaned = buildProfile(cycles, filaments, plane);
  if (operation.aborting || cleaned.getEdgeAmount() === 0) return { ...UNCHANGED };
  copyParts(raw, cleaned).setColor(sketch.geometry.getColor());
  sketch.geometry.dispose();
  sketch.geometry = cleaned;
  return {
    edgeDifference: raw.getEdgeAmount() - cleaned.getEdgeAmount(),
    vertexDifference: raw.getVertexAmount() - cleaned.getVertexAmount(),
    cutEdges: Math.max(0, found.edgeAmount - raw.getEdgeAmount()),
    cutVertices: Math.max(0, found.vertexAmount - raw.getVertexAmount()),
  };
}

const functions = { checkIfCoplanar, getPathsFromProfile, cleanProfileGeometry };

declare module '../utilities' {
  interface ProfileGeometryUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.ProfileGeometryUtils, functions);
