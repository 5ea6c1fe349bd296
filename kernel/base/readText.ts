/** A text from outside; empty for what is none. */
export const readText = (value: unknown): string => (typeof value === 'string' ? value : '');
