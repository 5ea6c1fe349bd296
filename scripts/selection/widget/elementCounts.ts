import type { SceneObject } from '../../../kernel/geometry/contracts';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { Services } from '../../core/services';
import { region } from '../regions/regionRecord';

const KINDS = ['vertex', 'edge', 'polygon', 'face', 'material'] as const;

export type Count = readonly [selected: number, total: number];
export type ElementCounts = Record<(typeof KINDS)[number], Count>;

/** From a list of the selected and the total number of vertices, edges, polygons, faces and slots. */
export function readCounts(numbers: readonly number[]): ElementCounts {
  const pair = (place: number): Count => [numbers[place * 2] ?? 0, numbers[place * 2 + 1] ?? 0];
  return { vertex: pair(0), edge: pair(1), polygon: pair(2), face: pair(3), material: pair(4) };
}

function countElements(objects: readonly SceneObject[]): number[] {
  let [vertices, edges, polygons, faces, slots] = [0, 0, 0, 0, 0];
  for (const object of objects) {
    vertices += object.geometry.getVertexAmount();
    edges += object.geometry.getEdgeAmount();
    slots += isMesh(object) ? object.getMaterialCount() : 1;
    if (!isMesh(object)) continue;
    polygons += object.geometry.getPolygonAmount();
    faces += object.geometry.getFaceAmount();
  }
  return [vertices, edges, polygons, faces, slots];
}

function countPicked(): number[] {
  const { _verticesToTransform, _selectedEdgeIds, _selectedPolygonIds, _selectedFaceIds, _selectedMaterialIds } =
    region();
  return [_verticesToTransform, _selectedEdgeIds, _selectedPolygonIds, _selectedFaceIds, _selectedMaterialIds].map(
    ({ length }) => length,
  );
}

/** What is selected, against all that the scene holds. */
export function countScene(): ElementCounts {
  const { threejsService, mainService } = Services;
  const totals = countElements(threejsService.getAllRealObjects());
  const selected = mainService.isObjectSelectionModeOn()
    ? countElements(threejsService.getSelectedObjects())
    : countPicked();
  return readCounts(KINDS.flatMap((_, place) => [selected[place], totals[place]]));
}

export function shortenCount(count: number): string {
  if (count > 1_000_000) return `${Math.floor(count / 1_000_000)}M+`;
  return count > 1000 ? `${Math.floor(count / 1000)}K+` : String(count);
}
