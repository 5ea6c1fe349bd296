import { HeldSettings } from '../../tools/heldSettings';

export type FollowPathMode = 'duplicate' | 'wrap' | 'extrude';

/** Which side of the moved object looks along the path. */
export type Direction = 'Bottom / Top' | 'Back / Front' | 'Left / Right' | 'Origin Based' | 'Custom Plane';

/** Shares are per cent, `spacing` is millimetres. */
export type FollowPathSettings = {
  mode: FollowPathMode;
  direction: Direction;
  spacingEnabled: boolean;
  spacing: number;
  numberOfCopies: number;
  rangeStart: number;
  rangeEnd: number;
  fillStart: boolean;
  fillEnd: boolean;
  taper: number;
  weight: number;
  tangent: boolean;
  pivot: boolean;
  repeat: boolean;
  keepOriginalSize: boolean;
  position: number;
  mergeAllObjects: boolean;
};

export const DEFAULTS: FollowPathSettings = {
  mode: 'duplicate',
  direction: 'Back / Front',
  spacingEnabled: false,
  spacing: 0,
  numberOfCopies: 10,
  rangeStart: 0,
  rangeEnd: 100,
  fillStart: true,
  fillEnd: true,
  taper: 0,
  weight: 0,
  tangent: true,
  pivot: false,
  repeat: false,
  keepOriginalSize: false,
  position: 0,
  mergeAllObjects: false,
};

const SHARE = { min: 0, max: 100 };

export const makeSettings = () =>
  new HeldSettings(DEFAULTS, {
    numberOfCopies: { min: 1, max: 250 },
    rangeStart: SHARE,
    rangeEnd: SHARE,
    taper: { min: -99, max: 400 },
    weight: SHARE,
    position: SHARE,
  });

/** The spacing that fits the shortest path; answers the one to begin with. */
export function fitSpacing(settings: HeldSettings<FollowPathSettings>, shortest: number): number {
  const min = Math.ceil(shortest / 64);
  const spacing = Math.max(min, Math.floor(shortest / 8));
  settings.setLimits({ spacing: { min, max: Math.max(min, shortest), decimals: 2, isLength: true } });
  return spacing;
}

/** What the panel hides by then has no effect, and no learner could set it: it counts as never changed. */
export function listTaughtValues(values: FollowPathSettings, defaults: FollowPathSettings): FollowPathSettings {
  const { mode, spacingEnabled, tangent, keepOriginalSize } = values;
  const ofDuplicate: (keyof FollowPathSettings)[] = ['spacingEnabled', 'spacing', 'numberOfCopies', 'pivot'];
  const ofWrap: typeof ofDuplicate = ['repeat', 'keepOriginalSize', 'position'];
  const ofExtrude: typeof ofDuplicate = ['mergeAllObjects', 'fillStart', 'fillEnd'];
  const idle: Record<FollowPathMode, typeof ofDuplicate> = {
    duplicate: [
      ...ofWrap,
      ...ofExtrude,
      spacingEnabled ? 'numberOfCopies' : 'spacing',
      ...(tangent ? [] : (['pivot'] as const)),
    ],
    wrap: [
      ...ofDuplicate,
      ...ofExtrude,
      ...(keepOriginalSize ? (['rangeStart', 'rangeEnd', 'repeat'] as const) : (['position'] as const)),
    ],
    extrude: [...ofDuplicate, ...ofWrap],
  };
  return { ...values, ...Object.fromEntries(idle[mode].map((name) => [name, defaults[name]])) };
}
