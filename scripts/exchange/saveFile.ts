const UNSAFE = /[/\\:\p{Cc}]/gu;

/** Names of objects may hold what file systems read as folders. */
export const toFileName = (name: string): string => name.replace(UNSAFE, '_');

/** On the desktop the user chooses the place, or none; a browser puts the file where its downloads go. */
export async function saveFile(content: Blob, fileName: string): Promise<boolean> {
  if (globalThis.desktopBridge) {
    const isSaved = await globalThis.desktopBridge.save(new Uint8Array(await content.arrayBuffer()), fileName);
    return isSaved !== false;
  }
  const link = document.createElement('a');
  link.href = URL.createObjectURL(content);
  link.download = fileName;
  link.click();
  // The browser reads the file after this turn; large ones take a while.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
  return true;
}
