import { showMessage } from './messages';

export const STORAGE_FULL =
  "The browser's storage is full, so this will be gone when the window closes. Free some space to keep it.";

export function store(key: string, text: string): void {
  try {
    localStorage.setItem(key, text);
  } catch {
    showMessage(STORAGE_FULL);
  }
}

/** Reads a key and removes it. */
export function takeStored(key: string): string | null {
  const text = localStorage.getItem(key);
  localStorage.removeItem(key);
  return text;
}

function parseOrNothing(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** What is unreadable counts as missing, and is put aside under the key with ".broken" added. */
export function readStored<Form>(key: string, hasForm: (value: unknown) => value is Form): Form | undefined {
  const text = localStorage.getItem(key);
  if (text === null) return undefined;
  const value = parseOrNothing(text);
  if (hasForm(value)) return value;
  localStorage.removeItem(key);
  store(`${key}.broken`, text);
  return undefined;
}
