import { Services } from '../../core/services';
import { text } from '../../core/texts';
import type { Tool } from '../../tools/tool';
import { describeStart } from '../../tools/tutorialSettings';
import type { PathPick } from '../../tutorials/record/toolUse';
import type { PackedMacro } from './macro';
import { type ExtrusionSettings, nameDuplicateMode } from './options';

/** What one Apply, or the last step, was made with. */
export interface AppliedUse {
  settings: ExtrusionSettings;
  macro: PackedMacro;
  path?: PathPick;
}

const listLabels = (isInset: boolean) => ({
  isDuplicated: nameDuplicateMode(isInset),
  isCutIntersection: text('extrusion/isCutIntersection'),
  isJoined: text('extrusion/isJoined'),
  isCreateMesh: text('extrusion/isCreateMesh'),
  isFillTop: text('extrusion/isFillTop'),
  isFillBottom: text('extrusion/isFillBottom'),
  isFillHoles: text('extrusion/isFillHoles'),
  useFaceNormals: text('extrusion/useFaceNormals'),
});

/** Settings that had no effect on the use stay as they were, so that no step asks for them. */
function listTaughtValues({ settings, path }: AppliedUse, previous: ExtrusionSettings): ExtrusionSettings {
  const { useVertexNormals, useSideExtrusion, isDuplicated, extrusionAmount, useFaceNormals } = previous;
  const round = (amount: number) => Number(amount.toFixed(2));
  const isFillHoles = settings.isCreateMesh ? settings.isFillHoles : previous.isFillHoles;
  return {
    ...settings,
    extrusionAmount: round(settings.extrusionAmount),
    insetAmount: round(settings.insetAmount),
    isFillHoles,
    holesExtrusionAmount: isFillHoles ? settings.holesExtrusionAmount : previous.holesExtrusionAmount,
    ...(path ? { useVertexNormals, useSideExtrusion, isDuplicated, extrusionAmount } : { useFaceNormals }),
  };
}

/** The last of the uses is the one that ended the tool. */
export function recordUses(tool: Tool, defaults: ExtrusionSettings, uses: readonly AppliedUse[]): void {
  const { tutorialRecordService: recorder } = Services;
  if (!recorder.getTutorialRecordingStatus()) return;
  const labels = listLabels(tool.id === 'inset');
  let previous = defaults;
  for (const [index, use] of uses.entries()) {
    const values = listTaughtValues(use, previous);
    const steps = use.macro.steps.map(({ operation, amount, ...axisValues }) => ({ operation, amount, axisValues }));
    const macro = { repeat: use.macro.repeat, steps };
    recorder.recordExtrusionAndMacro(
      ...describeStart(tool),
      'editObject',
      values,
      previous,
      labels,
      macro,
      index === 0,
      index < uses.length - 1,
      !!use.path,
      use.path,
    );
    previous = { ...values, isJoined: false };
  }
  recorder.refreshLastPickingMode();
}
