import type { DialogWarning, NoteType } from './dialogsHelper';

/** A line above the buttons, with the icon of its type. */
export interface Note {
  text: string;
  isInfo: boolean;
  isWarning: boolean;
  isError: boolean;
}

export function makeNote({ text, type = 'info' }: { text: string; type?: NoteType }): Note {
  return { text, isInfo: type.startsWith('info'), isWarning: type.startsWith('warn'), isError: type.startsWith('err') };
}

export function makeWarningNotes(warnings: readonly DialogWarning[] = []): Note[] {
  return warnings.flatMap(({ message, visible }) =>
    visible && message ? [makeNote({ text: message, type: 'warning' })] : [],
  );
}
