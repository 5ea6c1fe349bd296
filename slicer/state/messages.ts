/*
 * Keeps the queue of unread messages, to which failures are added as plain text and from which the
 * first is dismissed.
 */
import { ObservableValue } from './observables';

/** What the user has yet to read; the first is shown. */
export const messages = new ObservableValue<readonly string[]>([]);

/**
 * Strips repeated prefixes: "Uncaught TypeError: x" becomes "x".
 */
export const reasonOf = (failure: unknown): string =>
  (failure instanceof Error ? failure.message : String(failure)).replace(/^(Uncaught\s*|\w*Error:\s*)+/, '');

export function showMessage(text: string): void {
  console.warn(text);
  // Needs a new array, because ObservableValue ignores a set with the same reference.
  if (!messages.get().includes(text)) messages.set([...messages.get(), text]);
}

export const showFailure = (failure: unknown) => showMessage(reasonOf(failure) || 'Unknown error');

export const dismissMessage = () => messages.set(messages.get().slice(1));
