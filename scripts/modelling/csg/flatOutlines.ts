import { Vector3 } from 'three';
import type { BooleanOperation } from '../../../kernel/base/solids/booleans';
import { makeAxesExact } from '../../../kernel/drawing/drawingPlane';
import type { Mesh as SceneMesh } from '../../../kernel/geometry/contracts';
import { IntersectionPlane } from '../../../kernel/geometry/intersectionPlane';
import { Mesh } from '../../../kernel/geometry/mesh';
import { readVertex } from '../../../kernel/geometry/meshElements';
import { extrudeSurfaceFromPlanePaths } from '../../../kernel/mesh/paths/pathExtrusion';
import { findNonManifoldEdgePaths } from '../../../kernel/profile/borders/meshBorders';
import { intersectPaths, mergePaths, simplifyPaths, subtractPaths } from '../../../kernel/profile/outlines/clip';
import { processContourHoleRelations } from '../../../kernel/profile/outlines/contourRelations';
import { type PathSet, toPathPoint } from '../../../kernel/profile/outlines/paths';
import { finishMesh } from './resultMeshes';

/** An operation that is not named here leaves the subject as it is. */
const CLIPPINGS: Partial<Record<BooleanOperation, (subject: PathSet, operand: PathSet) => void>> = {
  UNION: mergePaths,
  INTERSECTION: intersectPaths,
  A_MINUS_B: subtractPaths,
};

/** The outlines of a flat surface in the coordinates of the scene, each point once. */
function findBorders(mesh: SceneMesh): Vector3[][] {
  mesh.updateMatrix();
  return findNonManifoldEdgePaths(mesh.geometry).map((path) =>
    (path[0] === path.at(-1) ? path.slice(0, -1) : path).map((id) =>
      readVertex(mesh.geometry, id).applyMatrix4(mesh.matrix),
    ),
  );
}

/** The plane of a flat mesh; it looks the way the faces do, and so will the result. */
export function findPlane(mesh: SceneMesh): IntersectionPlane {
  const points = findBorders(mesh).flat();
  const plane = new IntersectionPlane(false);
  plane.setFromNeighborPoints(points[0], points);
  const normals = mesh.geometry.getFaceNormals();
  const [facing, normal] = [new Vector3(), new Vector3()];
  for (let at = 0; at < normals.length; at += 3) facing.add(normal.fromArray(normals, at));
  if (plane._normal.dot(facing.transformDirection(mesh.matrix)) < 0) plane.negate();
  makeAxesExact(plane);
  return plane;
}

export const toOutline = (mesh: SceneMesh, plane: IntersectionPlane): PathSet =>
  findBorders(mesh).map((border) =>
    border.map((point) => {
      const { x, y } = plane.projectPoint(point);
      return toPathPoint(x, y);
    }),
  );

export function combineOutlines(subject: PathSet, operand: PathSet, operation: BooleanOperation): PathSet {
  const paths = [...subject];
  CLIPPINGS[operation]?.(paths, operand);
  return simplifyPaths(paths);
}

/** Nothing for outlines that enclose nothing. */
export async function toSurface(paths: PathSet, plane: IntersectionPlane): Promise<Mesh | undefined> {
  const geometry = extrudeSurfaceFromPlanePaths(paths, processContourHoleRelations(paths), plane);
  return geometry.getFaceAmount() > 0 ? finishMesh(new Mesh(geometry, [])) : undefined;
}
