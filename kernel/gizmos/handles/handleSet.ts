import {
  type BufferGeometry,
  type Color,
  MathUtils,
  Mesh,
  type Object3D,
  type ShaderMaterial,
  Vector2,
  Vector3,
} from 'three';
import type { BendingPlane } from '../../geometry/contracts';
import { TransformationGeometry } from '../transformationGeometry';
import { TransformationGizmos } from '../transformationGizmos';
import type { Transformations } from '../transformations';
import { HANDLES, type HandleDirection, type HandleRow } from './handleTables';

declare module 'three/src/core/Object3D.js' {
  interface Object3DEventMap {
    objectTransformationRunning: { changedAxis?: string };
    cubeSelectionUpdated: object;
    extrusionUpdated: object;
  }
}

export type TransformationMode =
  | 'move'
  | 'scale'
  | 'rotate'
  | 'skew'
  | 'taper'
  | 'twist'
  | 'bend'
  | 'inflate'
  | 'flatten'
  | 'extrusion'
  | 'cubeSelection';

/** Along which axes the selection can be changed. */
export interface AvailableAxes {
  x: boolean;
  y: boolean;
  z: boolean;
}

const OPACITY = 0.6;
const POINTED_OUT = 1.5;
const ALL_AXES: AvailableAxes = { x: true, y: true, z: true };

const pointer = new Vector3();
const start = new Vector3();
const offset = new Vector2();

/** What the user takes hold of. */
export class GizmoHandle extends Mesh<BufferGeometry, ShaderMaterial> {
  readonly _unselectedColor: Color;

  constructor(
    [shape, turn, position, scale, plane, direction, color, opposite]: HandleRow,
    makeMaterial: (color: Color) => ShaderMaterial,
  ) {
    const ink = TransformationGizmos.parameters._colors[color];
    super(TransformationGeometry[`${shape}Geometry`], makeMaterial(ink));
    this._unselectedColor = ink;
    this.material.uniforms.opacity.value = OPACITY;
    this.renderOrder = 1;
    this.rotation.set(...(turn.map((degrees) => MathUtils.degToRad(degrees)) as [number, number, number]));
    this.position.set(...position);
    this.scale.set(...scale);
    const [scaleX, scaleY, scaleZ] = scale;
    const planeNormal = TransformationGizmos.parameters[plane];
    this.userData = { planeNormal, direction, opposite, scaleX, scaleY, scaleZ, visible: false, magnet: false };
  }

  get direction(): HandleDirection {
    return this.userData.direction;
  }

  /** Shows whether the pointer is on the handle. It keeps its size, or a ring would slip away from the pointer. */
  mark(marked: boolean): void {
    const { scaleX, scaleY, scaleZ } = this.userData;
    this.material.uniforms.ink.value = marked ? TransformationGizmos.parameters._colors.yellow : this._unselectedColor;
    this.scale.set(scaleX, scaleY, scaleZ);
  }

  /** Asks the user to take this handle. */
  pointOut(): void {
    this.mark(true);
    this.scale.multiplyScalar(POINTED_OUT);
  }

  /** Shows the handle, for as long as the camera does not look along it. */
  offer(available: boolean): void {
    this.visible = available;
    this.userData.visible = available;
  }
}

/** The handles of one transformation mode. They are its children, in the order of their table. */
export class HandleSet extends TransformationGizmos {
  declare readonly children: GizmoHandle[];
  readonly _name: TransformationMode;
  readonly _transformations: Transformations;
  readonly _n: number;
  /** The values shown for the selection. */
  readonly _dimensions = new Vector3();
  /** Normal of the plane that the next drag runs on. */
  readonly _planeRotation: Vector3;
  /** Work in the frame of the picked region. */
  _localTransformation = false;
  /** The axes come from a direction that the user drew. */
  _manualTransformationDirection = false;
  _individualTransformation = false;
  _symmetry = false;
  _dynamicOrigin = false;
  _proportion = false;
  _stepSize = 1;
  _bendingPlane: BendingPlane | undefined;

