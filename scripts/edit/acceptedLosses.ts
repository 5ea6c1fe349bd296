import type { SceneObject } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';
import { text } from '../core/texts';
import { haveSeveralDrawings } from '../scene/objects/storedDrawings';

async function isAccepted(choiceId: string, message: string): Promise<boolean> {
  const answer = await Services.dialogsHelper.makeChoice({
    choiceId,
    title: text('dialogs/toolChange/title'),
    message,
    buttonSizeClass: 'btn-yes-or-no-size',
    choices: [{ value: true, text: text('buttons/yes'), isDefaultOption: true }],
    showDefaultCancel: true,
  });
  return answer === true;
}

/** Asks before a command whose result can't keep the animations of the selected objects. */
export async function isAnimationLossAccepted(newToolName: string): Promise<boolean> {
  const { mainService, threejsService } = Services;
  if (!mainService.isObjectSelectionModeOn() || !threejsService.checkIfSelectedObjectsHaveAnimationsRecorded()) {
    return true;
  }
  return isAccepted('animationResetWarnOnToolSwitch', text('messages/confirmAnimationsReset', { newToolName }));
}

/** Asks before a command that makes one object of several with drawing sheets. */
export const isDrawingLossAccepted = async (newToolName: string, objects: readonly SceneObject[]): Promise<boolean> =>
  !haveSeveralDrawings(objects) ||
  isAccepted('drawingResetWarnOnToolSwitch', text('messages/confirmDrawingReset', { newToolName }));
