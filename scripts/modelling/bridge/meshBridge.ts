import { faceLikeNeighbours, joinPartOfNeighbour } from '../../../kernel/algorithms/bridge/facing';
import { paintLikeRims } from '../../../kernel/algorithms/bridge/rimColors';
import type { Geometry, Mesh as SceneMesh } from '../../../kernel/geometry/contracts';
import { rebuildFromTopology } from '../../../kernel/geometry/drawn/completion';
import { Mesh } from '../../../kernel/geometry/mesh';
import { fixNonManifoldFaces } from '../../../kernel/mesh/cutting/tJunctions';
import { mergeMeshes } from '../../../kernel/mesh/parts/merging';
import { centerObject } from '../../../kernel/mesh/placement/baking';
import { measureVolume } from '../../../kernel/mesh/volume';
import { copyWithoutFaces, takeSlotArrays } from '../../../kernel/region/subsets';
import { Services } from '../../core/services';
import type { RegionSelectionIds } from '../../history/capturedValues';
import { asMesh, copyWhole } from '../../selection/cutting/solidCuts';
import type { WorkProgress } from '../../tools/longWork';
import { regroup } from '../csg/groupParts';

/** Of a solid's volume: less is what rounding leaves. */
const LEAST_SHARE = 1e-6;

interface MeshBridgeSettings {
  linear: boolean;
  addAsGroup: boolean;
  removeInnerFaces: boolean;
}

/** The picked faces, when they are some of the solid's but not all: a bridge can open the solid there. */
export function findInnerFaces({ geometry }: SceneMesh, region: RegionSelectionIds | undefined): number[] {
  const polygons = new Set(region?.polygons ?? []);
  const faces = new Set(region?.faces ?? []);
  const owners = geometry.getFacePolygonsAndGroups();
  for (let face = 0; polygons.size > 0 && owners && face < geometry.getFaceAmount(); face++)
    if (polygons.has(owners[face * 2])) faces.add(face);
  return faces.size < geometry.getFaceAmount() ? [...faces] : [];
}

/** A copy of the solid with the bridge in it. The bridge comes in the scene's coordinates and is used up. */
export async function mergeBridge(
  mesh: SceneMesh,
  bridge: Geometry,
  innerFaces: readonly number[],
  { linear, addAsGroup, removeInnerFaces }: MeshBridgeSettings,
  progress: WorkProgress,
): Promise<Mesh> {
  const isOpened = innerFaces.length > 0 && (!addAsGroup || removeInnerFaces);
  const base = asMesh(isOpened ? copyWithoutFaces(mesh, innerFaces) : await copyWhole(mesh)) as Mesh;
  base.name = mesh.name;
  base.position.copy(mesh.position);
  paintLikeRims(bridge, mesh);
  const part = new Mesh(bridge as Mesh['geometry'], []);
  part.name = 'bridge';
  if (addAsGroup) {
    const whole = await regroup([base, part]);
    centerObject(whole);
    return whole;
  }
  const vertices = bridge.getVertices();
  const shift = mesh.position.toArray();
  for (let at = 0; at < vertices.length; at++) vertices[at] -= shift[at % 3];
  const { geometry } = base;
  const firstOfBridge = geometry.getFaceAmount();
  await mergeMeshes(base, [part], true, progress);
  faceLikeNeighbours(geometry, firstOfBridge);
  joinPartOfNeighbour(geometry, firstOfBridge);
  if (!linear) {
    // The solid's faces lack the points that a smooth bridge has on its rims.
    await rebuildFromTopology(geometry, base.getMaterialParameters());
    geometry.initEdgeTypes();
    geometry._vertexData.initVertexRings();
    await fixNonManifoldFaces(geometry, [], null, progress);
  }
  await rebuildFromTopology(geometry, base.getMaterialParameters());
  Services.materialService.populateMaterialsFromMaterialData(base);
  return base;
}

/** A tunnel as wide as the solid, or through a hollow one, leaves walls with nothing between them. */
export function isUsedUp(solid: SceneMesh, bridged: Mesh): boolean {
  const volume = solid.geometry.isManifold() ? measureVolume(solid.geometry) : 0;
  return volume > 0 && measureVolume(bridged.geometry) < LEAST_SHARE * volume;
}

/** An outline that was turned may no longer lie on the rim of its opening. */
export const hasGap = (solid: SceneMesh, bridged: Mesh): boolean =>
  solid.geometry.isManifold() && !bridged.geometry.isManifold();

/** Puts the bridged copy in the place of the solid. */
export function takeBridged(mesh: SceneMesh, bridged: Mesh): void {
  mesh.geometry = bridged.geometry;
  takeSlotArrays(mesh, {
    materialMaps: bridged.getMaterialMaps(),
    materialColors: bridged.getMaterialColors(),
    materialParameters: bridged.getMaterialParameters(),
  });
  mesh.position.copy(bridged.position);
  mesh.updateMatrixWorld();
  Services.materialService.populateMaterialsFromMaterialData(mesh);
}
