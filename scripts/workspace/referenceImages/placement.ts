import { type Camera, MathUtils, Vector3 } from 'three';
import {
  type ReferenceHandle,
  ReferenceImage,
  type ReferenceImageData,
  type ReferenceImages,
  type ReferencePlane,
  type ReferencePlaneName,
} from '../../../kernel/scene/referenceImages';
import type { ReferenceImageSettings } from '../../scene/grid/gridSettings';

/** A picture that has its record. */
export type PlacedImage = ReferenceImage & { _data: ReferenceImageData };
const HANDLE_NAMES = ['move', 'scale1', 'scale2', 'scale3', 'scale4'] as const;
export type HandleName = (typeof HANDLE_NAMES)[number];

const QUARTER = Math.PI / 2;
/** Half the workspace along each axis, then quarter turns about X and Y. */
const WALLS: Record<ReferencePlaneName, [x: number, y: number, z: number, turnX: number, turnY: number]> = {
  right: [1, 1, 0, 0, 3],
  left: [-1, 1, 0, 0, 1],
  front: [0, 1, 1, 0, 2],
  back: [0, 1, -1, 0, 0],
  // Twice as high as the workspace, so that it does not cut what is modelled.
  top: [0, 4, 0, 1, 0],
  bottom: [0, 0, 0, 3, 0],
};
const DEFAULTS = { scale: 300, x: 0, y: 0, z: 0, rotation: 0, opacity: 100 };

const viewing = new Vector3();
const facing = new Vector3();
const place = new Vector3();

export const listImages = ({ images }: ReferenceImages): PlacedImage[] =>
  images.children.filter((child): child is PlacedImage => child instanceof ReferenceImage && !!child._data);

export const listHandles = ({ gizmos }: ReferenceImage): ReferenceHandle[] => HANDLE_NAMES.map((name) => gizmos[name]);

export const nameOfHandle = ({ gizmos }: ReferenceImage, handle: ReferenceHandle): HandleName =>
  HANDLE_NAMES.find((name) => gizmos[name] === handle) ?? 'move';

/** A stored record may be damaged: the picture then lies where a new one does. */
export function readRecord(record: Partial<ReferenceImageSettings>) {
  const numbers = Object.entries(DEFAULTS).map(([name, value]) => {
    const stored = record[name as keyof typeof DEFAULTS];
    return [name, Number.isFinite(stored) ? stored : value];
  });
  return {
    ...record,
    ...(Object.fromEntries(numbers) as typeof DEFAULTS),
    plane: (Object.hasOwn(WALLS, record.plane ?? '') ? record.plane : 'bottom') as ReferencePlaneName,
    isVisible: record.isVisible !== false,
    isLocked: record.isLocked === true,
  };
}

export function placePlanes({ planes }: ReferenceImages, size: number): void {
  for (const [name, [x, y, z, turnX, turnY]] of Object.entries(WALLS)) {
    const plane = planes[name as ReferencePlaneName];
    plane.position.set(x, y, z).multiplyScalar(size / 2);
    plane.rotation.set(turnX * QUARTER, turnY * QUARTER, 0);
    plane.scale.set(2 * size, 2 * size, 1);
    plane.updateMatrixWorld();
  }
}

/** The picture stays within the workspace. */
export function placeImage(image: PlacedImage, { planes }: ReferenceImages, size: number): void {
  const { _data: data } = image;
  data.x = MathUtils.clamp(data.x, -size / 2, size / 2);
  data.y = MathUtils.clamp(data.y, 0, size);
  data.z = MathUtils.clamp(data.z, -size / 2, size / 2);
  image.rotation.copy(planes[data.plane].rotation);
  image.rotateZ(data.rotation * QUARTER);
  image.position.set(data.x, data.y, data.z);
  image.scale.setScalar(data.scale);
  image.updateMatrixWorld();
}

export function isFacing(plane: ReferencePlane, camera: Camera): boolean {
  camera.getWorldDirection(viewing);
  return viewing.dot(plane.getWorldDirection(facing)) < 0;
}

/** Handles keep their size on the screen. */
export function sizeHandles(image: PlacedImage, camera: Camera & { zoom?: number }): void {
  for (const handle of listHandles(image)) {
    const distance = camera.position.distanceTo(handle.getWorldPosition(place));
    handle.scale.setScalar((handle._scaleFactor * distance) / ((camera.zoom ?? 1) * image._data.scale));
    handle.updateMatrixWorld();
  }
}

/** In millimetres: a smaller picture could not be taken hold of again. */
const LEAST_SCALE = 1;

interface ScaledPicture {
  centre: Vector3;
  scale: number;
}

/** A corner goes to the point; the opposite one stays, and so do the proportions. */
export function scaleFromCorner(
  { _data: { xy } }: ReferencePlane,
  { centre, corner, opposite, scale }: { centre: Vector3; corner: Vector3; opposite: Vector3; scale: number },
  point: Vector3,
): ScaledPicture {
  const shares = xy.map((axis) => (point[axis] - opposite[axis]) / (corner[axis] - opposite[axis]));
  const share = Math.min(...shares.filter(Number.isFinite));
  const longest = Math.max(...xy.map((axis) => Math.abs(corner[axis] - opposite[axis])));
  const kept = Math.sign(share || 1) * Math.max(Math.abs(share), LEAST_SCALE / longest);
  const moved = centre.clone();
  for (const axis of xy) moved[axis] = opposite[axis] + ((corner[axis] - opposite[axis]) * kept) / 2;
  return { centre: moved, scale: Math.max(LEAST_SCALE, scale * Math.abs(kept)) };
}
