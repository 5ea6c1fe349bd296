import { Matrix4, Vector3 } from 'three';
import type { PlainPoint } from '../../../kernel/geometry/contracts';
import { IntersectionPlane } from '../../../kernel/geometry/intersectionPlane';

export type MirrorSide = 'front' | 'back' | 'top' | 'bottom' | 'left' | 'right';

export type MirrorSettings = {
  mirrorMode: 'plane' | 'line' | 'point';
  edgeMode: 'choose' | 'draw';
  /** Without a copy "front", "top" and "left" stand for their pairs. */
  direction: MirrorSide | 'custom';
  createCopy: boolean;
  /** These three count with a copy only. */
  offset: number;
  rotateX: number;
  rotateY: number;
};

export const MIRROR_DEFAULTS: MirrorSettings = {
  mirrorMode: 'plane',
  edgeMode: 'choose',
  direction: 'front',
  createCopy: false,
  offset: 0,
  rotateX: 0,
  rotateY: 0,
};

/** What was picked in the view, in plain values: strokes are stored. */
export interface MirrorPicks {
  pointData: { isSet: boolean; vertexId: number; meshUUID: string; point: PlainPoint };
  edgeData: { isSet: boolean; edgeId: number; meshUUID: string; pointA: PlainPoint; pointB: PlainPoint };
  drawPlaneData: { isSet: boolean; pointA: PlainPoint; pointB: PlainPoint; pointC: PlainPoint };
}

/** Of the objects as they were when the tool opened. */
export interface MirrorBox {
  min: Vector3;
  max: Vector3;
}

type Axis = 'x' | 'y' | 'z';

interface Side {
  axis: Axis;
  isHigh: boolean;
  /** The plane tilts about these two. */
  tilts: [Vector3, Vector3];
}

const SIDES: Record<MirrorSide, Side> = {
  front: { axis: 'z', isHigh: true, tilts: [new Vector3(1, 0, 0), new Vector3(0, -1, 0)] },
  back: { axis: 'z', isHigh: false, tilts: [new Vector3(-1, 0, 0), new Vector3(0, 1, 0)] },
  top: { axis: 'y', isHigh: true, tilts: [new Vector3(-1, 0, 0), new Vector3(0, 0, -1)] },
  bottom: { axis: 'y', isHigh: false, tilts: [new Vector3(-1, 0, 0), new Vector3(0, 0, 1)] },
  left: { axis: 'x', isHigh: false, tilts: [new Vector3(0, 0, -1), new Vector3(0, 1, 0)] },
  right: { axis: 'x', isHigh: true, tilts: [new Vector3(0, 0, 1), new Vector3(0, 1, 0)] },
};

const toVector = ({ x, y, z }: PlainPoint): Vector3 => new Vector3(x, y, z);
const toRadians = (degrees: number): number => (degrees * Math.PI) / 180;

export const sizeAlong = ({ min, max }: MirrorBox, direction: MirrorSide): number =>
  max[SIDES[direction].axis] - min[SIDES[direction].axis];

function makeCustomPlane({ pointA, pointB, pointC }: MirrorPicks['drawPlaneData']): IntersectionPlane {
  return new IntersectionPlane(false).setFromCoplanarPoints(toVector(pointA), toVector(pointB), toVector(pointC));
}

/** The plane that the objects are mirrored across when the originals stay. */
export function findMirrorPlane(settings: MirrorSettings, box: MirrorBox, picks: MirrorPicks): IntersectionPlane {
  const { direction, offset, rotateX, rotateY } = settings;
  const middle = box.min.clone().add(box.max).divideScalar(2);
  const [point, normal] = [middle.clone(), new Vector3()];
  let [pivot, tilts] = [middle, [new Vector3(), new Vector3()]];
  if (direction === 'custom') {
    const { _center, _normal, _dx, _dy } = makeCustomPlane(picks.drawPlaneData);
    [pivot, tilts] = [_center, [_dx, _dy]];
    normal.copy(_normal);
    point.copy(_center).addScaledVector(_normal, offset);
  } else {
    const { axis, isHigh, tilts: own } = SIDES[direction];
    tilts = own;
    normal[axis] = isHigh ? 1 : -1;
    point[axis] = isHigh ? box.max[axis] + offset : box.min[axis] - offset;
  }
  for (const [place, angle] of [rotateX, rotateY].entries()) {
    if (angle === 0) continue;
    point.sub(pivot).applyAxisAngle(tilts[place], toRadians(angle)).add(pivot);
    normal.applyAxisAngle(tilts[place], toRadians(angle));
  }
  return new IntersectionPlane().setFromPointAndNormal(point, normal);
}

