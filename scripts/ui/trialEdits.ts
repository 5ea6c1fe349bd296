const endings = new Set<() => void>();

/** An edit that is only tried out, such as a colour in the open picker, says how it ends. Call the answer when it has. */
export function holdOnTrial(end: () => void): () => void {
  endings.add(end);
  return () => endings.delete(end);
}

/** Before a command: it must find the objects as they really are, and nothing may be taken back underneath it. */
export function endTrialEdits(): void {
  for (const end of [...endings]) end();
}
