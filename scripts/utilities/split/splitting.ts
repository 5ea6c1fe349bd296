import { Matrix3, Vector3 } from 'three';
import { arePointsInLine } from '../../../kernel/drawing/drawingPlane';
import type { Mesh, Profile, SceneObject } from '../../../kernel/geometry/contracts';
import { IntersectionPlane } from '../../../kernel/geometry/intersectionPlane';
import { endsOfEdge, placeInScene } from '../../../kernel/geometry/meshElements';
import { copyFacesBasedOnIndices } from '../../../kernel/mesh/parts/faceSubsets';
import { liesInPlane } from '../../../kernel/profile/coplanarPaths';
import { findLoopRegion } from '../../../kernel/region/loopRegion';
import { copyLines, copyPolygons, copyWithoutFaces, copyWithoutLines } from '../../../kernel/region/subsets';
import { Services } from '../../core/services';
import { giveLines, makeSketchOf, makeSolidOf, reduceSolidTo } from '../../edit/regionObjects';
import type { RegionSelectionIds } from '../../history/capturedValues';
import type { UndoRedoOperation } from '../../history/undoRedoOperation';

const LEAST_SLOPE = 1e-3;

const nameOf = (type: 'mesh' | 'profile') => Services.objectInitializationService.generateObjectNameByType(type);

async function addPiece(piece: SceneObject, operation: UndoRedoOperation): Promise<void> {
  const { threejsService: scene } = Services;
  const options = { skipUndo: true, skipSnap: true, forceSceneUpdateNotification: true };
  await scene.addToScene(piece, options);
  operation.objectAdded(piece, true);
  scene.selectObject(piece);
  scene.leaveOnlyLastSelected();
}

/** The picked lines become a sketch of their own. */
export async function splitSketch(
  profile: Profile,
  { edges = [], splines = [], arcs = [] }: RegionSelectionIds,
  operation: UndoRedoOperation,
): Promise<void> {
  const ids = [edges, splines, arcs] as const;
  const piece = Object.assign(makeSketchOf(copyLines(profile.geometry, ids), profile), { name: nameOf('profile') });
  giveLines(profile, copyWithoutLines(profile.geometry, ids));
  await addPiece(piece, operation);
}

export async function splitFaces(mesh: Mesh, faces: readonly number[], operation: UndoRedoOperation): Promise<void> {
  const piece = await makeSolidOf(copyFacesBasedOnIndices(mesh, faces), mesh);
  piece.name = nameOf('mesh');
  await reduceSolidTo(mesh, copyWithoutFaces(mesh, faces));
  await addPiece(piece, operation);
}

export async function splitPolygons(mesh: Mesh, polygons: readonly number[], operation: UndoRedoOperation) {
  const piece = await makeSolidOf(copyPolygons(mesh, polygons), mesh);
  piece.name = nameOf('mesh');
  await reduceSolidTo(mesh, copyWithoutFaces(mesh, mesh.geometry.facesFromPolygons(polygons)));
  await addPiece(piece, operation);
}

/** The sum of the vertex normals, in the scene. */
function findOutward({ geometry, matrixWorld }: Mesh, vertices: readonly number[]): Vector3 {
  const normals = geometry.getVertexNormals();
  const toScene = new Matrix3().getNormalMatrix(matrixWorld);
  const sum = new Vector3();
  for (const vertex of vertices) sum.add(new Vector3().fromArray(normals, vertex * 3).applyNormalMatrix(toScene));
  return sum;
}

/** Through the ends of the edges; when they lie in no plane, through their middle and across their normals. */
export function fitPlane(mesh: Mesh, edges: readonly number[]): IntersectionPlane {
  const vertices = [...new Set(edges.flatMap((edge) => endsOfEdge(mesh.geometry, edge)))];
  const points = vertices.map((vertex) => placeInScene(mesh, vertex));
  const outward = findOutward(mesh, vertices);
  const plane = new IntersectionPlane(false);
  plane.setFromNeighborPoints(points[0], points);
  const isHeld = liesInPlane(points, plane);
  if (points.every((point) => arePointsInLine(points[0], points[1], point))) {
    // Many planes hold a straight row, and the one along the surface cuts nothing off.
    const across = points[1].clone().sub(points[0]).cross(outward).normalize();
    const isAlongSurface = !isHeld || Math.abs(across.dot(plane._normal)) < LEAST_SLOPE;
    if (isAlongSurface && across.lengthSq() > 0) return plane.setFromPointAndNormal(points[0], across);
  }
  if (isHeld) return plane;
  const middle = points.reduce((sum, point) => sum.add(point), new Vector3()).divideScalar(points.length);
  if (outward.lengthSq() > 0) return plane.setFromPointAndNormal(middle, outward.normalize());
  plane.setFromNeighborPoints(middle, points);
  return plane;
}

/** A loop gives the side that it bounds, other edges a plane that cuts the solid. False when nothing came off. */
export async function splitAtEdges(mesh: Mesh, edges: readonly number[], operation: UndoRedoOperation) {
  const region = findLoopRegion(mesh.geometry, edges);
  if (region) {
    await splitFaces(mesh, region, operation);
    return true;
  }
  const { contourFaceSplitService } = Services;
  return (await contourFaceSplitService.cutBasedOnPlanes(mesh, [fitPlane(mesh, edges)], operation, true, false)) > 0;
}
