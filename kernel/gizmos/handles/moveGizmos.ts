import { type Intersection, type Object3D, Quaternion, Vector3 } from 'three';
import type { Geometry } from '../../geometry/contracts';
import { moveRegion } from '../drag/movePoints';
import { findMagnetNormal } from '../snapping/magnetNormal';
import { findMagnetTarget, isSolid } from '../snapping/magnetTarget';
import { TUTORIAL_KEEP, tintTutorialCube } from '../snapping/tutorialSnapping';
import { TransformationGeometry } from '../transformationGeometry';
import type { Transformations } from '../transformations';
import { HandleSet } from './handleSet';

export type MoveMode = 'moveTo' | 'moveBy';
type MagnetPick = (event: unknown, targets: readonly Object3D[]) => Intersection[];

const AXES = ['x', 'y', 'z'] as const;

const shift = new Vector3();
const along = new Vector3();
const target = new Vector3();
const targetNormal = new Vector3();
const turn = new Quaternion();

/** Moves the selection. */
export class MoveGizmos extends HandleSet {
  /** "moveTo" shows where the gizmo stands, "moveBy" how far it went. */
  _mode: MoveMode = 'moveTo';
  /** The magnet: the disc then carries the selection onto other objects and turns it to their sides. */
  _snap = false;
  /** The disc is being dragged as a magnet. */
  _snapActive = false;
  _gridStep = 50;
  _snapIntersectionArray: readonly Object3D[] = [];
  _intersectionFunction: MagnetPick | undefined;
  /** The gizmo was placed on a spot that has a side of its own. */
  _snapFromPointSet = false;
  /** Turned to lie against the target. */
  readonly _normalToSnapFrom = new Vector3(0, -1, 0);
  _highlightedMesh: Object3D | undefined;
  _highlightedFaceId = -1;
  /** Of the running drag, along the gizmo's axes: what a repetition needs. */
  readonly _axisValues = new Vector3();

  constructor(transformations: Transformations) {
    super(transformations, 'move');
  }

  /** What is brought to the target. */
  get _pointToSnapFrom(): Vector3 {
    return this._transformations._origin;
  }

  setMode(mode: MoveMode): void {
    this._mode = mode;
  }

  setSnap(on: boolean): void {
    this._snap = on;
    const [disc] = this.children;
    disc.userData.magnet = on;
    disc.geometry = TransformationGeometry[on ? 'gizmoBottomSnapGeometry' : 'gizmoBottomGeometry'];
  }

  /** The selection may have been turned since the gizmo was placed on it. */
  activateSnap(): void {
    this._snapActive = true;
    if (this._snapFromPointSet) this.updateSnapPoint();
  }

  deactivateSnap(): void {
    this._snapActive = false;
    this._transformations._hoverCube.visible = false;
    this.clearHighlight();
  }

  /** Shows the side that the selection would lie down on. */
  highlightFace(object: Object3D & { geometry: Geometry }, face: number): void {
    this._highlightedMesh = object;
    this._highlightedFaceId = face;
    this._transformations._hoverFace.show(object.geometry, face, object.matrixWorld);
  }

  clearHighlight(): void {
    this._highlightedMesh = undefined;
    this._highlightedFaceId = -1;
    this._transformations._hoverFace.visible = false;
  }

  /** The selection is no target for itself. */
  setIntersectionArray(targets: readonly Object3D[], selected: readonly Object3D[]): void {
    this._snapIntersectionArray = targets.filter((target) => !selected.includes(target));
  }

  setIntersectionFunction(pick: MagnetPick): void {
    this._intersectionFunction = pick;
  }

  setGridStep(step: number): void {
    this._gridStep = step;
  }

  /** Takes hold of the selection where the user has placed the gizmo. */
  updateSnapPoint(): void {
    const { _placedOn } = this._transformations;
    const normal = _placedOn && findMagnetNormal(_placedOn);
    if (!normal) return;
    this._snapFromPointSet = true;
    this._normalToSnapFrom.copy(normal);
  }

  /** Without such a point, the side of the selection's box on which the gizmo stands lies against the target. */
  updateSnappingDirection(): void {
    const { _offset } = this._transformations;
    this._snapFromPointSet = false;
    const axis = (['y', 'x', 'z'] as const).find((candidate) => Math.abs(_offset[candidate]) === 1);
    this._normalToSnapFrom.set(0, axis ? 0 : -1, 0);
    if (axis) this._normalToSnapFrom[axis] = _offset[axis];
  }

  /** The point in the scene that a hit snaps to, shown by the hover cube. */
  handleSnapIntersection(hit: Intersection): Vector3 {
    const { _hoverCube } = this._transformations;
    const { point, normal, isSnapped } = findMagnetTarget(hit, this._gridStep);
    targetNormal.copy(normal);
    this.clearHighlight();
    if (!isSnapped && isSolid(hit.object)) this.highlightFace(hit.object, hit.faceIndex ?? 0);
    _hoverCube.material.color.set(isSnapped ? 0xffff00 : 0x0000ff);
    _hoverCube.position.copy(point);
    _hoverCube.visible = true;
    this._transformations.updateHoverCubeScales();
    return point;
  }

  /** One step of the magnet. */
  snapTransform(event: unknown): void {
    const controller = this._transformations;
    const { _parameters, _origin } = controller;
    const hit = this._intersectionFunction?.(event, this._snapIntersectionArray)[0];
    if (!hit) return;
    const point = this.handleSnapIntersection(hit);
    const from = this._pointToSnapFrom;
    const total = new Vector3().subVectors(point, from);
    const step = new Vector3().subVectors(total, _parameters._tdelta);
    _parameters._tdelta.copy(total);
    if (controller.getSelectionMode() === 'region') this.applyToRegion(step);
    else {
      turn.setFromUnitVectors(this._normalToSnapFrom.clone().negate(), targetNormal);
      for (const [index, object] of _parameters._objects.entries()) {
        _parameters._matrices[index].decompose(object.position, object.quaternion, object.scale);
        object.quaternion.premultiply(turn);
        object.position.sub(from).applyQuaternion(turn).add(point);
        object.updateMatrix();
        object.updateMatrixWorld();
      }
      this.drawWay(total);
    }
    this.showWay(_origin, total);
    this.announce();
  }

  /** Of what is carried to a place, and not along an axis. */
  showWay(from: Vector3, way: Vector3): void {
    this._dimensions.copy(way);
    if (this._mode === 'moveTo') this._dimensions.add(from);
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