  constructor(transformations: Transformations, name: TransformationMode, bendingPlane?: BendingPlane) {
    super();
    this._transformations = transformations;
    this._name = name;
    this._planeRotation = new Vector3(0, ['extrusion', 'rotate', 'twist'].includes(name) ? 0 : 1, 0);
    this._bendingPlane = bendingPlane;
    const rows = HANDLES[name];
    this._n = rows.length;
    for (const row of rows) this.add(new GizmoHandle(row, (color) => this.copyMaterial(color)) as Object3D);
  }

  /** Whether the set works along axes of its own. */
  get hasFrame(): boolean {
    return this._localTransformation || this._manualTransformationDirection;
  }

  /** Reads the shown values anew; a drag shows what it has changed so far, and between drags that is nothing. */
  updateDimensions(_objects?: readonly Object3D[]): void {
    if (!this._transformations._transforming) this._dimensions.set(0, 0, 0);
  }

  updateVisibility(axes: AvailableAxes = ALL_AXES): void {
    for (const handle of this.children) handle.offer(this.isAvailable(handle.direction, axes));
  }

  setRotationPlane(): void {
    const { _selectedGizmo: handle, _gizmoAxisDirections } = this._transformations;
    if (!handle) return;
    if (this.hasFrame) this._planeRotation.copy(_gizmoAxisDirections._yAxis);
    else if (handle.direction.startsWith('Y')) this._planeRotation.set(0, 0, 1);
    else this._planeRotation.set(0, 1, 0);
  }

  /** One step of a drag; the pointer is on the projection plane. */
  transform(): unknown {
    return undefined;
  }

  /** Changes the selection by what was dragged since the start, or by typed values. */
  applyDelta(_delta: Vector3, _extra?: Vector3, _isDragged?: boolean): void {}

  setBendingPlane(plane: BendingPlane): void {
    this._bendingPlane = plane;
  }

  protected isAvailable(direction: HandleDirection, { x, y, z }: AvailableAxes): boolean {
    if (direction === 'XZfree' || direction.length > 2) return x && z;
    return { X: x, Y: y, Z: z }[direction[0] as 'X' | 'Y' | 'Z'];
  }

  /** Rounds to a multiple of the step, halves upwards; without a step nothing is rounded. */
  protected snap(value: number): number {
    return this._stepSize > 0 ? Math.round(value / this._stepSize) * this._stepSize : value;
  }

  /** The pointer's way since the start along the two axes of the projection plane, in steps. */
  protected dragOffset(): Vector2 {
    const { _projectionPlane: plane, _projectedPoint, _parameters } = this._transformations;
    offset.copy(plane.projectPoint(pointer.copy(_projectedPoint)));
    offset.sub(plane.projectPoint(start.copy(_parameters._startPoint)));
    return offset.set(this.snap(offset.x), this.snap(offset.y));
  }

  /** The pointer's way through space since the start, in steps. */
  protected readWay(way: Vector3): Vector3 {
    const { _projectedPoint, _parameters } = this._transformations;
    way.subVectors(_projectedPoint, _parameters._startPoint);
    return way.set(this.snap(way.x), this.snap(way.y), this.snap(way.z));
  }

  /** Leaves of a way what the chosen handle takes: one axis, or as much of z as of x. */
  protected limitToHandle(way: Vector3): void {
    const { x, y, z } = way;
    const direction = this._transformations._selectedGizmo?.direction;
    if (direction === 'X') way.set(x, 0, 0);
    else if (direction === 'Y') way.set(0, y, 0);
    else if (direction === 'Z') way.set(0, 0, z);
    else way.set(x, 0, direction === 'X+Z-' ? -x : x);
  }

  /** The line from where the drag began to where the gizmo would be now. */
  protected drawWay(way: Vector3): void {
    const { _ruler } = this._transformations;
    _ruler._endPoint.addVectors(_ruler._startPoint, way);
    _ruler.updateTransformationLine();
  }

  protected announce(): void {
    this.dispatchEvent({ type: 'objectTransformationRunning' });
  }
}
