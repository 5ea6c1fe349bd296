import { isRecord } from '../../../kernel/base/isRecord';
import { escapeMarkup } from '../../core/escapeMarkup';
import { Services } from '../../core/services';
import { isOnThisComputer } from '../../core/siteAddress';
import { text, warn } from '../../core/texts';
import { describeUser } from '../../projects/userCard';

const MOST_BYTES = 5 * 1024 * 1024;
const TEMPLATE = 'report-issue-modal.html';

function writeField(value: unknown): string {
  if (value instanceof Date) return value.toISOString();
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
}

function describeEnvironment(): string {
  const { mainService, preferencesService } = Services;
  return JSON.stringify({
    browserInfo: navigator.userAgent,
    display: { w: screen.width, h: screen.height, depth: screen.colorDepth },
    pixelRatio: devicePixelRatio,
    gridInfo: mainService.getGridSettings(),
    preferencesInfo: preferencesService.getPreferencesSettings(),
  });
}

interface ReportData {
  name: string;
  email: string;
  message: string;
  severity: string;
}

function makeLetter({ name, email, message, severity }: ReportData): Record<string, unknown> {
  const { date, gitInfo, environment } = Corvane.Deployment;
  return {
    name,
    email,
    question: 'Issue report from Corvane app',
    message,
    usageId: Services.usageMonitor.getUsageId(),
    localUsageId: Corvane.Log.getCurrentSessionId(),
    severity: severity || 'BUG',
    environment: describeEnvironment(),
    deploymentId: date,
    codeVersion: gitInfo || '[[local]]',
    appInstance: environment,
    context: 'editor',
    channel: 'Report an issue',
  };
}

/** Without a mail service, the program's own server keeps the letter. */
async function isKeptHere(): Promise<boolean> {
  const { HttpService, authClient, referencesManager } = Services;
  const address = referencesManager.resolvePrefixedUrl('~api/outside-services');
  if (!isOnThisComputer(address)) return false;
  const answer = await HttpService.getJSON(address, { auth: authClient, useRetry: false });
  return !(isRecord(answer) && answer.hasMail);
}

/** The files stay with the letter at the service. */
function mailLetter(letter: Record<string, unknown>, files: readonly File[]): void {
  const fields = Object.entries({ ...letter, files: files.map(({ name }) => name).join(', ') });
  const rows = fields.map(([name, value]) => `<p><b>${name}</b>: ${escapeMarkup(writeField(value ?? ''))}</p>`);
  Services.emailService.sendMail(String(letter['question']), rows.join(''));
}

function postLetter(letter: Record<string, unknown>, files: readonly File[]): Promise<unknown> {
  const form = new FormData();
  for (const [name, value] of Object.entries(letter)) {
    if (value !== undefined && value !== null) form.append(name, writeField(value));
  }
  for (const file of files) form.append('file[]', file, file.name);
  const { HttpService, referencesManager } = Services;
  return HttpService.postFormData(referencesManager.resolvePrefixedUrl('~api/contactUs'), form);
}

/** Lets the user write to the maker; answers whether the letter was sent. What could not be sent stays in the dialog. */
export function openReportIssue(): Promise<unknown> {
  const { blockingService, dialogsHelper, usageMonitor } = Services;
  const email = globalThis.pageContext?.security?.user?._email ?? '';
  const model = {
    reportData: { name: describeUser().name, email, message: '', severity: 'BUG' },
    /** Whoever started without an account has no address yet. */
    isNameless: !email,
    isKeptHere: false,
    files: { name: '', fileList: [] as File[] },
    cancel: () => dialog.dismiss(false).catch(() => {}),
    fileSelected({ currentTarget: field }: Event) {
      const chosen = field instanceof HTMLInputElement ? [...(field.files ?? [])] : [];
      if (chosen.reduce((size, file) => size + file.size, 0) > MOST_BYTES) {
        warn('messages/help/filesTooLarge');
        return;
      }
      Object.assign(model.files, { name: chosen.map(({ name }) => name).join(', '), fileList: chosen });
    },
    async submit(event: Event) {
      event.preventDefault();
      await blockingService.block(text('messages/help/sending'));
      const { reportData, files } = model;
      if (![reportData.name, reportData.email, reportData.message].every((value) => value.trim())) {
        blockingService.unblock(text('messages/help/fillDetails'), 'error');
        return;
      }
      const letter = makeLetter(reportData);
      const report = { ...letter, filesCount: files.fileList.length };
      try {
        await postLetter(letter, files.fileList);
      } catch (error) {
        globalThis.reportAppError(error);
        blockingService.unblock(text('messages/help/notSent'), 'error');
        usageMonitor.unableReportIssue(report, error);
        return;
      }
      if (!model.isKeptHere) mailLetter(letter, files.fileList);
      blockingService.unblock(text(model.isKeptHere ? 'messages/help/kept' : 'messages/help/thanks'), 'success');
      usageMonitor.issueReported(report);
      await dialog.close();
    },
  };
  const dialog = dialogsHelper.openCustomDialog({
    modalId: 'report-issue-modal',
    templateUrl: TEMPLATE,
    backdrop: false,
    keyboard: false,
    model,
  });
  isKeptHere().then((isKept) => {
    model.isKeptHere = isKept;
  }, globalThis.reportAppWarning);
  return dialog.result.then(
    (value) => value ?? true,
    () => false,
  );
}
