/*
 * Gathers user, platform, deployment and failure data into one plain record for the senders of
 * reports. It must work when the start broke off at any point, so reads from the Corvane root go
 * through tryRead and missing values get a fallback. The message texts come from the caller, and
 * the failure record is passed on unchanged.
 */
import type { StartupFailureRecord } from './parseFailure';

export interface IssueText {
  message: string;
  contextTitle?: string;
  contextDescription?: string;
}

/**
 * Gives an empty string when the page has no such meta element, so callers can join the result
 * into text without a check.
 */
export const readMeta = (name: string) =>
  document.querySelector<HTMLMetaElement>(`meta[name="${name}"]`)?.content ?? '';

/** The services may be the very thing that failed. */
function tryRead<Value>(read: () => Value): Value | undefined {
  // The read is passed as a function so that its property accesses happen inside the try. With no
  // Corvane root, reading Deployment from it throws a TypeError here, and the caller gets
  // undefined.
  try {
    return read();
  } catch {
    return undefined;
  }
}

function describePlatform(): Record<string, unknown> {
  const { width: w, height: h, colorDepth: depth } = screen;
  return {
    browserInfo: navigator.userAgent,
    display: { w, h, depth },
    pixelRatio: devicePixelRatio,
    vendor: navigator.vendor + navigator.vendorSub,
    message: 'Detailed platform information not available',
  };
}

function describeDeployment(): { deploymentId: string; codeVersion: string; appInstance: string | undefined } {
  const deployment = tryRead(() => globalThis.Corvane.Deployment);
  if (!deployment) return { deploymentId: 'Unknown', codeVersion: 'Unknown', appInstance: 'Unknown' };
  // An empty gitInfo counts as local too, because of the || operator; the date falls back only
  // when it is null or undefined.
  return {
    deploymentId: deployment.date ?? 'Unknown',
    codeVersion: deployment.gitInfo || '[[local]]',
    appInstance: document.head.dataset['environment'],
  };
}

/** What the maker receives about a failed start, whichever way it is sent. */
export function makeIssueReport(
  { message, contextTitle = '', contextDescription = '' }: IssueText,
  failureDetails: StartupFailureRecord,
): Record<string, unknown> {
  const user = globalThis.pageContext?.security?.user;
  // Stands in when no user is known. A known user who lacks a name or an email gets these values
  // for that one field.
  const guest = { firstName: 'Unknown', lastName: 'User', _email: readMeta('GUEST-EMAIL') };
  // Goes into the report twice: as JSON text under environment and as an object under
  // platformDetails. The deployment values are likewise both spread and nested.
  const platformDetails = describePlatform();
  const deploymentDetails = describeDeployment();
  return {
    name: user?.name ?? `${guest.firstName} ${guest.lastName}`,
    email: user?._email ?? guest._email,
    question: 'Issue report from Corvane app startup',
    message,
    usageId: tryRead(() => globalThis.Corvane.UsageMonitor?.getUsageId()) ?? '',
    localTroubleshootingId: tryRead(() => globalThis.Corvane.Log.getCurrentSessionId()),
    severity: 'BUG',
    environment: JSON.stringify(platformDetails),
    ...deploymentDetails,
    context: 'editor',
    channel: 'Report an issue at startup',
    reportFormatVersion: 2,
    contextTitle,
    contextDescription,
    accountDetails: user ? { id: user.id, name: user.name, email: user._email, username: user.username } : guest,
    platformDetails,
    deploymentDetails,
    failureDetails,
  };
}
