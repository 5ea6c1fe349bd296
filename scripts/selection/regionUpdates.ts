import { Vector3 } from 'three';
import type { Geometry, Profile, SceneObject } from '../../kernel/geometry/contracts';
import { isMesh } from '../../kernel/geometry/isMesh';
import { NUMBERS_PER_EDGE } from '../../kernel/geometry/layout';
import { placeInScene } from '../../kernel/geometry/meshElements';
import { Services } from '../core/services';
import { changeSelection } from '../history/selectionStep';
import type { RegionPickingModeName } from '../tools/regionPickingModes';
import { region } from './regions/regionRecord';

const point = new Vector3();
const end = new Vector3();

function addNormalsOfMesh(geometry: Geometry, normal: Vector3): void {
  const { _selectedVertexIds, _selectedEdgeIds, _selectedPolygonIds, _selectedFaceIds } = region();
  const ofVertices = geometry.getVertexNormals();
  const edges = geometry.getEdges();
  const add = (normals: ArrayLike<number>, id: number, share = 1) =>
    normal.addScaledVector(point.fromArray(normals, id * 3), share);
  for (const vertex of _selectedVertexIds) add(ofVertices, vertex);
  for (const edge of _selectedEdgeIds) {
    add(ofVertices, edges[edge * NUMBERS_PER_EDGE], 0.5);
    add(ofVertices, edges[edge * NUMBERS_PER_EDGE + 1], 0.5);
  }
  for (const polygon of _selectedPolygonIds) add(geometry.getPolygonNormals(), polygon);
  for (const face of _selectedFaceIds) add(geometry.getFaceNormals(), face);
}

function addNormalsOfProfile({ geometry }: Profile, normal: Vector3): void {
  const vertices = geometry.getVertices();
  const edges = geometry.getEdges();
  for (const edge of region()._selectedEdgeIds) {
    const { a, b } = edges[edge];
    normal.addScaledVector(point.copy(vertices[a]._normal).add(end.copy(vertices[b]._normal)), 0.5);
  }
}

/** Follows an object that was moved or changed under its picked region. */
export function measureRegion(): void {
  const { _mesh: object, _min, _max, _normal, _verticesToTransform } = region();
  if (!object) return;
  _min.setScalar(Number.POSITIVE_INFINITY);
  _max.setScalar(Number.NEGATIVE_INFINITY);
  _normal.setScalar(0);
  if (isMesh(object)) addNormalsOfMesh(object.geometry, _normal);
  else addNormalsOfProfile(object, _normal);
  for (const vertex of _verticesToTransform) {
    placeInScene(object, vertex, point);
    _min.min(point);
    _max.max(point);
  }
  _normal.normalize();
}

/** Shows the picked faces again on a mesh whose buffers were built anew. */
export function reselectRegions(): void {
  const { _mesh: object, _selectedFaceIds, _selectedPolygonIds } = region();
  if (!object || !isMesh(object)) return;
  const [faces, polygons] = [_selectedFaceIds.splice(0), _selectedPolygonIds.splice(0)];
  if (faces.length > 0) Services.faceSelectionService.selectFaces(object, faces);
  else if (polygons.length > 0) Services.polygonSelectionService.selectPolygons(object, polygons);
}

/** Everything of the kind that is being picked, on the first selected object. */
export function selectAllRegions(mode: RegionPickingModeName): void {
  const [object] = Services.threejsService.getSelectedObjects();
  if (object) changeSelection('regionSelectionChanged', () => selectAllElements(object, mode));
}

export function selectAllElements(object: SceneObject, mode: RegionPickingModeName): void {
  if (mode === 'findVertex') Services.vertexSelectionService.selectAllVertices(object);
  else if (mode === 'findMaterial') Services.materialSelectionService.selectAllMaterials(object);
  else if (mode === 'findEdge') Services.edgeSelectionService.selectAllEdges(object);
  else if (mode !== 'findFace' && mode !== 'findPolygon') return;
  else if (!isMesh(object)) Services.edgeSelectionService.selectAllEdges(object);
  else if (mode === 'findFace') Services.faceSelectionService.selectAllFaces(object);
  else Services.polygonSelectionService.selectAllPolygons(object);
}
