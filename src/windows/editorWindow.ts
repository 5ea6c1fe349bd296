import type { DesktopWindow, PageBridge } from '../../platform/desktop/contracts';
import { EDITOR_URL } from '../requests/outsideServices';
import type { Shell } from '../shell';
import type { AuthenticationContext } from '../signIn/authenticationContext';
import { findDeepLink } from '../signIn/deepLinks';

const BRIDGE: PageBridge = {
  name: 'desktopBridge',
  members: {
    openExternal: { calls: 'open-external' },
    addShellMessageListener: { listensTo: ['save-and-quit', 'open-url-params', 'mmf-auth'] },
    logout: { calls: 'logout' },
    quit: { calls: 'quit' },
    start_renderer: { calls: 'start-renderer' },
    stop_renderer: { calls: 'stop-renderer' },
    log_error: { calls: 'log-error' },
    save: { calls: 'save' },
    copy_to_clipboard: { calls: 'copy_to_clipboard' },
  },
};

/** A page that still loads is told of a link again after it. */
const LINK_PAUSE = 500;
/** How long a page may take to notice that it shall close. */
const PATIENCE = 10_000;

/** The window with the editor. Whoever closes it asks the page first, which saves and then quits. */
export class EditorWindow {
  readonly #shell: Shell;
  readonly #authentication: AuthenticationContext;
  #window: DesktopWindow | undefined;
  #isAsking = false;

  constructor(shell: Shell, authentication: AuthenticationContext) {
    this.#shell = shell;
    this.#authentication = authentication;
  }

  /** Sends a message to the page; without a window it goes nowhere. */
  send(channel: string, ...values: unknown[]): void {
    if (this.#window && !this.#window.isClosed) void this.#window.send(channel, ...values);
  }

  async open(): Promise<void> {
    const { runtime, runtimeValues, configuration, log } = this.#shell;
    const opening = runtime.windows.open({
      content: { url: `${EDITOR_URL}/app/${runtimeValues('start-url-params').get() ?? ''}` },
      title: 'Corvane',
      size: ({ width, height }) => ({ width: Math.round(width * 0.8), height }),
      bridge: BRIDGE,
    });
    const follow = (query: string) =>
      opening.then(
        (window) => this.#follow(query, window),
        () => {},
      );
    const earlier = runtimeValues('earlier-url-params');
    // The page's address has room for one.
    earlier.get()?.forEach(follow);
    earlier.set(undefined);
    const stopFollowing = runtime.instance.onSecondStart((args) => {
      const query = findDeepLink(args, log)?.search;
      if (query) void follow(query);
    });
    opening.catch(stopFollowing);
    const window = await opening;
    this.#window = window;
    if (configuration.devTools) await window.openDevTools();

    const stopRefusing = window.onCloseRequest(() => void this.#askToClose(window));
    const stopListening = [
      stopRefusing,
      window.onLeaving((reacted) => void this.#askWhileHung(window, reacted)),
      stopFollowing,
      runtime.channels.handle('logout', () => void this.#logOut(window)),
      runtime.channels.handle('quit', () => void this.#quit(window)),
      runtime.application.onQuitRequest(() => {
        if (window.isClosed) return false;
        void this.#askToClose(window);
        return true;
      }),
    ];
    void window.closed.then(() => {
      for (const stop of stopListening) stop();
    });
  }

  async #follow(query: string, window: DesktopWindow): Promise<void> {
    while (!window.isClosed && !(await window.send('open-url-params', query))) await this.#shell.host.wait(LINK_PAUSE);
  }

  /** A page that cannot hear the question closes at once; for one that hangs, the user decides. */
  async #askToClose(window: DesktopWindow): Promise<void> {
    if (this.#isAsking) return;
    this.#isAsking = true;
    try {
      const silence = this.#shell.host.wait(PATIENCE).then(() => undefined);
      const isHeard = await Promise.race([window.send('save-and-quit'), silence]);
      if (isHeard === true) return;
      if (isHeard === false || (await this.#confirmGivingUp())) await this.#quit(window);
    } finally {
      this.#isAsking = false;
    }
  }

  /** The browser passes on no second close request while the first is unanswered, so the question comes again. */
  async #askWhileHung(window: DesktopWindow, reacted: Promise<unknown>): Promise<void> {
    const staysSilent = () =>
      Promise.race([reacted.then(() => false), this.#shell.host.wait(PATIENCE).then(() => true)]);
    while (await staysSilent()) {
      if (!this.#isAsking && (await this.#confirmGivingUp())) return this.#quit(window);
    }
  }

  async #confirmGivingUp(): Promise<boolean> {
    const answer = await this.#shell.runtime.dialogs.message({
      title: 'Corvane does not react',
      message: 'The editor does not react.',
      detail: 'If you close it now, changes of the last seconds may be lost.',
      buttons: ['Close without saving', 'Wait'],
    });
    return answer === 0;
  }

  async #quit(window: DesktopWindow): Promise<void> {
    await window.close();
    this.#shell.log.info('Quitting the app');
    await this.#shell.runtime.application.quit();
  }

  async #logOut(window: DesktopWindow): Promise<void> {
    const { log, runtime, runtimeValues, settings } = this.#shell;
    log.info('Logout');
    this.#authentication.loggingOut();
    // The link that started the program would sign its user in again at once.
    runtimeValues('start-url').set('');
    settings('features').set(null);
    log.info('Showing login window (after logging out)');
    await this.#authentication.ensureForAuthentication({ replaces: [window] }).then(
      // A slicer that is still open would keep the program going, and no new start could open the editor.
      () => runtime.application.quit(),
      (error: unknown) => log.error('The login window could not be shown:', error),
    );
  }
}
