import { Services } from '../../core/services';

/** A browser lets a page open a window only for some seconds after a click. What took longer asks for another one. */
export async function mayOpenWindow(message: string, buttonText: string): Promise<boolean> {
  if (navigator.userActivation.isActive) return true;
  const open = { value: true, text: buttonText, isDefault: true };
  return Services.dialogsHelper.makeChoice({ message, choices: [open], showDefaultCancel: true });
}
