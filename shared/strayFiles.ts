/** The browser would leave the page for a file that is dropped where nobody takes it, or save a copy of it. */
export function refuseStrayFiles(page: Pick<Window, 'addEventListener'>): void {
  const refuse = (event: DragEvent) => {
    const takesFiles = event.target instanceof HTMLInputElement;
    if (event.defaultPrevented || takesFiles || !event.dataTransfer?.types.includes('Files')) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'none';
  };
  page.addEventListener('dragover', refuse);
  page.addEventListener('drop', refuse);
}
