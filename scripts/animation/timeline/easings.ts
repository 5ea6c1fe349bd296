import { Easing } from 'three/addons/libs/tween.module.js';

type EasingCurve = (share: number) => number;

const KINDS = {
  quadratic: Easing.Quadratic,
  cubic: Easing.Cubic,
  sinusoidal: Easing.Sinusoidal,
  back: Easing.Back,
  elastic: Easing.Elastic,
  bounce: Easing.Bounce,
};

/** In the order of the selectors. Projects store the names. */
export const TimelineEasingTable: Readonly<Record<string, EasingCurve>> = {
  none: (share) => (share < 1 ? 0 : 1),
  linear: (share) => share,
  ...Object.fromEntries(
    Object.entries(KINDS).flatMap(([name, curves]) =>
      (['In', 'Out', 'InOut'] as const).map((ending): [string, EasingCurve] => [`${name}${ending}`, curves[ending]]),
    ),
  ),
};

/** A name of another program or a later version plays as a straight line. */
export const findEasing = (name: string): EasingCurve =>
  Object.hasOwn(TimelineEasingTable, name) ? TimelineEasingTable[name] : TimelineEasingTable.linear;
