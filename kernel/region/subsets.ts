/*
 * Cuts chosen parts out of solids and sketches, either as a new geometry or in place. For solids,
 * polygon ids are turned into face ids and removal into keeping the complement, so one face copier
 * serves them. For sketches, copyLines does the work, and the removing functions pass it the lines
 * that remain. Vertices are renumbered as lines are added, so the vertex list can only be written
 * after the last line.
 */
import type { Geometry, Ids, Mesh, ProfileGeometry } from '../geometry/contracts';
import { endsOfEdge } from '../geometry/meshElements';
import { ProfileVertex } from '../geometry/sketch/profileElements';
import { ProfileGeometry as NewProfileGeometry } from '../geometry/sketch/profileGeometry';
import { copyFacesBasedOnIndices, Renumbering, type SlotArrays } from '../mesh/parts/faceSubsets';
import { append, appendEdge, appendVertex, copyParts, UsedVertices } from '../profile/profileBuilder';
import { allLineIds, mapLineKinds } from './elements';
import { allIds, withoutIds } from './idLists';

/** Some faces of a solid as a geometry of their own, not drawn yet, with the slots that they use. */
export type FaceSubset = SlotArrays & { geometry: Geometry };

type AnyLineIds = readonly [edges: Ids, splines: Ids, arcs: Ids];

/**
 * The complement within 0 to amount - 1: ids 1 and 3 out of 5 leave 0, 2 and 4.
 */
const othersThan = (ids: Ids, amount: number): number[] => withoutIds(allIds(amount), ids, amount);

export const copyPolygons = (mesh: Mesh, polygons: Ids): FaceSubset =>
  copyFacesBasedOnIndices(mesh, mesh.geometry.facesFromPolygons(polygons));

export const copyWithoutFaces = (mesh: Mesh, faces: Ids): FaceSubset =>
  copyFacesBasedOnIndices(mesh, othersThan(faces, mesh.geometry.getFaceAmount()));

/** The faces come polygon by polygon. */
export const copyWithoutPolygons = (mesh: Mesh, polygons: Ids): FaceSubset =>
  copyPolygons(mesh, othersThan(polygons, mesh.geometry.getPolygonAmount()));

export function takeSlotArrays(mesh: Mesh, slots: SlotArrays): void {
  mesh.setMaterialMaps(slots.materialMaps);
  mesh.setMaterialColors(slots.materialColors);
  mesh.setMaterialParameters(slots.materialParameters);
}

/** Writes a subset into the mesh's own geometry; what is drawn is the caller's to renew. */
export function compactInPlace(mesh: Mesh, subset: FaceSubset): void {
  const { geometry } = mesh;
  const kept = subset.geometry;
  // Slots and faces must come from the same subset, because the subset carries just the slots that
  // its own faces use.
  takeSlotArrays(mesh, subset);
  geometry.setVertices(kept.getVertices());
  geometry.setVertexColors(kept.getVertexColors());
  // Normals are not carried over: both normal arrays start as zeros in the new size, three numbers
  // per vertex and per face, so 4 faces get 12.
  geometry.setVertexNormals(new Float64Array(kept.getVertices().length));
  geometry.setFaces(kept.getFaces());
  geometry.setFaceNormals(new Float64Array(kept.getFaceAmount() * 3));
  geometry.setFaceUVs(kept.getFaceUVs());
  geometry.setFaceTextures(kept.getFaceTextures());
  geometry.setFacePolygonsAndGroups(kept.getFacePolygonsAndGroups());
  // The group tree is handed over rather than cloned, so the subset should not be used on its own
  // afterwards.
  geometry._groupObject = kept._groupObject;
  geometry._groupIndex = kept._groupIndex;
}

/** Some lines of a sketch as one of their own, not drawn yet; vertices and groups are numbered by first use. */
export function copyLines(source: ProfileGeometry, [edges, splines, arcs]: AnyLineIds): ProfileGeometry {
  const copy = copyParts(source, new NewProfileGeometry());
  const used = new UsedVertices();
  const groups = new Renumbering();
  // Lines are added in the order of the given ids, which also fixes the numbering: edges 5-2 and
  // 2-7 become 0-1 and 1-2, with 5, 2, 7 as the old vertices.
  for (const { a, b, _groupID } of Array.from(edges, (id) => source.getEdges()[id])) {
    appendEdge(copy.getEdges(), used.use(a), used.use(b), groups.of(_groupID));
  }
  // These values are laid over a clone, so the source line keeps its own vertex ids, group and
  // selection.
  const renumbered = ({ vertexIds, _groupID }: { vertexIds: number[]; _groupID: number }) => ({
    vertexIds: vertexIds.map((vertex) => used.use(vertex)),
    _groupID: groups.of(_groupID),
    _selected: false,
  });
  for (const spline of Array.from(splines, (id) => source.getSplines()[id])) {
    append(copy.getSplines(), Object.assign(spline.clone(), renumbered(spline)));
  }
  for (const arc of Array.from(arcs, (id) => source.getArcs()[id])) {
    append(copy.getArcs(), Object.assign(arc.clone(), renumbered(arc)));
  }
  // Has to follow the three loops above, since newToOld is complete only then; its order is that
  // of the new ids.
  for (const vertex of used.newToOld) appendVertex(copy.getVertices(), source.getVertices()[vertex]);
  copy.setColor(source.getColor().clone());
  // The map must already hold the groups of the copied lines, so the tree is reindexed after them
  // and tidied last.
  copy._groupObject.reindexFromMap(groups.map);
  copy._groupObject.cleanUpTree();
  // The highest group number in use: three groups give 2, and no group at all gives 0 instead of
  // -1.
  copy._groupIndex = Math.max(groups.size - 1, 0);
  return copy;
}

/**
 * Vertices that no remaining line uses are dropped too, so vertex ids of the source do not fit the
 * result.
 */
export function copyWithoutLines(source: ProfileGeometry, ids: AnyLineIds): ProfileGeometry {
  const all = allLineIds(source);
  return copyLines(
    source,
    mapLineKinds((_, at) => withoutIds(all[at], ids[at], all[at].length)),
  );
}

/**
 * The copy is finished before a field is replaced, because it reads from this same sketch. The
 * object itself stays, so references to it still hold; its colour is left as it was.
 */
export function removeLines(geometry: ProfileGeometry, ids: AnyLineIds): void {
  const { _vertices, _edges, _splines, _arcs, _groupObject, _groupIndex } = copyWithoutLines(geometry, ids);
  Object.assign(geometry, { _vertices, _edges, _splines, _arcs, _groupObject, _groupIndex });
}

/** Straight lines between pairs of a solid's vertices, as a sketch that is not drawn yet. */
export function traceVertexPairs(solid: Geometry, pairs: readonly (readonly number[])[]): ProfileGeometry {
  const sketch = new NewProfileGeometry();
  const used = new UsedVertices();
  for (const [a, b] of pairs) appendEdge(sketch.getEdges(), used.use(a), used.use(b));
  for (const vertex of used.newToOld) {
    // Coordinates lie three in a row, so vertex 4 is read from index 12 on.
    append(sketch.getVertices(), new ProfileVertex().fromArray(solid.getVertices(), vertex * 3));
  }
  return sketch;
}

export const traceEdges = (solid: Geometry, edges: readonly number[]): ProfileGeometry =>
  traceVertexPairs(
    solid,
    edges.map((edge) => endsOfEdge(solid, edge)),
  );
