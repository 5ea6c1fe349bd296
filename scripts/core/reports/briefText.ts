const MAX_DEPTH = 4;
/** Of a list, a map or a record; whoever logs a larger one learns enough from these. */
export const MAX_MEMBERS = 50;
const MAX_TEXT = 4000;

const isPlain = (value: object) => {
  const prototype = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === null;
};

const nameOf = (value: object) => `[${value.constructor?.name || 'Object'}]`;

const cutText = (text: string) => (text.length > MAX_TEXT ? `${text.slice(0, MAX_TEXT)}…` : text);

/**
 * A small copy that can be written as JSON. Scene objects, page elements and typed arrays are only named: whoever logs
 * a mesh must not wait for its million triangles.
 */
export function toBriefData(value: unknown, depth = 0): unknown {
  if (typeof value === 'string') return cutText(value);
  if (typeof value === 'bigint' || typeof value === 'symbol') return String(value);
  if (typeof value === 'function') return value.name || 'anonymous function';
  if (typeof value !== 'object' || value === null) return value;
  if (value instanceof Date) return Number.isNaN(value.getTime()) ? 'Invalid Date' : value.toISOString();
  if (value instanceof Error) return { ...copyMembers(value, depth), message: value.message, stack: value.stack };
  if (depth >= MAX_DEPTH) return nameOf(value);
  if (Array.isArray(value)) return value.slice(0, MAX_MEMBERS).map((entry) => toBriefData(entry, depth + 1) ?? null);
  if (value instanceof Map) {
    return copyMembers(Object.fromEntries([...value].slice(0, MAX_MEMBERS)), depth);
  }
  return isPlain(value) ? copyMembers(value, depth) : nameOf(value);
}

function copyMembers(value: object, depth: number): Record<string, unknown> {
  const members = Object.entries(value).slice(0, MAX_MEMBERS);
  return Object.fromEntries(members.map(([name, member]) => [name, toBriefData(member, depth + 1)]));
}

/** A value as one would read it in a log line. */
export function briefText(value: unknown): string {
  const brief = toBriefData(value);
  return typeof brief === 'object' && brief !== null ? cutText(JSON.stringify(brief)) : String(brief);
}
