import type { StepData } from '../../../kernel/tutorial/steps';
import { Services } from '../../core/services';
import { taught } from '../taughtServices';
import { waitUntil } from './waiting';

/** Does a step the way the learner would; whatever it reaches reports to the player. */
export type StepAction = () => unknown;

export const AUTO_PLAY_SOURCE = 'tutorialAutoplaying';

const PATIENCE_WITH_CONTROL = 10_000;

/** Buttons whose ids hold a number, by how those begin. */
const NUMBERED_BUTTONS = [
  ['image_', 'referenceImageService'],
  ['macroStepRemove_', 'copyOffsetService'],
  ['removeLoftRail_', 'loftService'],
] as const;

/** Ids come from files, so only what stands here can ever be pressed. */
const buttons = new Map<string, StepAction>();

/** Each tool area tells in its "tutorialButtons.ts" how the buttons that it records are pressed. */
export function addTutorialButtons(actions: Readonly<Record<string, StepAction>>): void {
  for (const [id, action] of Object.entries(actions)) {
    if (buttons.has(id)) throw new Error(`Tutorials know the button ${id} already.`);
    buttons.set(id, action);
  }
}

export const byCommand =
  (commandId: string): StepAction =>
  () =>
    Services.commandsManager.tryUseCommand(commandId, AUTO_PLAY_SOURCE);

/** Waits until the panel, picker or dialog is there whose control has that `data-button-id`. */
export async function clickButton(buttonId: string): Promise<void> {
  const find = () => document.querySelector<HTMLElement>(`[data-button-id="${CSS.escape(buttonId)}"]:not(:disabled)`);
  if (!(await waitUntil(find, PATIENCE_WITH_CONTROL))) throw new Error(`The button ${buttonId} isn't there.`);
  find()?.click();
}

/** The actions of buttons that need no more than a click. */
export const byClick = (...buttonIds: string[]): Record<string, StepAction> =>
  Object.fromEntries(buttonIds.map((id) => [id, () => clickButton(id)]));

export const findButton = ({ buttonId }: { buttonId: string }): StepAction | undefined => buttons.get(buttonId);

export function findToolButton(data: StepData<'pressToolButton'>): StepAction | undefined {
  const { buttonId } = data;
  const [, owner] = NUMBERED_BUTTONS.find(([start]) => buttonId.startsWith(start)) ?? [];
  const press = owner && taught(owner, 'invokeButtonPress');
  return press ? () => press(buttonId) : findButton(data);
}

/** The tools that record it listen to the keyboard themselves. */
function pressEscape(): void {
  const key = { key: 'Escape', code: 'Escape', keyCode: 27, bubbles: true, cancelable: true };
  for (const type of ['keydown', 'keyup']) document.body.dispatchEvent(new KeyboardEvent(type, key));
}

const HOT_KEYS = new Map<string, StepAction>([['esc', pressEscape]]);

export const findHotKey = ({ hotKeyId }: StepData<'pressHotKey'>): StepAction | undefined => HOT_KEYS.get(hotKeyId);
