import type { DesktopWindow, PageBridge } from '../../platform/desktop/contracts';
import type { Shell } from '../shell';
import { loginPage } from '../windows/shellPages';
import { findDeepLink, readSignInLink } from './deepLinks';
import type { SecurityRecord } from './securityRecord';
import { askSignInService, describeReply, storeSignIn } from './signInService';

const BRIDGE: PageBridge = {
  name: 'shell',
  members: {
    openExternal: { calls: 'try-open-external' },
    useOneTimeCode: { calls: 'use-one-time-code' },
    addShellMessageListener: { listensTo: ['error'] },
  },
};

/** Lets the page finish before its window closes. */
const CLOSING_PAUSE = 300;

interface LoginWindowOptions {
  /** The windows that make place for this one: the program ends with its last window, so they close second. */
  replaces?: readonly DesktopWindow[];
  /** Opens what follows a sign-in, while this window still stands. */
  followedBy?(): Promise<void>;
}

/** Shows the login window; true when a sign-in was completed in it. Without one its end is the program's end. */
export async function showLoginWindow(shell: Shell, options: LoginWindowOptions = {}): Promise<boolean> {
  const { runtime, log, configuration, host } = shell;
  const window = await runtime.windows.open({
    content: { html: await loginPage(configuration.websiteUrl) },
    title: 'Corvane Login',
    size: { width: 960, height: 600 },
    resizable: false,
    bridge: BRIDGE,
  });
  if (configuration.devTools) await window.openDevTools();
  await Promise.all((options.replaces ?? []).map((replaced) => replaced.close()));

  let signedIn: SecurityRecord | undefined;
  const say = (message: string) => void window.send('error', message);

  async function complete(security: SecurityRecord): Promise<void> {
    if (signedIn) return;
    signedIn = security;
    storeSignIn(shell, security);
    await host.wait(CLOSING_PAUSE);
    log.info('Login completed successfully, closing login window');
    await options.followedBy?.();
    await window.close();
  }

  async function signInByLink(link: URL, localHosts: string[]): Promise<void> {
    const signIn = readSignInLink(link, localHosts);
    if (!signIn?.userId) return;
    const headers = shell.http.getRequestHeaders(false, true);
    try {
      const reply = await askSignInService(shell, '/desktop/use-token', signIn, headers);
      if (reply.security) return await complete(reply.security);
      const url = `${configuration.authUrl}/desktop/use-token`;
      log.error({ message: 'Failed to perform login flow', url, ...describeReply(reply) });
      say('Failed to complete login flow');
    } catch (error) {
      log.error('Failed to login:', error);
      say('Failed to login');
    }
  }

  async function signInByCode(activationCode: string): Promise<void> {
    log.info('A one-time code arrived');
    const headers = shell.http.getRequestHeaders(false, true);
    const context = { context: 'login-window', operationName: 'try to use one-time-code' };
    try {
      const reply = await askSignInService(shell, '/desktop/use-code', { activationCode }, headers);
      if (reply.security) return await complete(reply.security);
      if (!reply.isSuccess)
        return log.error({ message: 'Unable to use one-time code', ...describeReply(reply), ...context });
      log.error(`Failed to understand login flow reply ${JSON.stringify(describeReply(reply))} for one-time code`);
      say('Failed to use one-time code');
    } catch (error) {
      log.error(error, context);
      say('Failed to use one-time code');
    }
  }

  const stopListening = [
    runtime.channels.handle('use-one-time-code', (_window, code) => void signInByCode(String(code))),
    runtime.instance.onSecondStart((args) => {
      const link = findDeepLink(args, log);
      if (link) void signInByLink(link, ['local']);
    }),
  ];
  const startUrl = shell.runtimeValues('start-url').get();
  if (startUrl) void signInByLink(new URL(startUrl), ['local', 'localhost']);

  await window.closed;
  for (const stop of stopListening) stop();
  if (!signedIn) await runtime.application.quit();
  return signedIn !== undefined;
}
