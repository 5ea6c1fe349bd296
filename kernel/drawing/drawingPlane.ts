import { LineSegments, MathUtils, type Object3D, Vector3 } from 'three';
import { EPSILON } from '../base/constants';
import { hooks } from '../base/hooks';
import { THREEkv } from '../base/namespace';
import { type Units, unitOf } from '../base/units';
import { IntersectionPlane } from '../geometry/intersectionPlane';
import { GridCenterLines2, GridHelper3 } from '../scene/gridLines';

export type DrawingPlaneType = 'xy' | 'xz' | 'yz' | 'custom';

const X = new Vector3(1, 0, 0);
const Y = new Vector3(0, 1, 0);
const Z = new Vector3(0, 0, 1);
const AXES = { xy: [X, Y, Z], xz: [X, Z, Y], yz: [Z, Y, X], custom: [X, Y, Z] } as const;
const CORNER_SIGNS = [
  [1, 1],
  [-1, 1],
  [-1, -1],
  [1, -1],
];
const CENTER_LINES_OPACITY = 0.4;

/** The height of a triangle that still spans a plane. */
const FLATTEST_TRIANGLE = 0.05;

const corner = new Vector3();
const side = new Vector3();

/** A level plane gets axes that are tilted by a hair; what is drawn on it must lie in it exactly. */
export function makeAxesExact({ _dx, _dy, _normal }: IntersectionPlane): void {
  _dx.projectOnPlane(_normal).normalize();
  _dy.crossVectors(_dx, _normal);
}

/** In any order; equal points are too. */
export function arePointsInLine(first: Vector3, second: Vector3, third: Vector3): boolean {
  const points = [first, second, third];
  const longest = Math.max(...points.map((point, index) => point.distanceTo(points[(index + 1) % 3])));
  const doubleArea = corner.subVectors(second, first).cross(side.subVectors(third, first)).length();
  return doubleArea <= longest * FLATTEST_TRIANGLE;
}

function freeLines(lines: Object3D): void {
  if (!(lines instanceof LineSegments || lines instanceof GridCenterLines2)) return;
  lines.geometry.dispose();
  lines.material.dispose();
}

/** A plane that strokes lie in: its axes and the mesh that takes the clicks follow the normal exactly. */
export class SketchPlane extends IntersectionPlane {
  override setFromPointAndNormal(point: Vector3, normal: Vector3, up?: Vector3): this {
    super.setFromPointAndNormal(point, normal, up);
    makeAxesExact(this);
    return this;
  }

  override updatePlaneMesh(size: number, gridStep?: number): void {
    const mesh = this._planeMesh;
    if (!mesh) return;
    mesh.position.copy(this._center);
    const positions = mesh.geometry.getAttribute('position');
    for (const [vertex, [alongX, alongY]] of CORNER_SIGNS.entries()) {
      corner
        .copy(this._dx)
        .multiplyScalar(alongX)
        .addScaledVector(this._dy, alongY)
        .multiplyScalar(size / 2);
      positions.setXYZ(vertex, corner.x, corner.y, corner.z);
    }
    positions.needsUpdate = true;
    for (const lines of mesh.children) freeLines(lines);
    mesh.clear();
    if (gridStep) mesh.add(...this.makeLines(size, gridStep));
    for (const lines of mesh.children) lines.visible = true;
    mesh.updateMatrixWorld();
    mesh.geometry.computeBoundingBox();
    mesh.geometry.computeBoundingSphere();
  }

  protected makeLines(size: number, gridStep: number): Object3D[] {
    return [new GridHelper3(size, gridStep, this._dx, this._dy)];
  }
}

