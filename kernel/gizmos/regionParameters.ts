import { type Color, Vector3 } from 'three';
import type { SceneObject } from '../geometry/contracts';
import type { IndividualGroups } from './drag/individualGroups';

/**
 * The parts, faces, edges or vertices picked on one object: the one such record of the page.
 * Its lists are filled and emptied in place, because many hold on to them.
 */
export interface RegionParameters {
  /** Present whenever `_verticesToTransform` is not empty. */
  _mesh: SceneObject | undefined;
  readonly _selectedPartIds: number[];
  readonly _selectedPolygonIds: number[];
  readonly _selectedFaceIds: number[];
  readonly _selectedEdgeIds: number[];
  readonly _selectedSplineIds: number[];
  readonly _selectedArcIds: number[];
  readonly _selectedVertexIds: number[];
  readonly _selectedMaterialIds: number[];
  /** Vertex indexes of `_mesh`; not empty exactly while regions are picked. */
  _verticesToTransform: number[];
  /** World bounds of the vertices to transform. */
  readonly _min: Vector3;
  readonly _max: Vector3;
  readonly _center: Vector3;
  readonly _size: Vector3;
  /** Zero when the region has no direction. */
  readonly _normal: Vector3;
  /** Bounds along the gizmo's axes, about `_localCenter`. */
  readonly _localMin: Vector3;
  readonly _localMax: Vector3;
  readonly _localSize: Vector3;
  readonly _localCenter: Vector3;
  /** In a film, where nothing is picked: to which piece each of the vertices to transform belongs. */
  _pieces: readonly number[] | undefined;
  /** By object uuid, then by group number. */
  _individualGroups: Record<string, IndividualGroups> | undefined;
  /** The one colour of all picked faces, when they share it. */
  _selectionColor: Color | undefined;
}

export function createRegionParameters(): RegionParameters {
  return {
    _mesh: undefined,
    _selectedPartIds: [],
    _selectedPolygonIds: [],
    _selectedFaceIds: [],
    _selectedEdgeIds: [],
    _selectedSplineIds: [],
    _selectedArcIds: [],
    _selectedVertexIds: [],
    _selectedMaterialIds: [],
    _verticesToTransform: [],
    _min: new Vector3(),
    _max: new Vector3(),
    _center: new Vector3(),
    _size: new Vector3(),
    _normal: new Vector3(),
    _localMin: new Vector3(),
    _localMax: new Vector3(),
    _localSize: new Vector3(),
    _localCenter: new Vector3(),
    _pieces: undefined,
    _individualGroups: undefined,
    _selectionColor: undefined,
  };
}

/** Whoever holds a list keeps seeing the live one. */
export function emptyRegion(region: RegionParameters): void {
  for (const vector of [region._min, region._max, region._center, region._normal, region._size]) vector.set(0, 0, 0);
  const lists = [...sortableLists(region), region._selectedPartIds, region._selectedMaterialIds];
  for (const list of [...lists, region._verticesToTransform]) list.length = 0;
}

export function sortRegion(region: RegionParameters): void {
  for (const list of sortableLists(region)) list.sort((a, b) => a - b);
}

const sortableLists = (region: RegionParameters): number[][] => [
  region._selectedPolygonIds,
  region._selectedFaceIds,
  region._selectedEdgeIds,
  region._selectedSplineIds,
  region._selectedArcIds,
  region._selectedVertexIds,
];
