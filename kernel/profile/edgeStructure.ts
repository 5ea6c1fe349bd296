import { Vector3 } from 'three';
import { THREEkv } from '../base/namespace';
import { countUp } from '../base/sorting';
import { publish } from '../base/utilities';
import type { Geometry, Ids, ProfileGeometry as ProfileContract, SceneObject } from '../geometry/contracts';
import { edgeIdsOfFace, endsOfEdge, faceIdsOfPolygon, rangeOf, readVertex } from '../geometry/meshElements';
import { ProfileGeometry } from '../geometry/sketch/profileGeometry';
import { checkPointsOrientation } from '../mesh/orientation';
import { findNonManifoldEdgePaths } from './borders/meshBorders';
import { partLooseLines } from './looseLines';
import { appendEdge, appendVertex, UsedVertices } from './profileBuilder';
import { createRawProfileGeometry, createRawProfileGeometryFromSelection, type ProfileSelection } from './rawProfile';
import './utilities';

/** What is picked of an object; without `_mesh` nothing is. */
export interface PickedRegion extends ProfileSelection {
  readonly _mesh?: SceneObject | undefined;
  readonly _selectedPolygonIds: Ids;
  readonly _selectedFaceIds: Ids;
  readonly _selectedVertexIds: Ids;
}

/** Asks which edge of the structure stems from an edge of the source. */
export interface EdgeReference {
  _edgeId: number;
  _newEdgeId?: number;
}

export interface EdgeStructure {
  /** Plain edges in the scene's coordinates, not drawn. */
  geometry: ProfileContract;
  /** False when the region has no border, and the structure holds all its edges instead. */
  nonManifoldEdgesFound: boolean;
}

const point = new Vector3();
const byId = (one: number, other: number) => one - other;

/** The edges of a region in the order in which they are met; one that a second face brings lies inside it. */
class RegionEdges {
  readonly met: number[] = [];
  readonly #uses: Uint8Array;

  constructor(private readonly geometry: Geometry) {
    this.#uses = new Uint8Array(geometry.getEdgeAmount());
  }

  addRegion(region: PickedRegion): void {
    const { geometry } = this;
    for (const edge of Array.from(region._selectedEdgeIds)) this.#addBorder(edge);
    const inner = geometry.getEdgeInnerFlags();
    for (const polygon of Array.from(region._selectedPolygonIds)) {
      for (const face of faceIdsOfPolygon(geometry, polygon)) {
        for (const edge of edgeIdsOfFace(geometry, face)) if (inner[edge] !== 1) this.#addSide(edge);
      }
    }
    this.addFaces(region._selectedFaceIds);
    const picked = geometry.getVertexSelectionFlags();
    for (const vertex of Array.from(region._selectedVertexIds)) {
      for (const face of rangeOf(geometry.getVertexFaceStartCount(), geometry.getVertexFaceIds(), vertex)) {
        for (const edge of edgeIdsOfFace(geometry, face)) {
          if (inner[edge] !== 1 && endsOfEdge(geometry, edge).every((end) => picked[end])) this.#addBorder(edge);
        }
      }
    }
  }

  addFaces(faceIds: Ids): void {
    for (let at = 0; at < faceIds.length; at++) {
      for (const edge of edgeIdsOfFace(this.geometry, faceIds[at])) this.#addSide(edge);
    }
  }

  border(): number[] {
    return this.met.filter((edge) => this.#uses[edge] === 1);
  }

  #addBorder(edge: number): void {
    if (this.#uses[edge] === 0) this.met.push(edge);
    this.#uses[edge] = 1;
  }

  #addSide(edge: number): void {
    if (this.#uses[edge] === 0) this.#addBorder(edge);
    else this.#uses[edge] = 2;
  }
}

function chooseMeshEdges(geometry: Geometry, region: PickedRegion, keepOrder: boolean, wholeObject: boolean) {
  if (!region._mesh && !wholeObject) return { edgeIds: Array.from(countUp(geometry.getEdgeAmount())), isBorder: true };
  const edges = new RegionEdges(geometry);
  if (region._mesh) edges.addRegion(region);
  else edges.addFaces(countUp(geometry.getFaceAmount()));
  const border = edges.border();
  if (border.length === 0 && wholeObject) return { edgeIds: edges.met.sort(byId), isBorder: false };
  return { edgeIds: keepOrder ? border : border.sort(byId), isBorder: true };
}

/** The edges round what is picked of a mesh, in rising order. */
export const findRegionBorder = (geometry: Geometry, region: PickedRegion): number[] =>
  chooseMeshEdges(geometry, region, false, false).edgeIds;

/** A sketch of some edges of a mesh or a sketch; `used` learns where its vertices come from. */
export function copyEdges(
  source: Geometry | ProfileContract,
  edgeIds: Iterable<number>,
  used = new UsedVertices(),
): ProfileContract {
  const copy: ProfileContract = new ProfileGeometry();
  for (const edge of edgeIds) {
    const [a, b] = source.isMesh() ? endsOfEdge(source, edge) : [source.getEdges()[edge].a, source.getEdges()[edge].b];
    appendEdge(copy.getEdges(), used.use(a), used.use(b));
  }
  for (const vertex of used.newToOld) appendVertex(copy.getVertices(), readVertex(source, vertex, point));
  return copy;
}

/**
 * The outline of what is picked, or of the object, as plain edges in the scene's coordinates; false when that would be
 * more than `mostEdges`. `outPaths` receives its vertex paths, clockwise seen from the tip of the normal.
 */
export function createEdgeStructureFromSelection(
  object: SceneObject,
  region: PickedRegion,
  outPaths: number[][] | null | undefined,
  normal: Vector3,
  reference?: EdgeReference | null,
  mostEdges?: number | null,
  keepOrder = false,
  wholeObject = false,
): EdgeStructure | false {
  const source: Geometry | ProfileContract = object.geometry;
  const limit = mostEdges ?? Number.POSITIVE_INFINITY;
  let structure: EdgeStructure;
  let newEdge = reference?._edgeId ?? -1;
  if (source.isMesh()) {
    const { edgeIds, isBorder } = chooseMeshEdges(source, region, keepOrder, wholeObject);
    if (edgeIds.length > limit) return false;
    structure = { geometry: copyEdges(source, edgeIds), nonManifoldEdgesFound: isBorder };
    newEdge = edgeIds.indexOf(newEdge);
  } else {
    const raw = region._mesh ? createRawProfileGeometryFromSelection(source, region) : createRawProfileGeometry(source);
    if (raw.getEdgeAmount() > limit) return false;
    structure = { geometry: raw, nonManifoldEdgesFound: true };
  }
  const { geometry } = structure;
  if (reference && geometry.getEdges()[newEdge]) reference._newEdgeId = newEdge;
  const vertices = geometry.getVertices();
  for (const vertex of vertices) vertex.applyMatrix4(object.matrix);
  const parts = outPaths ? partLooseLines(geometry) : [];
  for (const path of parts.flatMap((part) => findNonManifoldEdgePaths(part))) {
    // With its first vertex repeated, a loop would show no turn there.
    const points = path.slice(path[0] === path.at(-1) ? 1 : 0).map((vertex) => vertices[vertex]);
    outPaths?.push(checkPointsOrientation(points, normal) ? path.reverse() : path);
  }
  return structure;
}

const functions = { createEdgeStructureFromSelection };

declare module './utilities' {
  interface EdgeUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.EdgeUtils, functions);
