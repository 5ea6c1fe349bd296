import { type Matrix4, Vector3 } from 'three';
import type { SceneObject } from '../geometry/contracts';
import type { GizmoAxes } from './gizmoFrame';
import type { RegionParameters } from './regionParameters';

type Curve = { readonly _bufferIndexes: readonly number[] };

const PER_SEGMENT = 6;

const point = new Vector3();
const low = new Vector3();
const high = new Vector3();

const bounds = { low, high, size: new Vector3() };

/** Along the gizmo's axes, from its centre; the next measurement writes over them. */
type Bounds = typeof bounds;

const roundTo = (value: number, steps: number) => Math.round(value * steps) / steps;

/** Collects how far points reach along the gizmo's axes, from its centre. */
class AxisExtent {
  readonly #axes: GizmoAxes;
  readonly #center: Vector3;
  readonly #steps: number;

  constructor(axes: GizmoAxes, center: Vector3, steps: number) {
    this.#axes = axes;
    this.#center = center;
    this.#steps = steps;
    low.setScalar(Number.POSITIVE_INFINITY);
    high.setScalar(Number.NEGATIVE_INFINITY);
  }

  addObject({ geometry, matrix }: SceneObject, ids?: readonly number[], curves?: readonly Curve[]): void {
    const count = ids?.length ?? geometry.getVertexAmount();
    if (geometry.isMesh()) {
      const vertices = geometry.getVertices();
      for (let index = 0; index < count; index++) {
        this.#add(point.fromArray(vertices, (ids?.[index] ?? index) * 3), matrix);
      }
      return;
    }
    const vertices = geometry.getVertices();
    for (let index = 0; index < count; index++) this.#add(point.copy(vertices[ids?.[index] ?? index]), matrix);
    const positions = geometry.getPositions();
    for (const { _bufferIndexes } of curves ?? [...geometry.getSplines(), ...geometry.getArcs()]) {
      for (const slot of _bufferIndexes) {
        this.#add(point.fromArray(positions, slot * PER_SEGMENT), matrix);
        this.#add(point.fromArray(positions, slot * PER_SEGMENT + 3), matrix);
      }
    }
  }

  #add(given: Vector3, matrix: Matrix4): void {
    given.applyMatrix4(matrix).sub(this.#center);
    const { _xAxis, _yAxis, _zAxis } = this.#axes;
    given.set(given.dot(_xAxis), given.dot(_yAxis), given.dot(_zAxis));
    given.multiplyScalar(this.#steps).round().divideScalar(this.#steps);
    low.min(given);
    high.max(given);
  }
}

function readBounds(): Bounds {
  const { size } = bounds;
  if (low.x > high.x) low.copy(high.set(0, 0, 0));
  size.subVectors(high, low);
  size.set(roundTo(size.x, 100), roundTo(size.y, 100), roundTo(size.z, 100));
  return bounds;
}

export function keepBounds(region: RegionParameters, { low, high, size }: Bounds): void {
  region._localMin.copy(low);
  region._localMax.copy(high);
  region._localSize.copy(size);
}

const COARSE = 1e3;
const FINE = 1e5;

/** The size of whole objects along the gizmo's axes. */
export function measureObjects(
  objects: readonly SceneObject[],
  axes: GizmoAxes,
  region: RegionParameters,
  isCoarse = false,
): Bounds {
  const extent = new AxisExtent(axes, region._localCenter, isCoarse ? COARSE : FINE);
  for (const object of objects) extent.addObject(object);
  return readBounds();
}

/** The size of the picked region along the gizmo's axes. */
export function measureRegion(axes: GizmoAxes, region: RegionParameters): Bounds {
  const { _mesh: object, _verticesToTransform, _selectedSplineIds, _selectedArcIds } = region;
  const extent = new AxisExtent(axes, region._localCenter, FINE);
  if (!object) return readBounds();
  const { geometry } = object;
  const curves = geometry.isMesh()
    ? []
    : [
        ..._selectedSplineIds.map((id) => geometry.getSplines()[id]),
        ..._selectedArcIds.map((id) => geometry.getArcs()[id]),
      ];
  extent.addObject(object, _verticesToTransform, curves);
  return readBounds();
}
