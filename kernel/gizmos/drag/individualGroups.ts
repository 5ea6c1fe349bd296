import { Box3, Vector3 } from 'three';
import type { Geometry, ProfileGeometry, SceneObject } from '../../geometry/contracts';
import { polygonsAndGroupsOf } from '../../geometry/layout';
import { readVertex } from '../../geometry/meshElements';
import type { RegionParameters } from '../regionParameters';

/** A connected piece of the selection, in the coordinates of its object. */
export interface IndividualGroup {
  readonly min: Vector3;
  readonly max: Vector3;
  readonly center: Vector3;
  /** What the piece is transformed about. */
  readonly origin: Vector3;
  readonly vertexGroup: number[];
  /** Its bounds when it was grouped: `min` and `max` follow a drag, which is measured from here. */
  readonly start: Box3;
}

/** Pieces by their numbers. */
export type IndividualGroups = Record<number, IndividualGroup>;

const point = new Vector3();

const makeGroup = (): IndividualGroup => ({
  min: new Vector3(),
  max: new Vector3(),
  center: new Vector3(),
  origin: new Vector3(),
  vertexGroup: [],
  start: new Box3(),
});

function addVertex(group: IndividualGroup, { geometry }: SceneObject, vertex: number): void {
  readVertex(geometry, vertex, point);
  if (group.vertexGroup.length === 0) {
    group.min.copy(point);
    group.max.copy(point);
  }
  group.min.min(point);
  group.max.max(point);
  group.vertexGroup.push(vertex);
}

/** One piece per part of the object; a vertex between two parts belongs to both. */
function groupParts(object: SceneObject, firstNumber: number): IndividualGroups {
  const { geometry } = object;
  const groups = Array.from({ length: geometry._groupIndex + 1 }, makeGroup);
  // A vertex is seen again mostly by the part that saw it last; the sets hold the rare ones between parts.
  const lastPart = new Int32Array(geometry.getVertexAmount()).fill(-1);
  const shared = new Map<number, Set<number>>();
  const add = (part: number, vertex: number) => {
    const group = groups[part];
    if (vertex < 0 || !group || lastPart[vertex] === part) return;
    if (lastPart[vertex] >= 0) {
      const parts = shared.get(vertex) ?? new Set([lastPart[vertex]]);
      shared.set(vertex, parts);
      if (parts.has(part)) return;
      parts.add(part);
    }
    lastPart[vertex] = part;
    addVertex(group, object, vertex);
  };
  if (geometry.isMesh()) {
    const faces = geometry.getFaces();
    const parts = polygonsAndGroupsOf(geometry);
    for (let corner = 0; corner < geometry.getFaceAmount() * 4; corner++) {
      add(parts[(corner >> 2) * 2 + 1], faces[corner]);
    }
  } else {
    for (const { a, b, _groupID } of geometry.getEdges()) {
      add(_groupID, a);
      add(_groupID, b);
    }
    for (const { vertexIds, _groupID } of [...geometry.getSplines(), ...geometry.getArcs()]) {
      for (const vertex of vertexIds) add(_groupID, vertex);
    }
  }
  return Object.fromEntries(groups.map((group, index) => [firstNumber + index, group]));
}

/** Tells what hangs together: the vertices of an element, and the selected elements at a vertex. */
interface Connections {
  verticesOf(element: number): Iterable<number>;
  elementsAt(vertex: number): Iterable<number>;
}

function groupConnected(object: SceneObject, seeds: readonly number[], connections: Connections): IndividualGroups {
  const groups: IndividualGroup[] = [];
  const seenElements = new Set<number>();
  const seenVertices = new Set<number>();
  for (const seed of seeds) {
    if (seenElements.has(seed)) continue;
    seenElements.add(seed);
    const group = makeGroup();
    const take = (element: number) => {
      for (const vertex of connections.verticesOf(element)) {
        if (vertex < 0 || seenVertices.has(vertex)) continue;
        seenVertices.add(vertex);
        addVertex(group, object, vertex);
      }
    };
    take(seed);
    // The list grows while it is read, so every vertex found is looked at once.
    for (const vertex of group.vertexGroup) {
      for (const element of connections.elementsAt(vertex)) {
        if (seenElements.has(element)) continue;
        seenElements.add(element);
        take(element);
      }
    }
    groups.push(group);
  }
  return { ...groups };
}

const slice = (startCount: Uint32Array, ids: Uint32Array | Int32Array, of: number) =>
  ids.subarray(startCount[of * 2], startCount[of * 2] + startCount[of * 2 + 1]);

const facesAt = (geometry: Geometry, vertex: number) =>
  slice(geometry.getVertexFaceStartCount(), geometry.getVertexFaceIds(), vertex);

