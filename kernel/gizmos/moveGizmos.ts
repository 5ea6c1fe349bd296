import { Vector3 } from 'three';
import { moveRegion } from './movePoints';
import { TransformationGizmos } from './transformationGizmos';
import type { Transformations } from './transformations';
import { TUTORIAL_KEEP, tintTutorialCube } from './tutorialSnapping';

export type MoveMode = 'moveTo' | 'moveBy';

const AXES = ['x', 'y', 'z'] as const;

const shift = new Vector3();
const along = new Vector3();
const target = new Vector3();

/** Moves the selection. */
export class MoveGizmos extends TransformationGizmos {
  /** "moveTo" shows where the gizmo stands, "moveBy" how far it went. */
  _mode: MoveMode = 'moveTo';
  /** The magnet: one handle then carries the selection onto other objects. */
  _snap = false;
  /** Of the running drag, along the gizmo's axes: what a repetition needs. */
  readonly _axisValues = new Vector3();

  constructor(transformations: Transformations) {
    super(transformations, 'move');
  }

  setMode(mode: MoveMode): void {
    this._mode = mode;
  }

  override updateDimensions(): void {
    const controller = this._transformations;
    if (this._mode === 'moveBy') {
      if (!controller._transforming) this._dimensions.set(0, 0, 0);
    } else if (!this.hasFrame) controller.readOrigin(this._dimensions);
    else if (!controller._transforming) this._dimensions.set(0, 0, 0);
  }

  override transform(): void {
    const { _projectionPlane, _selectedGizmo, _gizmoAxisDirections: axes } = this._transformations;
    const { _dx, _dy } = _projectionPlane;
    const { x: u, y: v } = this.dragOffset();
    switch (_selectedGizmo?.direction) {
      case 'X':
        shift.copy(_dx).multiplyScalar(u);
        along.set(u, 0, 0);
        break;
      case 'Y':
        shift.copy(_dy).multiplyScalar(v);
        along.set(0, v, 0);
        break;
      case 'Z':
        shift.copy(_dy).multiplyScalar(v);
        along.set(0, 0, v);
        break;
      case 'XZfree':
        shift.copy(_dx).multiplyScalar(u).addScaledVector(_dy, v);
        along.set(-u, 0, -v);
        break;
      case 'X+Z+':
        shift.copy(_dx).multiplyScalar(u);
        along.set(u, 0, u);
        break;
      case 'X+Z-':
        shift.copy(_dx).multiplyScalar(u);
        along.set(u, 0, -u);
        break;
      default:
        return;
    }
    this.applyDelta(shift, undefined, true);
    this.drawWay(shift);
    this._axisValues.set(shift.dot(axes._xAxis), shift.dot(axes._yAxis), shift.dot(axes._zAxis));
    if (this.hasFrame) this._dimensions.copy(along);
    if (this._mode === 'moveBy') this._dimensions.copy(shift);
    this.announce();
  }

  override applyDelta(delta: Vector3, _extra?: Vector3, isDragged = false): void {
    const controller = this._transformations;
    const { _parameters, _gizmoAxisDirections, _origin, _manualOrgin, _gizmoHolder } = controller;
    if (this.hasFrame && !isDragged) {
      const { x, y, z } = delta;
      delta.copy(_gizmoAxisDirections._xAxis).multiplyScalar(x);
      delta.addScaledVector(_gizmoAxisDirections._yAxis, y).addScaledVector(_gizmoAxisDirections._zAxis, z);
    }
    if (controller._isTutorialMode && isDragged) this.snapToTutorialDimensions(delta);
    if (!Number.isFinite(delta.x + delta.y + delta.z)) return;
    const step = new Vector3().subVectors(delta, _parameters._tdelta);
    _parameters._tdelta.copy(delta);
    _origin.add(step);
    _manualOrgin.copy(_origin);
    _gizmoHolder.position.copy(_origin);
    _gizmoHolder.updateMatrixWorld();
    if (controller.getSelectionMode() === 'object') this.applyToMesh(delta);
    else this.applyToRegion(step);
  }

  snapToTutorialDimensions(delta: Vector3): void {
    const { _parameters, _tutorialDimensions, _selectedGizmo } = this._transformations;
    const start = _parameters._dimensions;
    for (const axis of AXES) {
      target[axis] =
        (_tutorialDimensions[axis] === TUTORIAL_KEEP ? start[axis] : _tutorialDimensions[axis]) - start[axis];
    }
    const reach = Math.max(0.1 * target.length(), 2 * this._stepSize);
    const isNear = target.distanceTo(delta) < reach;
    if (isNear) delta.copy(target);
    if (_selectedGizmo?.direction === 'XZfree') tintTutorialCube(isNear);
  }

  applyToMesh(delta: Vector3): void {
    const { _objects, _matrices } = this._transformations._parameters;
    for (const [index, object] of _objects.entries()) {
      object.position.setFromMatrixPosition(_matrices[index]).add(delta);
      object.updateMatrix();
      object.updateMatrixWorld();
    }
  }

  /** Regions move step by step, since typed values and other tools take turns with drags. */
  applyToRegion(step: Vector3): void {
    moveRegion(this._transformations, 'current', () => (point) => void point.add(step));
  }
}
