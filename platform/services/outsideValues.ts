/** Whether a value from outside is an object with named members, and neither null nor a list. */
export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** Empty for what is no text. */
export const readText = (value: unknown): string => (typeof value === 'string' ? value : '');
