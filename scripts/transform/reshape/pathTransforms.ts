import { Box3, BoxGeometry, Mesh, MeshBasicMaterial, Vector3 } from 'three';
import type { IntersectionPlane } from '../../../kernel/geometry/intersectionPlane';
import { readVertex } from '../../../kernel/geometry/meshElements';
import { centroidOf, flatten, unflatten } from '../../../kernel/profile/planes/planeFrames';
import {
  boxOf,
  type FlatPath,
  fitArc,
  fitCircle,
  fitLine,
  fitRectangle,
  fitSpline,
  lastOf,
  layOnArc,
  layOnCircle,
  layOnLine,
  layOnRectangle,
  type Shape,
  spreadAlongSpline,
} from './flatShapes';
import type { AnyGeometry, ReshapePath } from './reshapePaths';

export type ShapeMode = 'line' | 'spline' | 'arc' | 'rectangle' | 'circle';
/** What is absent or 0 is measured from the control points. */
export type Measures = readonly (number | undefined)[];

export const CONTROL_COLOR = 0x4444ff;
const CUBE = new BoxGeometry(2, 2, 2);

/** A handle of a shape, in the object's own coordinates. */
export class ReshapeControlPoint extends Mesh<BoxGeometry, MeshBasicMaterial> {
  /** Itself, then those that stand at the same place of similar shapes. */
  readonly relations: ReshapeControlPoint[] = [this];

  constructor(
    readonly transformationObject: PathTransform,
    position: Vector3,
  ) {
    super(CUBE, new MeshBasicMaterial({ color: CONTROL_COLOR }));
    this.position.copy(position);
  }
}

/** The vertices of one path, which move within its plane and keep their distance from it. */
class PathVertices {
  readonly path: readonly number[];
  readonly plane: IntersectionPlane;
  #faceIds?: number[];

  constructor(
    readonly geometry: AnyGeometry,
    { indices, plane }: ReshapePath,
  ) {
    this.path = indices;
    this.plane = plane;
  }

  readPositions(): Vector3[] {
    return this.path.map((vertex) => readVertex(this.geometry, vertex));
  }

  readonly flatten = (point: Vector3): Vector3 => new Vector3(...flatten(point, this.plane), 0);

  readFlat(): FlatPath {
    return this.readPositions().map(this.flatten);
  }

  /** Answers the shape's measures; without a shape nothing moves. `positions` stand in for those of the vertices. */
  take(shape: Shape | undefined, positions = this.readPositions()): number[] | undefined {
    if (!shape) return undefined;
    const { geometry, plane, path } = this;
    for (const [at, position] of positions.entries()) {
      const way = shape.targets[at].clone().sub(this.flatten(position));
      position.addScaledVector(plane._dx, way.x).addScaledVector(plane._dy, way.y);
      if (geometry.isMesh()) position.toArray(geometry.getVertices(), path[at] * 3);
      else geometry.getVertices()[path[at]].copy(position);
    }
    if (geometry.isMesh()) this.#faceIds ??= geometry.facesFromVertices(path);
    geometry.updateRenderingBuffers(this.#faceIds, true);
    return shape.measures;
  }
}

/** Holds a path in a shape that follows its control points. */
export abstract class PathTransform extends PathVertices {
  abstract readonly type: ShapeMode;
  abstract readonly points: readonly ReshapeControlPoint[];

  /** Answers the measures of the shape; nothing when the path stays as it is. */
  abstract transform(...values: Measures): number[] | undefined;
}

class LinePathTransform extends PathTransform {
  readonly type = 'line';
  readonly a = new ReshapeControlPoint(this, readVertex(this.geometry, this.path[0]));
  readonly b = new ReshapeControlPoint(this, readVertex(this.geometry, lastOf(this.path)));
  readonly points = [this.a, this.b];
  /** Measured anew at every step of a drag, the inner vertices would crowd to one end. */
  readonly #atStart = this.readFlat();

  transform(length?: number): number[] | undefined {
    const positions = [this.a.position.clone(), ...this.readPositions().slice(1, -1), this.b.position.clone()];
    const line = layOnLine(this.#atStart, this.flatten(this.a.position), this.flatten(this.b.position), length);
    return this.take(line, positions);
  }
}

class SplinePathTransform extends PathTransform {
  readonly type = 'spline';
  readonly points: ReshapeControlPoint[];

  constructor(geometry: AnyGeometry, path: ReshapePath, amount: number) {
    super(geometry, path);
    this.points = spreadAlongSpline(this.readPositions(), amount).map((point) => new ReshapeControlPoint(this, point));
  }

