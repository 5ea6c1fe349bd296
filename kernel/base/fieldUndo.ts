/** The browser has one undo list for the whole page: Ctrl+Z would go on in other fields, also behind a dialog. */
export function keepUndoToItsField(page: Document): void {
  const refuse = (event: InputEvent) => {
    if (event.inputType.startsWith('history') && event.target !== page.activeElement) event.preventDefault();
  };
  page.addEventListener('beforeinput', refuse, true);
}
