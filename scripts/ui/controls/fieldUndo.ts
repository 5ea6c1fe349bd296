/** The browser has one undo list for the whole page: Ctrl+Z would go on in other fields, also behind a dialog. */
function keepToItsField(event: InputEvent): void {
  if (event.inputType.startsWith('history') && event.target !== document.activeElement) event.preventDefault();
}

document.addEventListener('beforeinput', keepToItsField, true);
