import type { BrushName } from '../../../kernel/sculpt/brushManager';

/** What a brush may read besides its size. */
type BrushOption = 'intensity' | 'stamping' | 'culling' | 'alpha' | 'accumulate' | 'clay';

interface Brush {
  name: BrushName;
  options: readonly BrushOption[];
  /** Words that find it. */
  aliases: readonly string[];
  hasDirection?: true;
}

const STAMPING = ['intensity', 'stamping', 'culling'] as const;

/** By the ids of their tools, in the order of the panel. */
export const BRUSHES: Readonly<Record<string, Brush>> = {
  brush: {
    name: 'BRUSH',
    options: [...STAMPING, 'alpha', 'accumulate', 'clay'],
    aliases: ['clay', 'standard brush'],
    hasDirection: true,
  },
  flatten: { name: 'FLATTEN', options: [...STAMPING, 'alpha', 'accumulate'], aliases: ['level'] },
  inflate: { name: 'INFLATE', options: [...STAMPING, 'alpha'], aliases: ['swell'], hasDirection: true },
  smooth: { name: 'SMOOTH', options: STAMPING, aliases: ['soften'] },
  crease: { name: 'CREASE', options: STAMPING, aliases: ['fold', 'groove'], hasDirection: true },
  move: { name: 'MOVE', options: ['intensity'], aliases: ['grab'], hasDirection: true },
  drag: { name: 'DRAG', options: [], aliases: ['pull'] },
  pinch: { name: 'PINCH', options: STAMPING, aliases: ['sharpen'], hasDirection: true },
  twist: { name: 'TWIST', options: ['culling'], aliases: ['swirl'] },
  masking: { name: 'MASKING', options: STAMPING, aliases: ['freeze', 'protect'] },
};

export const DEFAULT_SETTINGS = {
  /** In percent. */
  intensity: 20,
  /** The radius, in pixels. */
  size: 20,
  positive: true,
  lockPosition: false,
  clay: true,
  culling: false,
  accumulate: true,
  continuous: false,
  /** The resolution of a remesh. */
  tolerance: 180,
};

export type BrushSettings = typeof DEFAULT_SETTINGS;

export const LIMITS = { intensity: { min: 1, max: 100 }, size: { min: 1, max: 200 }, tolerance: { min: 2, max: 250 } };

/** The settings among a plain object's own fields; the others get their defaults. */
export function ClearUp(stored: Partial<BrushSettings> = {}): BrushSettings {
  const known = Object.entries(stored).filter(([name]) => Object.hasOwn(DEFAULT_SETTINGS, name));
  return { ...DEFAULT_SETTINGS, ...Object.fromEntries(known) };
}
