import { Box3, type Color, Vector3 } from 'three';
import type { SceneObject } from '../../../kernel/geometry/contracts';
import { placeInScene } from '../../../kernel/geometry/meshElements';
import type { RegionParameters } from '../../../kernel/gizmos/regionParameters';
import type { Transformations } from '../../../kernel/gizmos/transformations';
import { MaterialUtils } from '../../../kernel/materials/materialUtils';
import { Services } from '../../core/services';

const point = new Vector3();
let revision = 0;

export const controller = (): Transformations => Services.mainService.getTransformations();
export const region = (): RegionParameters => controller()._regionParameters;

/** For the kinds that solids and sketches both have. */
export const isAnyObject = (_object: SceneObject): _object is SceneObject => true;

/** Grows whenever the picked elements are written and drawn anew. */
export const regionRevision = (): number => revision;

/** Gathers the vertices, the box and the direction of what is picked, and publishes them. */
export class RegionDraft {
  readonly normal = new Vector3();
  color: Color | undefined;
  readonly #object: SceneObject;
  readonly #box = new Box3();
  readonly #met: Uint8Array;
  readonly #vertices = region()._verticesToTransform;

  constructor(object: SceneObject) {
    this.#object = object;
    this.#met = new Uint8Array(object.geometry.getVertexAmount());
    this.#vertices.length = 0;
  }

  readonly addVertex = (vertex: number): void => {
    if (this.#met[vertex] !== 0) return;
    this.#met[vertex] = 1;
    this.#vertices.push(vertex);
    this.#box.expandByPoint(placeInScene(this.#object, vertex, point));
  };

  /** A curve reaches beyond its vertices. */
  addDrawnPoint(positions: ArrayLike<number>, at: number): void {
    this.#box.expandByPoint(point.fromArray(positions, at).applyMatrix4(this.#object.matrix));
  }

  addNormal(normals: ArrayLike<number>, id: number, share = 1): void {
    this.normal.addScaledVector(point.fromArray(normals, id * 3), share);
  }

  publish(): void {
    revision++;
    controller().updateRegionSelection(this.#object, this.#box.min, this.#box.max, this.normal.normalize(), this.color);
  }
}

export function flagVertices({ geometry }: SceneObject, vertices: readonly number[], selected: boolean): void {
  if (geometry.isMesh()) {
    const flags = geometry.getVertexSelectionFlags();
    for (const vertex of vertices) flags[vertex] = Number(selected);
    return;
  }
  const all = geometry.getVertices();
  for (const vertex of vertices) if (all[vertex]) all[vertex]._selected = selected;
}

/** The record holds the region of one object at a time. */
export function leaveOtherObject(object: SceneObject): void {
  const { _mesh } = region();
  if (_mesh && _mesh !== object) Services.regionSelectionService.deselectRegions(true);
}

export const lightUpForRegions = ({ material }: SceneObject): true =>
  MaterialUtils.updateSelection(material, false, true);

export const lightUpAsWhole = ({ material, selected }: SceneObject): true =>
  MaterialUtils.updateSelection(material, selected);

/** Handles, mode and box follow a region that was just published. */
export function announceRegion(silent?: boolean): void {
  const { eventManagerService: events, mainService } = Services;
  const mode = region()._verticesToTransform.length > 0 ? 'region' : 'object';
  controller()._activeTransformation?.updateDimensions();
  controller().setSelectionMode(mode);
  if (!silent) {
    events.enableSelectionMode(mode);
    events.regionSelectionChanged();
  }
  mainService.updateHolder();
}

/** Back to the whole object. */
export function leaveRegion(object: SceneObject): void {
  const { eventManagerService: events, mainService } = Services;
  lightUpAsWhole(object);
  controller().setSelectionMode('object');
  events.enableSelectionMode('object');
  // The controller would release the object's buffers and programs, though nothing was rebuilt.
  region()._mesh = undefined;
  controller().clearRegionSelection();
  events.regionSelectionChanged();
  mainService.updateHolder();
}
