function describe(error: unknown): string {
  if (typeof error !== 'object' || error === null) return String(error);
  const { message, stack } = error as Partial<Error>;
  return JSON.stringify({ message, stack, value: error });
}

/** With "show-errors" in the address they also stand on the page, for browsers without tools. */
function showOnPage(error: unknown): void {
  const box = document.createElement('div');
  box.className = 'startup-error';
  for (const line of describe(error)
    .replaceAll('\r', '')
    .split(/\\n|\n/)) {
    box.append(line, document.createElement('br'));
  }
  document.body.append(box);
}

/** For errors met before anything else can report them. */
export function logSiteError(error: unknown): void {
  if (!error) return;
  console.error(error);
  if (location.href.toLowerCase().includes('show-errors')) showOnPage(error);
}
