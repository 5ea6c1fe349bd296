/*
 * Routes a typed value to the current drawing mode. Measurements go straight to the handlers of
 * the mode, while x, y and z first pass the tutorial's check, then switch the measurement boxes
 * and redraw the preview. Without a mode nothing happens.
 */
import type { Vector3 } from 'three';
import type { DrawingMode } from './contracts';
import type { Drawing } from './drawing';
import { LABEL_IDS, type LabelFieldName } from './drawingLabels';

/** Typed coordinates hold the next point; lengths and angles wait. */
function takeCoordinate(
  { host, labels, listener }: Drawing,
  mode: DrawingMode,
  field: 'x' | 'y' | 'z',
  value: number | undefined,
  pointer: Vector3,
): void {
  const id = LABEL_IDS[field];
  // Must come first: a blocked entry returns before the measurement boxes or the preview change.
  if (host.tutorial.isPlaying && !host.tutorial.canTypeInto(id)) {
    labels.fields[field].resetFlags();
    listener.optionBlockedByTutorial();
    return;
  }
  if (labels.isPointTyped) {
    for (const label of ['label1', 'label2'] as const) {
      labels.enable(label, false);
      host.changeLabelTooltip(label, 'measurementsTogetherWithPoint', 'length');
    }
  } else mode.showMeasurements();
  mode.showPreview({ point: labels.getStartPoint(pointer), snap: 'none', isPressed: false });
  // An undefined value still refreshes the preview above but isn't reported as typed; 0 is.
  if (host.tutorial.isPlaying && value !== undefined) host.tutorial.typed(id, value);
}

/** Passes on what was typed into a box; what isn't typed follows the pointer. */
export function takeTyped(drawing: Drawing, field: LabelFieldName, value: number | undefined, pointer: Vector3): void {
  const { mode } = drawing;
  if (!mode) return;
  if (field === 'label1') mode.handleLabel1Update(value);
  else if (field === 'label2') mode.handleLabel2Update(value);
  else takeCoordinate(drawing, mode, field, value, pointer);
}
