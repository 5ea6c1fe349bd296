import { Services } from '../../core/services';
import type { Tool } from '../../tools/tool';
import { describeStart } from '../../tools/tutorialSettings';
import type { Connecting } from './connecting';
import type { BevelMode } from './modeChoice';

const CATEGORY = 'editObject';
const LABELS = {
  size: 'Intensity',
  isPercentageSelected: 'Percentage',
  profileOffset: 'Bevel Offset',
  profileWeight: 'Bevel Weight',
};
const ADVANCED = ['isPercentageSelected', 'profileOffset', 'profileWeight', 'nonManifold'];
const FILL = ['fillPolygons', 'fillEdges', 'fillCorners'];

/** What the panel hides by then has no effect, and no learner could set it: it counts as never changed. */
function listIdle(toolId: string, values: { mode: BevelMode } & Record<string, unknown>): string[] {
  const [isConnected, isFillet, isSolid] = [values.mode === 'connect', toolId === 'fillet', 'nonManifold' in values];
  const hasLevel = isConnected || isFillet;
  return [
    ...(isConnected ? ['size', 'nonManifold', 'isPercentageSelected'] : []),
    ...(hasLevel ? [] : ['level']),
    ...(hasLevel && Number(values['level']) > 1 ? [] : ['profileOffset']),
    ...(isConnected || (isFillet && isSolid) ? [] : ['profileWeight']),
    ...(isConnected || isSolid ? [] : FILL),
  ];
}

/** The answers and the faces that a connection took. */
function recordConnection(tool: Tool, { answer, marks, usedDeleteSelected, listPickedFaces }: Connecting): void {
  const { tutorialRecordService: recorder, threejsService } = Services;
  if (!answer) return;
  const [buttonId, name] = answer === 'continue' ? ['bevelContinue', 'Continue'] : ['bevelDelete', 'Remove Faces'];
  recorder.recordPressToolButton(buttonId, name, 'change mode', CATEGORY);
  if (answer === 'continue') return;
  const [{ uuid }] = threejsService.getSelectedObjects();
  const picked = listPickedFaces();
  recorder.recordBevelRemoveFaceSelection(
    tool.id,
    tool.typeId,
    tool.getName(),
    uuid,
    { ...marks },
    picked,
    usedDeleteSelected,
  );
  recorder.recordPressToolButton('bevelConfirmDeletion', 'Confirm', 'confirm deleted faces.', CATEGORY);
}

/** Does nothing unless a tutorial is being recorded. */
export function recordBevel<Values extends { mode: BevelMode } & Record<string, unknown>>(
  tool: Tool,
  values: Values,
  defaults: Values,
  connecting: Connecting | undefined,
): void {
  const { tutorialRecordService: recorder } = Services;
  if (!recorder.getTutorialRecordingStatus()) return;
  const { mode, ...settings } = values;
  const idle = listIdle(tool.id, values);
  const used = Object.fromEntries(
    Object.entries(settings).map(([name, value]) => [name, idle.includes(name) ? defaults[name] : value]),
  );
  const isAdvanced = [...ADVANCED, ...FILL].some((name) => name in used && used[name] !== defaults[name]);
  recorder.recordToolActivation(...describeStart(tool), CATEGORY, false);
  recorder.recordToolParameterChange(tool.id, tool.getName(), CATEGORY, { mode }, { mode: 'convert' });
  if (mode === 'connect' && connecting) recordConnection(tool, connecting);
  recorder.recordToolParameterChange(tool.id, tool.getName(), CATEGORY, used, defaults, LABELS, isAdvanced);
  recorder.recordToolFinalization(tool.id, tool.getName(), CATEGORY);
}
