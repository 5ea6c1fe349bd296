import { type IssueText, makeIssueReport, readMeta } from './issueReport';
import type { StartupFailureRecord } from './parseFailure';

const LINE_END = '\r\n';

function writeField(value: unknown): string {
  if (value instanceof Date) return value.toISOString();
  return typeof value === 'object' ? JSON.stringify(value, null, 2) : String(value);
}

/** Posts the report without any of the editor's services: they may not have arrived. */
export async function postReport(form: HTMLElement, text: IssueText, failure: StartupFailureRecord): Promise<void> {
  const fields = new FormData();
  for (const [name, value] of Object.entries(makeIssueReport(text, failure))) {
    if (value !== undefined && value !== null) fields.append(name, writeField(value));
  }
  const token = globalThis.pageContext?.security?.apiToken?.access_token;
  try {
    const response = await fetch(`${readMeta('X-REFERENCE-API').replace(/\/$/, '')}/contactUs`, {
      method: 'POST',
      headers: token ? { Authorization: `Bearer ${token}` } : {},
      body: fields,
    });
    if (response.status === 200) form.classList.add('submitted');
    else alert('There was a problem on server, please try again later');
  } catch {
    alert('There was a communication issue, please try again or use the mail link shown below');
  }
}

const IN_THE_LETTER_ITSELF = new Set(['name', 'email', 'question', 'message']);

export function makeMailAddress(comment: string, failure: StartupFailureRecord): string {
  const report = Object.entries(makeIssueReport({ message: comment }, failure));
  const lines = [
    '--- This part of email was generated automatically. Please do not edit and do not remove it. ---',
    ...report
      .filter(([name]) => !IN_THE_LETTER_ITSELF.has(name))
      .map(([name, value]) => `${name}: ${typeof value === 'object' ? JSON.stringify(value) : value}`),
    `Error details: ${JSON.stringify(failure)}`,
    '--- End of generated report ---',
    comment,
  ];
  const body = lines.map((line) => line + LINE_END).join('');
  const subject = encodeURIComponent('Unable to open editor');
  return `mailto:${readMeta('SUPPORT-EMAIL')}?subject=${subject}&body=${encodeURIComponent(body)}`;
}
