/** The console as it was before the log took it over: what the log itself has to say goes here. */
export const savedConsole = {
  log: console.log.bind(console),
  info: console.info.bind(console),
  debug: console.debug.bind(console),
  warn: console.warn.bind(console),
  error: console.error.bind(console),
};

/** Keeps a text in local storage; a full or closed storage only costs that value. */
export function storeText(key: string, text: string, what = ''): boolean {
  try {
    localStorage.setItem(key, text);
    return true;
  } catch (error) {
    const value = what ? `${what} value at ${key}` : `a value at ${key}`;
    savedConsole.error(`Failed to save ${value} to local storage`, error);
    return false;
  }
}

/** A random text of so many bytes, in base 36. */
export function makeRandomId(bytes = 16): string {
  return [...crypto.getRandomValues(new Uint32Array(Math.ceil(bytes / 4)))]
    .map((number) => number.toString(36))
    .join('');
}