  transform(): undefined {
    const places = this.points.map(({ position }) => position);
    this.take({ targets: spreadAlongSpline(places, this.path.length).map(this.flatten), measures: [] });
  }
}

class ArcPathTransform extends PathTransform {
  readonly type = 'arc';
  readonly a = new ReshapeControlPoint(this, readVertex(this.geometry, this.path[Math.ceil(this.path.length / 2) - 1]));
  readonly points = [this.a];

  transform(bulge?: number): number[] | undefined {
    return this.take(layOnArc(this.readFlat(), this.flatten(this.a.position), bulge));
  }
}

class RectanglePathTransform extends PathTransform {
  readonly type = 'rectangle';
  readonly a: ReshapeControlPoint;
  readonly b: ReshapeControlPoint;
  readonly points: ReshapeControlPoint[];

  /** Opposite corners of the rectangle itself: in a slanting plane those of the box in space lie beside it. */
  constructor(geometry: AnyGeometry, path: ReshapePath) {
    super(geometry, path);
    const { min, max } = boxOf(this.readFlat());
    const lowest = this.flatten(new Box3().setFromPoints(this.readPositions()).min);
    const [xs, ys] = (['x', 'y'] as const).map((axis) =>
      lowest[axis] <= (min[axis] + max[axis]) / 2 ? [min[axis], max[axis]] : [max[axis], min[axis]],
    );
    this.points = [0, 1].map((end) => new ReshapeControlPoint(this, unflatten([xs[end], ys[end]], this.plane)));
    [this.a, this.b] = this.points;
  }

  transform(length?: number, width?: number): number[] | undefined {
    if (this.path.length < 4) return undefined;
    const box = boxOf([this.a.position, this.b.position].map(this.flatten));
    return this.take(layOnRectangle(this.readFlat(), box, length, width));
  }
}

class CirclePathTransform extends PathTransform {
  readonly type = 'circle';
  readonly a = new ReshapeControlPoint(this, readVertex(this.geometry, this.path[0]));
  readonly points = [this.a];

  transform(radius?: number): number[] | undefined {
    const flat = this.readFlat();
    return this.take(layOnCircle(flat, radius || centroidOf(flat).distanceTo(this.flatten(this.a.position))));
  }
}

interface ShapeKind {
  closed: boolean;
  /** The first shape of a path. The amount is that of a spline's control points. */
  fit(path: FlatPath, amount: number): Shape | undefined;
  Transform: new (geometry: AnyGeometry, path: ReshapePath, amount: number) => PathTransform;
}

export const SHAPES: Readonly<Record<ShapeMode, ShapeKind>> = {
  line: { closed: false, fit: fitLine, Transform: LinePathTransform },
  spline: { closed: false, fit: fitSpline, Transform: SplinePathTransform },
  arc: { closed: false, fit: fitArc, Transform: ArcPathTransform },
  rectangle: { closed: true, fit: fitRectangle, Transform: RectanglePathTransform },
  circle: { closed: true, fit: fitCircle, Transform: CirclePathTransform },
};

const pathsFor = (mode: ShapeMode, paths: readonly ReshapePath[]) =>
  paths.filter(({ closed }) => closed === SHAPES[mode].closed);

/** Moves the paths of the fitting kind onto the shape; answers the measures of the last. */
export function fitPaths(
  mode: ShapeMode,
  geometry: AnyGeometry,
  paths: readonly ReshapePath[],
  amount: number,
): number[] {
  let measures: number[] = [];
  for (const path of pathsFor(mode, paths)) {
    const vertices = new PathVertices(geometry, path);
    measures = vertices.take(SHAPES[mode].fit(vertices.readFlat(), amount)) ?? measures;
  }
  return measures;
}

/** A transform for each path of the fitting kind; control points at the same place of their shapes know each other. */
export function createTransforms(
  mode: ShapeMode,
  geometry: AnyGeometry,
  paths: readonly ReshapePath[],
  amount: number,
): PathTransform[] {
  const transforms = pathsFor(mode, paths).map((path) => {
    path.plane.updateCenter(centroidOf(new PathVertices(geometry, path).readPositions()));
    return new SHAPES[mode].Transform(geometry, path, amount);
  });
  for (const transform of transforms) {
    for (const other of transforms) {
      if (other !== transform)
        for (const [slot, point] of transform.points.entries()) point.relations.push(other.points[slot]);
    }
  }
  return transforms;
}
