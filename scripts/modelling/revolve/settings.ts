import { unitOf } from '../../../kernel/base/units';
import { Services } from '../../core/services';
import { HeldSettings } from '../../tools/heldSettings';

/** Lengths are millimetres. */
export type RevolveSettings = {
  angle: number;
  segments: number;
  flip: boolean;
  fillStart: boolean;
  fillEnd: boolean;
  flipOrientation: boolean;
  x: number;
  y: number;
  z: number;
  edgeMode: 'choose' | 'draw';
};

export const DEFAULTS: RevolveSettings = {
  angle: 360,
  segments: 16,
  flip: false,
  fillStart: true,
  fillEnd: true,
  flipOrientation: false,
  x: 0,
  y: 0,
  z: 0,
  edgeMode: 'choose',
};

/** The scene's Y always points up, whatever the workspace calls it. */
export const isZUp = () => Services.mainService.getOrientation() === 'XYZ';

/** As a recorded step names them. */
export const findLabels = () => ({ flip: 'Flip Normals', ...(isZUp() && { y: 'Z', z: 'Y' }) });

export const makeSettings = () =>
  new HeldSettings(DEFAULTS, { angle: { min: 1, max: 360, unit: '°' }, segments: { min: 3, max: 200 } });

/** The axis can be moved as far as the workspace is wide; in inches to the next whole one. */
export function limitOffsets(settings: HeldSettings<RevolveSettings>): void {
  const size = Services.mainService.getGridSize();
  const { millimetres } = unitOf(Services.mainService.getUnits());
  const [min, max] = [-size, size].map((limit) => Math.ceil(limit / millimetres) * millimetres);
  const limits = { min, max, decimals: 2, isLength: true, inchDecimals: 4 };
  settings.setLimits({ x: limits, y: limits, z: limits });
}
