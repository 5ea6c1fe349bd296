import { Vector2, Vector3 } from 'three';
import { DEFAULT_COLOR, EPSILON } from '../../base/constants';
import { THREEkv } from '../../base/namespace';
import type { SceneObject } from '../../geometry/contracts';
import { drawPlainFaces } from '../../geometry/drawn/renderBuffers';
import { Geometry } from '../../geometry/geometry';
import { IntersectionPlane } from '../../geometry/intersectionPlane';
import { readVertex } from '../../geometry/meshElements';
import { edgesFromFaces, edgesFromPolygons } from '../../geometry/tables/regions';
import type { PathRecord } from '../../profile/coplanarPaths';
import { createEdgeStructureFromSelection, type EdgeStructure, type PickedRegion } from '../../profile/edgeStructure';
import { hasDividedOutlines } from '../../profile/looseLines';
import { createRawProfileGeometry } from '../../profile/rawProfile';
import { type Axis, type Turn, turnPaths } from './revolvedFaces';

/** With more edges in the turned solid, each change of a setting would take too long. */
const MOST_EDGES = 1500;

const UP = new Vector3(0, 1, 0);
const ALONG_Z = new Vector3(0, 0, 1);

interface RevolveRegion extends PickedRegion {
  readonly _verticesToTransform: readonly number[];
  readonly _normal: Vector3;
}

function countEdges({ geometry }: SceneObject, region: RevolveRegion | undefined): number {
  if (!geometry.isMesh()) return createRawProfileGeometry(geometry, !!region).getEdgeAmount();
  if (!region) return geometry.getEdgeAmount();
  return new Set([
    ...Array.from(region._selectedEdgeIds),
    ...edgesFromPolygons(geometry, region._selectedPolygonIds),
    ...edgesFromFaces(geometry, region._selectedFaceIds),
  ]).size;
}

/** A sketch, or what is picked of an object, and the axis that it is turned about. */
export class RevolveSource {
  readonly axis: Axis = { direction: new Vector3(0, 1, 0), pivot: new Vector3() };
  /** Half the length of the drawn axis. */
  size = 50;
  /** Moves the axis, in millimetres. */
  readonly offset = new Vector3();
  /** Too many edges to follow every change. */
  readonly isComplex: boolean;
  readonly #region: RevolveRegion | undefined;
  readonly #normal = new Vector3();
  #structure: EdgeStructure | undefined;
  #paths: PathRecord[] = [];

  constructor(
    readonly object: SceneObject,
    region: RevolveRegion,
  ) {
    this.#region = region._mesh === object ? region : undefined;
    this.isComplex = countEdges(object, this.#region) > MOST_EDGES;
    if (this.isComplex) return;
    this.#findBestPivot();
    this.#findPaths(region);
  }

  /** No border was found, so that every edge is turned. */
  mightCreateNonManifoldGeometry = (): boolean => this.#structure?.nonManifoldEdgesFound === false;

  hasDividedOutlines = (): boolean => !!this.#structure && hasDividedOutlines(this.#structure.geometry);

  /** False when both points are one. */
  setPivotFromPoints(from: Vector3, to: Vector3): boolean {
    const direction = to.clone().sub(from);
    if (direction.lengthSq() < 1e-12) return false;
    this.axis.direction.copy(direction).normalize();
    this.axis.pivot.addVectors(from, to).multiplyScalar(0.5);
    return true;
  }

  turn(turn: Turn): ReturnType<typeof turnPaths> | undefined {
    const axis = { direction: this.axis.direction, pivot: this.axis.pivot.clone().add(this.offset) };
    return this.#structure && turnPaths(this.#structure.geometry, this.#paths, axis, turn);
  }

  /** Beside the shape, upright in its own plane. */
  #findBestPivot(): void {
    const { object, axis } = this;
    const ids = this.#region?._verticesToTransform ?? [...Array(object.geometry.getVertexAmount()).keys()];
    const points = ids.map((id) => readVertex(object.geometry, id).applyMatrix4(object.matrix));
    if (points.length === 0) return;
    const centroid = points.reduce((sum, point) => sum.add(point), new Vector3()).divideScalar(points.length);
    const plane = new IntersectionPlane(false);
    plane.setFromNeighborPoints(centroid, points);
    const { x, z } = plane._normal;
    // Rounding alone would turn the axes of a level plane anywhere, and its normal over.
    if (Math.hypot(x, z) < EPSILON) plane.setFromPointAndNormal(centroid, UP, ALONG_Z);
    const [min, max] = [new Vector2(Infinity, Infinity), new Vector2(-Infinity, -Infinity)];
    for (const point of points) {
      const coordinates = plane.projectPoint(point);
      min.min(coordinates);
      max.max(coordinates);
    }
    const beside = new Vector2(max.x + (max.x - min.x) / 4, (min.y + max.y) / 2);
    plane.unprojectPoint(beside, axis.pivot);
    axis.direction.copy(plane._dy);
    this.#normal.copy(plane._normal);
    if (this.#region && this.#normal.dot(this.#region._normal) > 0) {
      this.#normal.negate();
      axis.direction.negate();
    }
    this.size = (max.y - min.y) / 2 || this.size;
  }

  #findPaths(region: RevolveRegion): void {
    const found: number[][] = [];
    const picked = this.#region ?? { ...region, _mesh: undefined };
    const structure = createEdgeStructureFromSelection(
      this.object,
      picked,
      found,
      this.#normal,
      null,
      null,
      false,
      true,
    );
    if (!structure) return;
    this.#structure = structure;
    this.#paths = found.map((path) => {
      const closed = path.length > 2 && path[0] === path[path.length - 1];
      return { ids: closed ? path.slice(0, -1) : path, closed };
    });
  }
}

/** The solid of a turn; without faces when there was nothing to turn. */
export class RevolveGeometry extends Geometry {
  constructor(source: RevolveSource, turn: Turn) {
    super();
    const turned = source.turn(turn);
    if (!turned || turned.faces.length === 0) return;
    this.setVertices(turned.vertices);
    this.setFaces(turned.faces);
    this._hasOnlyTriangles = false;
    drawPlainFaces(this);
    this.computeFaceNormals();
    this.initColorAttribs([DEFAULT_COLOR]);
  }
}

declare module '../../base/namespace' {
  interface KernelMembers {
    RevolveGeometry: typeof RevolveGeometry;
  }
}

THREEkv.RevolveGeometry = RevolveGeometry;
