/*
 * Takes the program from its start to the first useful window. Behind a loading window it renews
 * the user's security record, fetches the feature list with it, and then opens the editor, the
 * login or the offline window. The stored settings carry the result: the choice of window reads
 * them back, so an earlier record and list still serve when renewal fails. Errors that escape the
 * sequence end the program with a message.
 */
import type { DesktopWindow, PageBridge } from '../platform/desktop/contracts';
import { endWithMessage } from './endWithMessage';
import { RequestFailure } from './requests/httpRequests';
import type { Shell } from './shell';
import type { AuthenticationContext } from './signIn/authenticationContext';
import { isSecurityRecord, type SecurityRecord } from './signIn/securityRecord';
import type { EditorWindow } from './windows/editorWindow';
import { openLoadingWindow } from './windows/loadingWindow';
import { offlinePage } from './windows/shellPages';

const OFFLINE_BRIDGE: PageBridge = { name: 'shell', members: { tryAgain: { calls: 'offline-try-again' } } };

interface LoadingSequence {
  shell: Shell;
  authentication: AuthenticationContext;
  editor: EditorWindow;
}

/**
 * Undefined covers both a malformed reply and any failure other than a lost connection.
 */
type Renewal = SecurityRecord | 'offline' | undefined;

async function renewSecurity({ shell, authentication }: LoadingSequence): Promise<Renewal> {
  const { configuration, http, log } = shell;
  const [session, userId] = [authentication.tryGetSessionId(), authentication.tryGetUserId()];
  log.info('Requesting the security record of the user', userId);
  // A missing id becomes an empty segment, so the request is still sent and the server decides.
  // Encoding keeps a slash inside an id from adding a segment: "a/b" becomes "a%2Fb".
  const path = `${encodeURIComponent(session ?? '')}/${encodeURIComponent(userId ?? '')}`;
  try {
    const url = `${configuration.authUrl}/desktop/use-token/${path}`;
    const reply = await http.postJSON(url, {}, { useAuth: false, noSession: true });
    return isSecurityRecord(reply) ? reply : undefined;
  } catch (error) {
    const status = error instanceof RequestFailure ? error.status : undefined;
    // Status 0 is taken as no connection; an error that is not a RequestFailure has no status and
    // does not count as offline.
    if (status === 0) {
      log.error('Network error');
      return 'offline';
    }
    if (status === 404) {
      log.error('server explicitly told that userId or desktopSession is invalid');
      authentication.loggingOut();
    }
    return undefined;
  }
}

/** The feature list as the new record's user sees it; the stored record is back in its place afterwards. */
async function requestFeatures({ configuration, http, settings }: Shell, security: SecurityRecord): Promise<unknown> {
  const stored = settings('pageContextSecurity').get() ?? null;
  // Requests look up their security record in the settings, so the new one has to stand there
  // while the list is fetched.
  settings('pageContextSecurity').set(security);
  try {
    // The await is needed: without it the stored record would return before the request had
    // finished, and a rejection would bypass the catch.
    return await http.getJSON(`${configuration.apiUrl}/features`);
  } catch {
    return undefined;
  } finally {
    settings('pageContextSecurity').set(stored);
  }
}

async function load(sequence: LoadingSequence, loading: DesktopWindow): Promise<void> {
  const { shell, authentication, editor } = sequence;
  const { configuration, log, settings } = shell;
  const renewal = await renewSecurity(sequence);
  // In other modes being offline is no obstacle by itself, and the stored record and features are
  // tried below.
  if (renewal === 'offline' && configuration.mode === 'cloud') {
    log.info('Showing offline window');
    return showOfflineWindow(sequence, loading);
  }
  if (renewal && renewal !== 'offline') {
    const features = await requestFeatures(shell, renewal);
    // Record and features are stored only as a pair, so a failed fetch leaves the earlier pair in
    // use.
    if (features) {
      log.info('The security record and the feature list arrived');
      settings('pageContextSecurity').set(renewal);
      settings('features').set(features);
    }
  }
  const features = settings('features').get();
  if (authentication.tryGetPageContextSecurity() && features) {
    log.info('Using features', features);
    log.info('Showing app window');
    await editor.open();
    return loading.close();
  }
  // Signed in but with no list, neither fresh nor stored: logging in is not offered, and the error
  // reaches the handler in showLoadingWindow.
  if (authentication.tryGetPageContextSecurity()) {
    throw new Error('The list of features could not be fetched. Check the connection and start Corvane again.');
  }
  log.info('Showing login window');
  await authentication.ensureForAuthentication({ replaces: [loading] });
  await loading.close();
}

/** Shows the loading window and follows it by the editor, the login or the offline window. */
export async function showLoadingWindow(sequence: LoadingSequence, replaced?: DesktopWindow): Promise<void> {
  sequence.shell.log.info('Showing loading window');
  const loading = await openLoadingWindow(sequence.shell);
  await replaced?.close();
  // Not awaited: the caller gets control back once the loading window has replaced the old one, so
  // failures must be caught here.
  load(sequence, loading).catch((error: unknown) => endWithMessage(sequence.shell, error));
}

async function showOfflineWindow(sequence: LoadingSequence, replaced: DesktopWindow): Promise<void> {
  const { runtime } = sequence.shell;
  const offline = await runtime.windows.open({
    content: { html: await offlinePage() },
    title: 'Internet connection required',
    size: { width: 960, height: 540 },
    resizable: false,
    bridge: OFFLINE_BRIDGE,
  });
  const stopListening = runtime.channels.handle('offline-try-again', () => {
    // Ends the handler before the retry, so that an impatient second click does not start a second
    // sequence.
    stopListening();
    showLoadingWindow(sequence, offline).catch((error: unknown) => endWithMessage(sequence.shell, error));
  });
  // Covers a window closed without a retry. After a retry this calls stopListening again, so it
  // has to bear repetition.
  void offline.closed.then(stopListening);
  await replaced.close();
}
