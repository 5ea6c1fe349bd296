/*
 * Lets a command go ahead at once unless object selection is on and the selected objects have
 * recorded animations; only then does a dialog decide.
 */
import { Services } from '../core/services';
import { text } from '../core/texts';

/** Asks before a command whose result can't keep the animations of the selected objects. */
export async function isAnimationLossAccepted(newToolName: string): Promise<boolean> {
  const { mainService, threejsService, dialogsHelper } = Services;
  if (!mainService.isObjectSelectionModeOn() || !threejsService.checkIfSelectedObjectsHaveAnimationsRecorded()) {
    return true;
  }
  const answer = await dialogsHelper.makeChoice({
    choiceId: 'animationResetWarnOnToolSwitch',
    title: text('dialogs/toolChange/title'),
    message: text('messages/confirmAnimationsReset', { newToolName }),
    buttonSizeClass: 'btn-yes-or-no-size',
    choices: [{ value: true, text: text('buttons/yes'), isDefaultOption: true }],
    showDefaultCancel: true,
  });
  // Compared strictly, so that any answer other than the Yes choice counts as a refusal.
  return answer === true;
}
