import { Services } from '../../core/services';

/** How far a number field counts: one up, one down or not at all. A Mac tells of a slow notch as a tenth of one. */
export function readWheelStep(event: WheelEvent): number {
  const turn = Services.browserDetector.computeMouseWheelPercentage(event);
  return Math.abs(turn) < 0.5 ? 0 : Math.sign(turn);
}
