import { findEasing } from './easings';

export interface TimelineKeyframe {
  /** In seconds. */
  time: number;
  value: number;
  /** That of the first keyframe is the layer's. */
  tween: string;
}

export interface TimelineLayer {
  /** Its identity; the label is what the user reads. */
  name: string;
  label: string;
  values: TimelineKeyframe[];
}

export interface TimelineView {
  currentTime: number;
  totalTime: number;
  /** The time at the left edge. */
  scrollTime: number;
  /** Pixels per second. */
  timeScale: number;
}

export interface TimelineDocument {
  version: string;
  modified: string;
  title: string;
  layers: TimelineLayer[];
  ui?: TimelineView;
}

export interface KeytrackUndoData extends TimelineView {
  layersData: { name: string; label: string; startTime: number; endTime: number; tween: string }[];
}

export const createView = (): TimelineView => ({ currentTime: 0, totalTime: 5, scrollTime: 0, timeScale: 60 });

export const createLayer = (name: string, label: string, start: number, end: number, tween: string): TimelineLayer => ({
  name,
  label,
  values: [
    { time: start, value: 0, tween },
    { time: end, value: 1, tween },
  ],
});

/** How far the layer's change has come; nothing for a layer without keyframes. */
export function timeAtLayer({ values }: TimelineLayer, time: number): number | undefined {
  if (values.length === 0 || time < values[0].time) return values[0]?.value;
  for (const [at, keyframe] of values.entries()) {
    if (keyframe.time === time) return keyframe.value;
    if (keyframe.time < time) continue;
    const before = values[at - 1];
    if (!before) return keyframe.value;
    if (!before.tween) return before.value;
    const share = (time - before.time) / (keyframe.time - before.time);
    return before.value + findEasing(before.tween)(share) * (keyframe.value - before.value);
  }
  return values[values.length - 1].value;
}

export const findTotalTime = (layers: readonly TimelineLayer[]): number =>
  layers.reduce((latest, { values }) => Math.max(latest, ...values.map(({ time }) => time)), 0);

export const readUndoData = (layers: readonly TimelineLayer[], view: TimelineView): KeytrackUndoData => ({
  layersData: layers.map(({ name, label, values: [start, end] }) => ({
    name,
    label,
    startTime: start.time,
    endTime: end.time,
    tween: start.tween,
  })),
  ...view,
});

/** Minutes, seconds and, where there are any, hundredths. */
export function format_friendly_seconds(time: number): string {
  const hundredths = Math.round(time * 100);
  const seconds = Math.floor(hundredths / 100);
  const rest = hundredths % 100;
  const pad = (value: number) => String(value).padStart(2, '0');
  return `${Math.floor(seconds / 60) % 60}:${pad(seconds % 60)}${rest > 0 ? `.${pad(rest)}` : ''}`;
}
