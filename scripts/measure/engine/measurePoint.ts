import { Matrix4, Vector3 } from 'three';
import type { SceneObject } from '../../../kernel/geometry/contracts';
import { IntersectionPlane, type SurfaceHit } from '../../../kernel/geometry/intersectionPlane';
import { NO_ID } from '../../../kernel/geometry/layout';
import { Services } from '../../core/services';
import type { SnappedPoint } from '../../selection/pointPicking/snappedPoint';
import type { MeasurementPoint } from '../../tutorials/record/measuringSteps';

/** Lengths in millimetres and angles in degrees that hold for the next point. */
export interface TypedValues {
  length?: number;
  angle?: number;
}

const GRID_NORMALS = { XZ: [0, 1, 0], XY: [0, 0, 1], YZ: [1, 0, 0] } as const;
const surface = new IntersectionPlane(false);

/** The plane in which an angle that has none is drawn. */
function findDrawingNormal({ plane, hit, object }: SnappedPoint): Vector3 {
  if (plane) return new Vector3(...GRID_NORMALS[plane]);
  if (!hit || !object?.geometry.isMesh()) return new Vector3(0, 1, 0);
  return surface.setFromIntersection(hit as SurfaceHit)._normal.clone();
}

/** One end of a measurement, or the corner of an angle; a recording reads it. */
export class MeasurePoint implements MeasurementPoint {
  readonly position: Vector3;
  readonly startPos: Vector3;
  readonly setFromVertex: boolean;
  readonly vertexId: number;
  readonly objectUuid: string;
  readonly matrix: Matrix4;
  readonly planeCenter: Vector3;
  planeNormal: Vector3;
  readonly lengthFromKeyboardUsed: boolean;
  readonly lengthFromKeyboard: number;
  readonly angleFromKeyboardUsed: boolean;
  readonly angleFromKeyboard: number;
  readonly #geometry: SceneObject['geometry'] | undefined;

  constructor(found: SnappedPoint, { length, angle }: TypedValues = {}) {
    const { point, object, vertexId } = found;
    this.position = point.clone();
    this.startPos = point.clone();
    this.setFromVertex = !!object && vertexId !== NO_ID;
    this.vertexId = vertexId;
    this.objectUuid = this.setFromVertex ? (object?.uuid ?? '') : '';
    this.matrix = object?.matrix.clone() ?? new Matrix4();
    this.planeCenter = point.clone();
    this.planeNormal = findDrawingNormal(found);
    this.lengthFromKeyboardUsed = length !== undefined;
    this.lengthFromKeyboard = length ?? -1;
    this.angleFromKeyboardUsed = angle !== undefined;
    this.angleFromKeyboard = angle ?? -1;
    this.#geometry = object?.geometry;
  }

  /** The object whose vertex it is, unless that was deleted or built anew meanwhile. */
  findObject(): SceneObject | undefined {
    const object = this.setFromVertex && Services.threejsService.getObjectByUUID(this.objectUuid);
    return object && object.geometry === this.#geometry ? object : undefined;
  }
}
