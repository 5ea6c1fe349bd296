import type { DesktopWindow } from '../../platform/desktop/contracts';
import type { Shell } from '../shell';
import { openLoadingWindow } from '../windows/loadingWindow';
import { showLoginWindow } from './loginWindow';
import { askSignInService, clearSignIn, describeReply, storeSignIn } from './signInService';

const RETRY_PAUSE = 1000;
const closeAll = (windows: readonly DesktopWindow[]) => Promise.all(windows.map((window) => window.close()));

const REFUSALS = new Set([401, 403, 404]);

/** Knows who is signed in, renews the session and shows the login window when nobody is. */
export class AuthenticationContext {
  readonly #shell: Shell;
  #isExiting = false;
  /** Stands while a failing service is asked again and again. */
  #waiting: DesktopWindow | undefined;

  constructor(shell: Shell) {
    this.#shell = shell;
    shell.runtime.application.onQuit(() => {
      this.#isExiting = true;
    });
  }

  get isAuthInformationReady(): boolean {
    return Boolean(this.tryGetUserId() && this.tryGetSessionId());
  }

  get isPageContextReady(): boolean {
    return this.isAuthInformationReady && Boolean(this.tryGetPageContextSecurity());
  }

  tryGetUserId = () => this.#shell.settings('userId').get();
  tryGetSessionId = () => this.#shell.settings('desktopSession').get();
  tryGetPageContextSecurity = () => this.#shell.settings('pageContextSecurity').get();

  loggingOut(): void {
    clearSignIn(this.#shell);
  }

  /** Renews the stored session; true when a fresh security record is stored. */
  async _reloadPageSecurityContext(): Promise<boolean> {
    const { log, host } = this.#shell;
    for (let attempt = 1; this.isAuthInformationReady && !this.#isExiting; attempt++) {
      const result = await this.#tryOnce();
      if (result !== undefined) return result;
      if (attempt === 1) await this.#showWaiting();
      if (!this.#isExiting) await host.wait(RETRY_PAUSE);
    }
    if (this.#isExiting) log.info('The program ends before the sign-in service answered.');
    return false;
  }

  /** Undefined: the service failed and has to be asked again. */
  async #tryOnce(): Promise<boolean | undefined> {
    const { configuration, console, log } = this.#shell;
    const userId = this.tryGetUserId();
    console.traceValue('Token usage url', `${configuration.authUrl}/desktop/use-token`);
    const body = { userId, desktopSession: this.tryGetSessionId() };
    const reply = await askSignInService(this.#shell, '/desktop/use-token', body, {
      'x-request-purpose': 'sign-in',
    }).catch((error: unknown) => void log.error('The sign-in service does not answer:', error));
    if (!reply) return false;
    if (reply.security) {
      storeSignIn(this.#shell, reply.security);
      return true;
    }
    if (reply.isSuccess) {
      log.error({ message: 'unable to understand the reply for authentication', ...describeReply(reply) });
      this.loggingOut();
      return false;
    }
    if (REFUSALS.has(reply.status)) {
      log.error({ message: 'Authentication with user id and desktop session failed', userId });
      this.loggingOut();
      return false;
    }
    if (reply.status === 500)
      log.error(`Server error during authentication. Will${this.#isExiting ? ' not' : ''} try again`, userId);
    return undefined;
  }

  async #showWaiting(): Promise<void> {
    const waiting = await openLoadingWindow(this.#shell);
    this.#waiting = waiting;
    void waiting.closed.then(() => {
      if (this.#waiting !== waiting) return;
      this.#isExiting = true;
      void this.#shell.runtime.application.quit();
    });
  }

  /** The window to close once the next one stands. */
  #takeWaiting(): DesktopWindow[] {
    const waiting = this.#waiting;
    this.#waiting = undefined;
    return waiting ? [waiting] : [];
  }

  /** True when somebody is signed in; `followedBy` has then opened the next window. */
  async checkAuthenticationForStartup(followedBy: () => Promise<void>): Promise<boolean> {
    if (await this._reloadPageSecurityContext()) {
      await followedBy();
      await closeAll(this.#takeWaiting());
      return true;
    }
    if (this.#isExiting) return false;
    return showLoginWindow(this.#shell, { followedBy, replaces: this.#takeWaiting() });
  }

  /** True when a security record is stored afterwards; asks the user to sign in where one is missing. */
  async ensureForAuthentication(options: { replaces?: readonly DesktopWindow[] } = {}): Promise<boolean> {
    if (this.tryGetPageContextSecurity()) return true;
    const isRenewed = await this._reloadPageSecurityContext();
    const waiting = this.#takeWaiting();
    if (this.#isExiting) return false;
    if (!isRenewed) return showLoginWindow(this.#shell, { replaces: [...(options.replaces ?? []), ...waiting] });
    await closeAll(waiting);
    return true;
  }
}
