/** How the tracer goes on where two dark pixels touch in a corner; it knows them by their places here. */
export const TURN_POLICIES = ['black', 'white', 'left', 'right', 'minority', 'majority', 'random'] as const;
export type TurnPolicy = (typeof TURN_POLICIES)[number];

export interface TraceSettings {
  /** Pixels up to this brightness, from 0 to 1, are dark. */
  blacklevel: number;
  /** Traces the light parts. */
  invert: boolean;
  turnpolicy: TurnPolicy;
  /** The largest speckle that is dropped, in pixels. */
  turdsize: number;
  /** The higher, the fewer corners. */
  alphamax: number;
  /** Leaves the curves as short as they were found. */
  longcurve: boolean;
  opttolerance: number;
  /** Points are rounded to 1 / `unit` of a pixel. */
  unit: number;
}

export interface TraceRequest {
  /** A BMP file of 32 bits per pixel. */
  buffer?: ArrayBuffer;
  settings: TraceSettings;
}

export type TraceReply = 'ready' | { svg: string } | { print: string } | { printErr: string };
