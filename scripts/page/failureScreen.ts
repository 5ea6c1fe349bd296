import { isDiskFull } from '../core/retry';
import { makeIssueReport } from './failure/issueReport';
import { parseStartupFailure, type StartupFailureRecord } from './failure/parseFailure';
import { makeMailAddress, postReport } from './failure/sendReport';
import { clearAndRestart, installTroubleshooter } from './failure/troubleshooting';

const SCREEN = 'startup-failure-message';
const find = <Kind extends HTMLElement>(id: string) => document.getElementById(id) as Kind | null;
const readComment = () => find<HTMLTextAreaElement>('startup-issue-comment')?.value ?? '';

/** Handlers are set, not added: a later failure puts its own record in place of the earlier one. */
function bindReports(failure: StartupFailureRecord): void {
  const mailLink = find<HTMLAnchorElement>('email-startup-issue-report');
  if (mailLink) {
    mailLink.onclick = () => {
      mailLink.href = makeMailAddress(readComment(), failure);
    };
  }
  const form = find<HTMLFormElement>('startup-issue-report-form');
  if (form) {
    form.onsubmit = (event) => {
      event.preventDefault();
      const text = {
        message: readComment(),
        contextTitle: 'Startup Issue reported',
        contextDescription: 'This message has been sent using startup failure reporting of the Corvane editor.',
      };
      void postReport(form, text, failure);
    };
  }
}

function silenceHotKeys(): void {
  const services = globalThis.Corvane?.Services;
  if (services?.exists('hotKeysService')) services.hotKeysService.enterModalMode();
}

function bindTroubleshooting(): void {
  const button = find('run-troubleshooting');
  const note = find('troubleshooting-progress');
  if (button && note) button.onclick = () => void clearAndRestart(note);
}

function showFailure(failure: StartupFailureRecord): void {
  const steps = [
    () => find(SCREEN)?.removeAttribute('hidden'),
    () => bindReports(failure),
    () =>
      globalThis.reportAppError?.(makeIssueReport({ message: 'Sending automatic startup failure report' }, failure)),
    silenceHotKeys,
    () => find('startup-issue-comment')?.focus(),
    installTroubleshooter,
    bindTroubleshooting,
  ];
  // Each for itself: what is broken must not take the buttons with it.
  for (const step of steps) {
    try {
      step();
    } catch (error) {
      console.error(error);
    }
  }
}

globalThis.startupFailed = (_source, failure) => {
  const record = parseStartupFailure(failure);
  // To clear the local data, as the other screen offers, would cost unsaved changes and not help.
  const show = () => (isDiskFull(failure) ? find('full-disk-message')?.removeAttribute('hidden') : showFailure(record));
  // The screens themselves stand further down the page.
  if (find(SCREEN)) show();
  else addEventListener('DOMContentLoaded', show, { once: true });
};

const { length: count } = globalThis.__startupFailures;
if (count > 0) {
  const failuresList = [...globalThis.__startupFailures];
  globalThis.startupFailed(
    undefined,
    Object.assign(new Error(`At least ${count} failures occurred.`), { failuresList }),
  );
}
