/** The file in a data URL; nothing for a text that is none. */
export function decodeDataUrl(url: string): Blob | undefined {
  const comma = url.indexOf(',');
  if (!url.startsWith('data:') || comma < 0) return undefined;
  const description = url.slice('data:'.length, comma);
  const type = description.split(';')[0] || 'text/plain';
  const content = url.slice(comma + 1);
  if (!description.endsWith(';base64')) return new Blob([decodeURIComponent(content)], { type });
  return new Blob([Uint8Array.from(atob(content), (character) => character.charCodeAt(0))], { type });
}

/** An image comes as a data URL or as a file. */
export function toImageFile(image: unknown): Blob | undefined {
  return typeof image === 'string' ? decodeDataUrl(image) : image instanceof Blob ? image : undefined;
}

export function encodeDataUrl(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });
}
