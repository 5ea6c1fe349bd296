import { Vector3 } from 'three';
import type { IntersectionPlane } from '../geometry/intersectionPlane';
import type { DrawingHit, DrawingSnapSettings, SnapKind } from './contracts';
import type { Drawing } from './drawing';
import { roundWithinPlane } from './measurements';
import { applySteps, findLockedDirection, type StepContext } from './steps';
import { findTopologySnap } from './topologySnap';

const HELPING_POINT_REACH = 3;
/** Of the grid step. */
const GRID_REACH = 0.2;
const MIRROR_REACH = 2;

export const DEFAULT_SNAPPING: DrawingSnapSettings = {
  autoPrecision: false,
  decimalPrecision: 10,
  autoAnglePrecision: false,
  anglePrecision: 15,
  snapToActiveProfile: true,
  snapToAllProfiles: true,
  snapToObjects: true,
  snapToGridVertices: false,
  overrideStepSize: false,
};

/** What a place under the pointer is drawn to: the grid, vertices and edges nearby, steps, and its mirror image. */
export class PointerSnapping {
  helpingPoints: readonly Vector3[] = [];
  readonly #drawing: Drawing;
  #lockedDirection: Vector3 | undefined;

  constructor(drawing: Drawing) {
    this.#drawing = drawing;
  }

  /** The next stroke may go another way. */
  releaseDirection(): void {
    this.#lockedDirection = undefined;
  }

  /** Snapping and steps, in the order that the settings give. */
  place(hit: DrawingHit, isDrag: boolean): { point: Vector3; snap: SnapKind } {
    const { snapSettings: settings, mode, host, isShiftPressed, isOnObject } = this.#drawing;
    const point = new Vector3();
    const corner = host.tutorial.isPlaying ? undefined : this.#findGridCorner(hit);
    const reach = this.#drawing._gridStep * GRID_REACH;
    const isOnGrid = settings.snapToGridVertices && corner !== undefined && corner.distanceTo(hit.point) <= reach;
    const isTrail = isDrag && mode?.dragKind === 'trail';
    const near = isOnGrid ? { kind: 'none' as const, point: corner } : this.#findSnap(hit, isTrail);
    const allowsAngle = mode?._allowAnglePrecision ?? false;
    const isLocked = isShiftPressed && allowsAngle && !isOnObject;
    const hasSteps = settings.autoPrecision || (allowsAngle && settings.autoAnglePrecision) || isLocked;
    const isFree = near.kind === 'none' && !isOnGrid;
    const isStepped = hasSteps && !host.tutorial.isPlaying && (isFree || !settings.overrideStepSize);
    let snap: SnapKind = 'none';
    point.copy(near.point);
    if (isStepped) {
      applySteps(point, this.#describeSteps(hit, point, allowsAngle, isLocked, isDrag));
    } else {
      snap = near.kind;
      if (near.point === hit.point) roundWithinPlane(point, this.#drawing.normalOf(hit));
    }
    if (!isTrail && (!isStepped || settings.overrideStepSize)) this.#mergeWithMirror(point);
    return { point, snap };
  }

  #mergeWithMirror(point: Vector3): void {
    const { snapSettings, mirror } = this.#drawing;
    const image = snapSettings.snapToActiveProfile && mirror?.getSymmetricalPoint(point);
    if (image && image.distanceTo(point) < MIRROR_REACH) point.lerp(image, 0.5);
  }

  /** A trail follows the hand past corners and edges. */
  #findSnap({ object, point }: DrawingHit, isTrail: boolean): { kind: SnapKind; point: Vector3 } {
    const none = { kind: 'none' as const, point };
    const { snapSettings, preview, isSteppedOnly } = this.#drawing;
    const near = this.#drawing.canSnapTo(object)
      ? findTopologySnap(object, point, this.#drawing.topologyScale())
      : none;
    if (near.kind !== 'none') return isTrail ? { kind: near.kind, point } : near;
    if (!snapSettings.snapToAllProfiles) return none;
    let reach = isSteppedOnly ? 0 : HELPING_POINT_REACH * preview.reachScale ** 2;
    let found: Vector3 | undefined;
    for (const helping of this.helpingPoints) {
      if (helping.distanceTo(point) >= reach) continue;
      reach = helping.distanceTo(point);
      found = helping;
    }
    return found ? { kind: 'vertex', point: found } : none;
  }

  /** A stroke's own plane gives way to the one that it lies in. */
  #findPlane({ object, point }: DrawingHit): IntersectionPlane | undefined {
    const { _intersectionPlane } = this.#drawing;
    const isInStroke = _intersectionPlane._planeMesh === object;
    const ownPlane = isInStroke ? (this.#drawing.findShownPlane(point) ?? _intersectionPlane) : undefined;
    return this.#drawing.planeOf(object) ?? ownPlane;
  }

  #findGridCorner(hit: DrawingHit): Vector3 | undefined {
    const plane = this.#findPlane(hit);
    if (!plane) return undefined;
    const { point } = hit;
    const { _gridStep: step } = this.#drawing;
    const corner = plane.projectPoint(new Vector3().copy(point)).divideScalar(step).round().multiplyScalar(step);
    return plane.unprojectPoint(corner);
  }

  #describeSteps(
    hit: DrawingHit,
    point: Vector3,
    allowsAngle: boolean,
    isLocked: boolean,
    isDrag: boolean,
  ): StepContext {
    const { mode, target, snapSettings: settings, _anglePlane, _intersectionPlane, isOnObject } = this.#drawing;
    const read = (stored: Vector3 | null | undefined) => stored && target.toScene(new Vector3().copy(stored));
    const kind = mode?.steps ?? 'length';
    const points = [read(mode?._lastPoint) ?? undefined, read(mode?._prevPoint) ?? undefined];
    const [last, previous] = kind === 'aroundFirst' ? points.toReversed() : points;
    if (isLocked && isDrag && last) this.#lockedDirection ??= findLockedDirection(point, last, _anglePlane);
    const widthSteps = { width: 1, halfWidth: 0.5 } as const;
    return {
      settings,
      last,
      previous,
      anglePlane: _anglePlane,
      strokePlane: _intersectionPlane,
      plane: this.#findPlane(hit),
      allowsAngle,
      isLocked,
      lockedDirection: this.#lockedDirection,
      stepsCoordinates: kind === 'coordinates',
      widthStep: kind === 'width' || kind === 'halfWidth' ? settings.decimalPrecision * widthSteps[kind] : undefined,
      isOnObject,
    };
  }
}
