/**
 * Decodes the base64 text after the first comma into bytes; without a comma indexOf gives -1, so
 * the slice starts at 0 and the whole string is decoded.
 */
export function base64ToBlob(dataUrl: string): Blob {
  const characters = atob(dataUrl.slice(dataUrl.indexOf(',') + 1));
  const bytes = new Uint8Array(characters.length);
  for (let at = 0; at < bytes.length; at++) bytes[at] = characters.charCodeAt(at);
  return new Blob([bytes], { type: 'application/octet-stream' });
}
