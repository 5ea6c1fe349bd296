const endings = new Set<() => void>();

/** An edit that is only tried out, such as a colour in the open picker, says how it ends. Answers what releases it. */
export function holdOnTrial(end: () => void): () => void {
  endings.add(end);
  return () => endings.delete(end);
}

/** Before a command: it must find the objects as they really are, and nothing may be taken back underneath it. */
export function endTrialEdits(): void {
  const ending = [...endings];
  endings.clear();
  for (const end of ending) end();
}
