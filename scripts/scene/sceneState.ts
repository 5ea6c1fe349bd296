import type { Units } from '../../kernel/base/units';
import type { GridSettings, OrientationMode } from './grid/gridSettings';

/** What the service knows beside the scene itself. */
export interface SceneState {
  units: Units;
  stepValue: number;
  linePrecision: number;
  isRecordingAnimation: boolean;
  /** What the grid showed before a sketch hid it. */
  beforeDrawing: GridSettings['show'] | undefined;
  /** How many views there were before some were borrowed. */
  viewsBefore: number | undefined;
  /** What a preview has made of the workspace's size for as long as it shows. */
  lentRoom: { from: number; to: number } | undefined;
  beforeTutorial: { units: Units; orientation: OrientationMode; size: number; step: number } | undefined;
  /** False while the scene is being made: renderer and cameras, which need it, take over its state when they are. */
  complete: boolean;
}