/** A plane to sketch on or to cut with: it slides along its axis, tilts, and shows a grid. */
export class DrawingPlane extends SketchPlane {
  declare _planeMesh: NonNullable<IntersectionPlane['_planeMesh']>;
  _type: DrawingPlaneType;
  readonly _planeId: string;
  readonly _sliderId: string;
  readonly _numericBoxId: string;
  readonly _snapButtonId: string;
  _name: string;
  _nameToSave: string;
  /** Numbers the name of the next copy. */
  _amountOfCopies = 1;
  readonly _isCustomPlane: boolean;
  _isDefaultPlane: boolean;
  _isVisible: boolean;
  _visibleChangeTime = Date.now();
  /** The user is picking the point that the offset snaps to. */
  _isSnapping = false;
  /** In the units shown; the static limits in millimetres. */
  readonly _offset = { min: 0, max: 300, value: 0, staticMin: 0, staticMax: 300 };
  /** In degrees. */
  readonly _rotate = { min: -90, max: 90, x: 0, y: 0 };
  /** Place and axes before offset and rotation; only a custom plane keeps axes here. */
  readonly _basedPosition = new Vector3();
  readonly _basedDX = new Vector3();
  readonly _basedDY = new Vector3();
  readonly _basedNormal = new Vector3();
  _centerLines: GridCenterLines2 | null = null;
  _gridSize: number;
  _gridStep: number;
  _units: Units;
  readonly _blockedByTutorialsFeatures = {
    name: false,
    nameToSave: false,
    rotateX: false,
    rotateY: false,
    offset: false,
    save: false,
    remove: false,
    magnet: false,
    setFromPoints: false,
  };

  constructor(
    type: DrawingPlaneType | undefined,
    id: string,
    name: string,
    isDefault: boolean,
    isVisible: boolean,
    gridSize: number,
    gridStep: number,
    units: Units,
  ) {
    super();
    this._type = type ?? 'xy';
    this._planeId = id;
    this._sliderId = `${id}_slider`;
    this._numericBoxId = `${id}_editable`;
    this._snapButtonId = `${id}_snapButton`;
    this._name = name;
    this._nameToSave = name;
    this._isCustomPlane = type === 'custom';
    this._isDefaultPlane = isDefault;
    this._isVisible = isVisible;
    this._gridSize = gridSize;
    this._gridStep = gridStep;
    this._units = units;
    this.setType(this._type);
  }

  /** Back to where a plane of that type begins; upright planes stand on the floor. */
  setType(type: DrawingPlaneType): void {
    this._type = type;
    this._dx.copy(AXES[type][0]);
    this._dy.copy(AXES[type][1]);
    this._normal.crossVectors(this._dy, this._dx);
    this._nameToSave = this._name;
    this._rotate.x = 0;
    this._rotate.y = 0;
    this._offset.value = 0;
    this.updateCenter(this._basedPosition.set(0, type === 'xz' ? 0 : this._gridSize / 2, 0));
    this.updatePlaneMesh(this._gridSize, this._gridStep);
    this.updateOffsetLimits();
  }

