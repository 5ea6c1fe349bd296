import { Vector3 } from 'three';
import type { RecordedRegion, TransformationSettings } from '../../kernel/animation/animationRecords';

/** Three numbers, each 0.5 above the one before. */
export const v = (start: number) => new Vector3(start, start + 0.5, start + 1);

/** How a recorded change was made, no two numbers alike. */
export const settings: TransformationSettings = {
  manualGizmo: false,
  manualDirection: true,
  axisHeight: 3.25,
  symmetry: true,
  proportion: false,
  direction: 'x',
  localTransformation: true,
  individualTransformation: false,
  bendingPlane: 'yz',
  dynamicOrigin: true,
  reach: 7.25,
  wayInside: v(49),
  sidesInside: v(52),
  size: v(1),
  center: v(4),
  min: v(7),
  max: v(10),
  origin: v(13),
  offset: v(16),
  pivot: v(19),
  xAxis: v(22),
  yAxis: v(25),
  zAxis: v(28),
};

export const region: RecordedRegion = {
  _verticesToTransform: [1, 0],
  _pieces: [0, 1],
  _min: v(31),
  _max: v(34),
  _center: v(37),
  _normal: v(40),
  _size: v(43),
  _localSize: v(46),
};
