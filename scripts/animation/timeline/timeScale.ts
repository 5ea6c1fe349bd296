import type { TimelineView } from './document';

/** All in pixels of the timeline. */
export const MARGIN = 20;
export const TICK_GAP = 6;

export const placeOfTime = ({ scrollTime, timeScale }: TimelineView, time: number): number =>
  (time - scrollTime) * timeScale + MARGIN;

/** In whole ticks from the left edge on. */
export function timeAtPlace({ scrollTime, timeScale }: TimelineView, x: number): number {
  // The place of a keyframe that stands on a tick may be a trace less.
  const ticks = Math.trunc(Number(((x - MARGIN) / TICK_GAP).toFixed(6)));
  return Math.max(0, scrollTime + (ticks * TICK_GAP) / timeScale);
}
