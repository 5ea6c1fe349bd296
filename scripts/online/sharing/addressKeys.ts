const KEYS = ['object', 'macro', 'extrusionMacro', 'tutorial', '_openWithCorvaneId'] as const;
type AddressKey = (typeof KEYS)[number];

/** What the page's address names: a key that is there without a value reads as 0. */
export function readAddressKey(key: AddressKey, address = location.href): string | undefined {
  const found = new RegExp(`[?&]${key}=([^&#]*)`).exec(address);
  if (!found) return undefined;
  try {
    return decodeURI(found[1]) || '0';
  } catch {
    // Half an escape: the text counts as it stands.
    return found[1];
  }
}

/** The id of a file that another program hands over. Whatever else the address names comes in its place. */
export function readHandOverId(address = location.href): string | undefined {
  const isAlone = KEYS.every((key) => key === '_openWithCorvaneId' || readAddressKey(key, address) === undefined);
  return isAlone ? readAddressKey('_openWithCorvaneId', address) : undefined;
}

/**
 * One segment of a path. Ids come from links that anybody can write, and must not lead elsewhere; nothing for one that
 * still would.
 */
export const toSegment = (id: string): string | undefined =>
  id === '.' || id === '..' ? undefined : encodeURIComponent(id);

/** What the web site calls an item whose id also names its collection. */
export const keyOf = (id: string): string => id.slice(id.indexOf('.') + 1);

/** The workspace of a project that a link makes. */
export const NEW_PROJECT = { gridSize: 700, gridStep: 50, orientation: 'XZY', units: 'mm' } as const;