  updateOffsetLimits(): void {
    const staticMin = this._type === 'xz' ? 0 : -this._gridSize / 2;
    const staticMax = staticMin + this._gridSize;
    const [min, max] = [staticMin, staticMax].map((limit) =>
      this._units === 'mm' ? limit : Number(this.#toShown(limit).toFixed(2)),
    );
    const value = MathUtils.clamp(this._offset.value, min, max);
    Object.assign(this._offset, { min: Math.floor(min), max: Math.ceil(max), value, staticMin, staticMax });
    const newLimits = { min, max, value };
    hooks.tellControl(this._sliderId, 'slider:limits-changed', { newLimits });
    hooks.tellControl(this._numericBoxId, 'rightbox:limits-changed', { newLimits, skipValueUpdate: true });
  }

  /** In millimetres. */
  setOffset(offset: number): void {
    const clamped = MathUtils.clamp(offset, this._offset.staticMin, this._offset.staticMax);
    this._offset.value = this.#toShown(clamped);
    this.#slideTo(clamped);
    this._planeMesh.updateMatrixWorld();
  }

  /** Moves the plane to the offset that the panel has written. */
  updateOffset(): void {
    this.setOffset(this.#readOffset());
  }

  /** Slides along its axis until it holds the point; a plane that lies along its axis stays. */
  slideTo(point: Vector3): void {
    const slope = this.#slidingAxis.dot(this._normal);
    if (Math.abs(slope) > EPSILON) this.setOffset(this.#readOffset() + this.distanceToVectorWithoutAbs(point) / slope);
  }

  /** The offset is in the units shown. */
  setOffsetAndRotation(offset: number, rotateX: number, rotateY: number): void {
    this._rotate.x = rotateX;
    this._rotate.y = rotateY;
    this._offset.value = offset;
    this.updatePlaneRotation();
    this.updateOffset();
  }

  /** An upright plane pivots about its edge on the floor. */
  updatePlaneRotation(): void {
    const type = this._type;
    const [dx, dy] = type === 'custom' ? [this._basedDX, this._basedDY] : AXES[type];
    const axis = type === 'custom' ? this._basedNormal : dy;
    const turn = MathUtils.degToRad(this._rotate.y);
    this._dx.copy(dx).applyAxisAngle(axis, turn);
    this._dy.copy(dy).applyAxisAngle(axis, turn).applyAxisAngle(this._dx, MathUtils.degToRad(this._rotate.x));
    this._normal.crossVectors(this._dx, this._dy).normalize();
    if (type !== 'xy') this._normal.negate();
    if (type === 'xy' || type === 'yz') {
      this._basedPosition.copy(this._dy).multiplyScalar(this._gridSize / 2);
      this.#slideTo(this.#readOffset());
    }
    if (type === 'xz') this._basedPosition.copy(this._planeMesh.position);
    this.updateCenter(this._planeMesh.position);
    this.updatePlaneMesh(this._gridSize, this._gridStep);
  }

  override updatePlaneMesh(size: number, gridStep = this._gridStep): void {
    super.updatePlaneMesh(size, gridStep);
  }

  protected override makeLines(size: number, gridStep: number): Object3D[] {
    const centerLines = new GridCenterLines2(size, this._dx, this._dy);
    centerLines.material.uniforms.opacity.value = CENTER_LINES_OPACITY;
    if (this._centerLines) centerLines.material.resolution.copy(this._centerLines.material.resolution);
    this._centerLines = centerLines;
    return [...super.makeLines(size, gridStep), centerLines];
  }

  /** The points must not lie on one line. */
  setFromPoints(first: Vector3, second: Vector3, third: Vector3): void {
    this.setFromCoplanarPoints(first, second, third);
    this.updatePlaneMesh(this._gridSize, this._gridStep);
    this._basedPosition.copy(this._center);
    this._basedDX.copy(this._dx);
    this._basedDY.copy(this._dy);
    this._basedNormal.copy(this._normal);
  }

  /** The plane stays where it is. */
  updateUnits(units: Units): void {
    const offset = this.#readOffset();
    this._units = units;
    this._offset.value = this.#toShown(offset);
    this.updateOffsetLimits();
  }

  updateGridDimensions(size: number, step: number): void {
    this._gridSize = size;
    this._gridStep = step;
    this.updateOffsetLimits();
    if (this._type === 'xy' || this._type === 'yz') this._basedPosition.copy(this._dy).multiplyScalar(size / 2);
    this.updateOffset();
    this.updatePlaneMesh(size, step);
  }

  /** The size of the canvas in pixels. */
  updateCenterLinesMaterialResolutions(width: number, height: number): void {
    this._centerLines?.material.resolution.set(width, height);
  }

  /** For the source of a copy: it goes back to rest, and the next copy gets the next number. */
  resetAndHide(): void {
    if (this._type === 'custom') this.setOffsetAndRotation(0, 0, 0);
    else this.setType(this._type);
    this._isVisible = false;
    this._amountOfCopies++;
  }

  beginPlaneSnap(): void {
    this._isSnapping = true;
  }

  stopPlaneSnap(): void {
    this._isSnapping = false;
  }

  get #slidingAxis(): Vector3 {
    return this._type === 'custom' ? this._basedNormal : AXES[this._type][2];
  }

  #slideTo(offset: number): void {
    const { position } = this._planeMesh;
    if (this._type === 'xz') position.y = offset;
    else position.copy(this._basedPosition).addScaledVector(this.#slidingAxis, offset);
    this.updateCenter(position);
  }

  /** The exact inverse of `#readOffset`: a plane that is read and set again must not creep off a face. */
  #toShown(millimetres: number): number {
    return unitOf(this._units).toShown(millimetres);
  }

  #readOffset(): number {
    return unitOf(this._units).toMillimetres(this._offset.value);
  }
}

declare module '../base/namespace' {
  interface KernelMembers {
    DrawingPlane: typeof DrawingPlane;
  }
}

THREEkv.DrawingPlane = DrawingPlane;
