import type { TransformationData } from '../../../kernel/animation/animationRecords';
import { unitOf } from '../../../kernel/base/units';
import { Services } from '../../core/services';
import { listAxes } from '../../ui/controls/axisInputs';
import type { ModalHandle } from '../../ui/dialogs/modalsProvider';
import type { TimelineLayer } from '../timeline/document';
import { readState, writeState } from './film';

interface FrameDialogUse {
  /** The film or its timeline has to show the change. */
  changed(): void;
  saved(): void;
  togglePlay(): void;
}

const IN_DEGREES = ['rotate', 'twist', 'bend'];
const MOST_DEGREES = 3600;

/** Three numbers as the user reads them: lengths in his unit, turns in degrees. */
function makeRow(vector: { x: number; y: number; z: number }, isTurn: boolean) {
  const factor = isTurn ? 1 : unitOf(Services.mainService.getUnits()).millimetres;
  const max = isTurn ? MOST_DEGREES : Services.mainService.getGridSize() / factor;
  const values = listAxes().map(({ id: axis, label = axis.toUpperCase() }) => ({
    axis,
    label,
    value: vector[axis] / factor,
    min: -max,
    max,
  }));
  const take = () => {
    for (const { axis, value } of values) if (value !== vector[axis] / factor) vector[axis] = value * factor;
  };
  return { values, take };
}

/** Edits one change of the film; all of it shows at once. */
export function openFrameDialog(
  layer: TimelineLayer,
  record: TransformationData | undefined,
  use: FrameDialogUse,
): ModalHandle {
  const [start, end] = layer.values;
  const before = { label: layer.label, start: start.time, end: end.time, state: record && readState(record) };
  const delta = record && makeRow(record._delta, IN_DEGREES.includes(record._mode));
  const pivot = record && makeRow(record._origin, false);
  const model = {
    isTransformation: !!record,
    name: layer.label,
    startTime: start.time,
    endTime: end.time,
    delta: delta?.values ?? [],
    pivot: pivot?.values ?? [],
    changeName() {
      layer.label = model.name;
      use.changed();
    },
    changeTime() {
      start.time = model.startTime;
      end.time = model.endTime;
      use.changed();
    },
    deltaChanged() {
      delta?.take();
      use.changed();
    },
    pivotChanged() {
      pivot?.take();
      if (record) record._manualGizmo = true;
      use.changed();
    },
    preview: () => use.togglePlay(),
    closePopup() {
      layer.label = before.label;
      [start.time, end.time] = [before.start, before.end];
      if (record && before.state) writeState(record, before.state);
      use.changed();
      void dialog.close();
    },
    save() {
      use.saved();
      void dialog.close();
    },
  };
  const dialog = Services.dialogsHelper.openCustomDialog({
    modalId: 'editFrameModal',
    templateUrl: '~currentDeployment/modules/animation/templates/editFrameModal.html',
    backdrop: false,
    keyboard: false,
    model,
  });
  return dialog;
}
