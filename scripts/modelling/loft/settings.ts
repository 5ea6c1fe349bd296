import type { LoftParameters } from '../../../kernel/algorithms/loft/parametricLoft';

/** Those of the outlines are called "segment_0_smoothOut" and so on, as tutorials know them. */
export type LoftSettings = LoftParameters & Record<string, unknown>;

export const DEFAULTS: LoftParameters & Record<string, unknown> = {
  smoothness: 32,
  closeLoft: false,
  fillFirst: true,
  fillLast: true,
  quads: true,
};

export const SHARP_CORNERS = 'smoothOut';
