const toPercent = (character: string) =>
  Array.from(
    new TextEncoder().encode(character),
    (byte) => `%${byte.toString(16).toUpperCase().padStart(2, '0')}`,
  ).join('');

/** Ids come from projects and catalogues of others: in a path or a property line they can only ever be a name. */
export const encodeName = (id: string) => id.replace(/[^\w-]/gu, toPercent);

export function decodeName(name: string): string {
  try {
    return decodeURIComponent(name);
  } catch {
    // No file of ours: it keeps the name that it has.
    return name;
  }
}

export const meshFileName = (uuid: string) => `${encodeName(uuid)}.ply`;
export const textureFileName = (uuid: string) => `${encodeName(uuid)}.png`;
export const hdriFileName = (installedName: string) => `${encodeName(installedName)}.exr`;
