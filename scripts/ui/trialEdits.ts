interface TrialEdit {
  leave(): void;
  /** What is tried counts, and the edit goes on from there. */
  keep(): void;
}

const edits = new Set<TrialEdit>();
let isKept = false;

/** An edit that is only tried out, such as a colour in the open picker. Call the answer when it has ended. */
export function holdOnTrial(edit: TrialEdit): () => void {
  edits.add(edit);
  return () => edits.delete(edit);
}

/** Before a command: it must find the objects as they really are, and nothing may be taken back underneath it. */
export function endTrialEdits(): void {
  if (!isKept) for (const edit of [...edits]) edit.leave();
}

/** Before a key that works in the middle of typing: its command finds what is typed, and leaves the field open. */
export function keepTrialEdits(): void {
  for (const edit of [...edits]) edit.keep();
  isKept = true;
  queueMicrotask(() => {
    isKept = false;
  });
}