function reflectAcross(point: Vector3, { x, y, z }: Vector3): Matrix4 {
  const distance = 2 * (x * point.x + y * point.y + z * point.z);
  const [xy, xz, yz] = [-2 * x * y, -2 * x * z, -2 * y * z];
  return new Matrix4().set(
    ...([1 - 2 * x * x, xy, xz, x * distance] as const),
    ...([xy, 1 - 2 * y * y, yz, y * distance] as const),
    ...([xz, yz, 1 - 2 * z * z, z * distance] as const),
    ...([0, 0, 0, 1] as const),
  );
}

/** Without a copy an object stays where it is, and several change places about their common middle. */
function reflectInPlace({ direction }: MirrorSettings, { min, max }: MirrorBox, picks: MirrorPicks, place: Vector3) {
  if (direction === 'custom') return reflectAcross(place, makeCustomPlane(picks.drawPlaneData)._normal);
  const { axis } = SIDES[direction];
  const normal = new Vector3();
  normal[axis] = 1;
  const isPair = direction === 'front' || direction === 'top' || direction === 'left';
  return reflectAcross(isPair ? min.clone().add(max).divideScalar(2) : place, normal);
}

function turnAbout(a: Vector3, b: Vector3): Matrix4 {
  const axis = b.clone().sub(a).normalize();
  const from = new Matrix4().makeTranslation(a.clone().negate());
  return new Matrix4().makeTranslation(a).multiply(new Matrix4().makeRotationAxis(axis, Math.PI)).multiply(from);
}

/** What moves an object at that place to its mirror image, in the scene; nothing while a pick is missing. */
export function findMirrorMatrix(
  settings: MirrorSettings,
  box: MirrorBox,
  picks: MirrorPicks,
  place: Vector3,
): Matrix4 | undefined {
  const { pointData, edgeData } = picks;
  if (settings.mirrorMode === 'line')
    return edgeData.isSet ? turnAbout(toVector(edgeData.pointA), toVector(edgeData.pointB)) : undefined;
  if (settings.mirrorMode === 'point') {
    const { x, y, z } = pointData.point;
    return pointData.isSet ? new Matrix4().makeScale(-1, -1, -1).setPosition(2 * x, 2 * y, 2 * z) : undefined;
  }
  if (!settings.createCopy) return reflectInPlace(settings, box, picks, place);
  const { _center, _normal } = findMirrorPlane(settings, box, picks);
  return reflectAcross(_center, _normal);
}

/** How far the plane may be pushed towards the middle of the box. */
export const lowestOffset = (direction: MirrorSettings['direction'], box: MirrorBox, gridSize: number): number =>
  direction === 'custom' ? -gridSize : Math.ceil(-sizeAlong(box, direction) / 2);

/** The offset that brings the plane to a point, but no farther in than the middle of the box. */
export function offsetTo(point: Vector3, settings: MirrorSettings, box: MirrorBox, picks: MirrorPicks): number {
  const { direction, rotateX, rotateY, offset } = settings;
  if (direction !== 'custom' && rotateX === 0 && rotateY === 0) {
    const { axis, isHigh } = SIDES[direction];
    const beyond = isHigh ? point[axis] - box.max[axis] : box.min[axis] - point[axis];
    return Math.max(lowestOffset(direction, box, 0), beyond);
  }
  const reached = offset + findMirrorPlane(settings, box, picks).distanceToVectorWithoutAbs(point);
  return direction === 'custom' ? reached : Math.max(lowestOffset(direction, box, 0), reached);
}

/** The offset that brings the plane to the middle of the workspace, which stands on the floor. */
export function offsetToCentre(settings: MirrorSettings, box: MirrorBox, picks: MirrorPicks, gridSize: number): number {
  if (settings.direction === 'custom') return settings.offset;
  return offsetTo(new Vector3(0, gridSize / 2, 0), { ...settings, rotateX: 0, rotateY: 0 }, box, picks);
}

export const roundOffset = (offset: number): number => Math.round(offset * 100) / 100;