function facesOf(geometry: Geometry): Connections {
  const [faces, selected] = [geometry.getFaces(), geometry.getFaceSelectionFlags()];
  return {
    verticesOf: (face) => faces.subarray(face * 4, face * 4 + 4),
    elementsAt: (vertex) => facesAt(geometry, vertex).filter((face) => selected[face] === 1),
  };
}

function polygonsOf(geometry: Geometry): Connections {
  const [parts, selected] = [polygonsAndGroupsOf(geometry), geometry.getPolygonSelectionFlags()];
  return {
    verticesOf: (polygon) => slice(geometry.getPolygonVertexStartCount(), geometry.getPolygonVertexIds(), polygon),
    elementsAt: (vertex) =>
      facesAt(geometry, vertex)
        .map((face) => parts[face * 2])
        .filter((polygon) => selected[polygon] === 1),
  };
}

function meshEdgesOf(geometry: Geometry): Connections {
  const [edges, selected] = [geometry.getEdges(), geometry.getEdgeSelectionFlags()];
  return {
    verticesOf: (edge) => edges.subarray(edge * 6, edge * 6 + 2),
    *elementsAt(vertex) {
      for (const face of facesAt(geometry, vertex)) {
        for (const edge of slice(geometry.getFaceEdgeStartCount(), geometry.getFaceEdgeIds(), face)) {
          const isAtVertex = edges[edge * 6] === vertex || edges[edge * 6 + 1] === vertex;
          if (isAtVertex && selected[edge] === 1) yield edge;
        }
      }
    },
  };
}

/** An edge between two selected points of a sketch connects them, selected or not; a curve only when it is selected. */
function groupLines(sketch: SceneObject, geometry: ProfileGeometry, region: RegionParameters): IndividualGroups {
  const vertices = geometry.getVertices();
  const lines = [
    ...geometry.getEdges().map(({ a, b }) => [a, b]),
    ...[...geometry.getSplines(), ...geometry.getArcs()].map(({ vertexIds }) => vertexIds),
  ];
  const firstSpline = geometry.getEdgeAmount();
  const firstArc = firstSpline + geometry.getSplineAmount();
  const seeds = [
    ...region._selectedEdgeIds,
    ...region._selectedSplineIds.map((id) => firstSpline + id),
    ...region._selectedArcIds.map((id) => firstArc + id),
  ];
  const picked = new Set(seeds);
  return groupConnected(sketch, seeds, {
    verticesOf: (line) => lines[line].filter((vertex) => picked.has(line) || vertices[vertex]._selected),
    *elementsAt(vertex) {
      const { edgeIds, splineIds, arcIds } = vertices[vertex];
      yield* edgeIds;
      const curves = [...splineIds.map((id) => firstSpline + id), ...arcIds.map((id) => firstArc + id)];
      yield* curves.filter((curve) => picked.has(curve));
    },
  });
}

/** To which piece of the picked region each of its vertices belongs, -1 for none. */
export function listPieces(object: SceneObject, region: RegionParameters): number[] {
  const pieceOf = new Map<number, number>();
  for (const [piece, { vertexGroup }] of Object.values(groupRegion(object, region)).entries())
    for (const vertex of vertexGroup) pieceOf.set(vertex, piece);
  return region._verticesToTransform.map((vertex) => pieceOf.get(vertex) ?? -1);
}

function groupPieces(object: SceneObject, vertices: readonly number[], pieces: readonly number[]): IndividualGroups {
  const groups: IndividualGroups = {};
  for (const [index, piece] of pieces.entries()) {
    if (piece < 0) continue;
    groups[piece] ??= makeGroup();
    addVertex(groups[piece], object, vertices[index]);
  }
  return groups;
}

function groupRegion(object: SceneObject, region: RegionParameters): IndividualGroups {
  if (region._pieces) return groupPieces(object, region._verticesToTransform, region._pieces);
  const { geometry } = object;
  const { _selectedFaceIds: faces, _selectedPolygonIds: polygons, _selectedEdgeIds: edges } = region;
  if (!geometry.isMesh()) return groupLines(object, geometry, region);
  if (faces.length > 0) return groupConnected(object, faces, facesOf(geometry));
  if (polygons.length > 0) return groupConnected(object, polygons, polygonsOf(geometry));
  return groupConnected(object, edges, meshEdgesOf(geometry));
}

/** The pieces of the picked region, or else the parts of the objects, by the uuid of their object. */
export function groupSelection(
  objects: readonly SceneObject[],
  region: RegionParameters,
): Record<string, IndividualGroups> {
  const found: Record<string, IndividualGroups> = {};
  if (region._mesh) found[region._mesh.uuid] = groupRegion(region._mesh, region);
  else {
    let firstNumber = 0;
    for (const object of objects) {
      found[object.uuid] = groupParts(object, firstNumber);
      firstNumber += object.geometry._groupIndex + 1;
    }
  }
  for (const { start, min, max } of Object.values(found).flatMap((groups) => Object.values(groups)))
    start.set(min.clone(), max.clone());
  return found;
}
