/**
 * The browser has one undo list for the whole page: Ctrl+Z would go on in other fields, also behind a dialog. Within a
 * dialog it may, or what was typed before the last field would stay for good.
 */
export function keepUndoToItsField(page: Document): void {
  const refuse = (event: InputEvent) => {
    if (!event.inputType.startsWith('history') || event.target === page.activeElement) return;
    const dialog = page.activeElement?.closest('dialog, [aria-modal="true"]');
    if (!(event.target instanceof Node && dialog?.contains(event.target))) event.preventDefault();
  };
  page.addEventListener('beforeinput', refuse, true);
}
