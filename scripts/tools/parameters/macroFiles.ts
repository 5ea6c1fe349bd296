import { isRecord } from '../../../kernel/base/isRecord';
import { Services } from '../../core/services';
import { reasonOf, text, warn } from '../../core/texts';
import { saveFile } from '../../exchange/saveFile';

export function writeMacroFile(macro: { name: string }, tool: string): File {
  const name = `${(macro.name || 'macro').replace(/[^\p{L}\p{N}_-]+/gu, '_')}.json`;
  const content = JSON.stringify({ ...macro, meta: { tool } }, null, 2);
  return new File([content], name, { type: 'application/json;charset=utf-8' });
}

/** What a file of this tool holds; the steps are the tool's to check. */
export function readMacroFile(content: string, tool: string): Record<string, unknown> {
  const stored: unknown = JSON.parse(content);
  const named: unknown = Object(Object(stored).meta).tool;
  if (!isRecord(stored) || named !== tool)
    throw new Error(`Wrong macro type – expected ${tool}, got ${named ?? 'unknown'}`);
  return stored;
}

export async function downloadMacroFile(macro: { name: string }, tool: string): Promise<void> {
  const file = writeMacroFile(macro, tool);
  await saveFile(file, file.name);
}

export function chooseMacroFile(input: HTMLElement | null | undefined): void {
  if (input) input.click();
  else Services.notificationsManager.error(text('messages/copyOffset/noFileInput'));
}

/** `take` checks and uses what a file of this tool holds, and answers the macro's name. The user is told the outcome. */
export async function uploadMacroFile(
  input: HTMLInputElement,
  tool: string,
  take: (stored: Record<string, unknown>) => string,
): Promise<void> {
  const { notificationsManager: notifications } = Services;
  const [file] = input.files ?? [];
  input.value = '';
  if (!file) return;
  if (file.type !== 'application/json') {
    warn('messages/copyOffset/notJson');
    return;
  }
  try {
    const stored = readMacroFile(await file.text(), tool);
    notifications.success(text('messages/copyOffset/macroLoaded', { name: take(stored) }));
  } catch (error) {
    globalThis.reportAppError(error);
    const message = reasonOf(error);
    notifications.error(text('messages/copyOffset/cannotLoad', { message }), undefined, true);
  }
}
