/*
 * Signs the user in with an authorization code. start() sends the user to the marketplace with a
 * random state, in a popup on the web or in the system's browser on the desktop, and returns
 * without waiting for the outcome. The result comes back later, as a window message or a shell
 * message, and both ways lead to #complete, which compares the state, trades the code for a token
 * and shows the panel or the upload. #state and #redirect are fixed for the life of the instance,
 * so the code exchange repeats the values that the first address carried.
 */
import { isRecord } from '../../../kernel/base/isRecord';
import type { DesktopBridge } from '../../core/desktop';
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import { fillAddress, type MarketplaceSession } from './marketplaceSession';

interface SignInResult {
  /**
   * Both are unknown because they arrive in a message; #complete looks at them before it turns the
   * code into text.
   */
  code?: unknown;
  state?: unknown;
}

const CLIENT_ID = 'corvane';
const AUTHORIZATION =
  '/web/authorize?client_id={client_id}&redirect_uri={redirect_uri}&response_type=code&state={state}&redirect_type=iframe';
const CODE_EXCHANGE =
  '/v1/oauth/tokens?grant_type=authorization_code&code={code}&state={state}&redirect_uri={redirect_uri}';
const LETTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789';
const STATE_LENGTH = 10;
const POPUP_LOOK_INTERVAL = 500;
/** The result may still be on its way when its window has closed. */
const PATIENCE_AFTER_POPUP = 5000;
const TIME_TO_SEE_RESULT = 2000;

function makeState(): string {
  // Bytes beyond the last whole run of letters would favour the first ones.
  const limit = 256 - (256 % LETTERS.length);
  let state = '';
  while (state.length < STATE_LENGTH) {
    const [byte] = crypto.getRandomValues(new Uint8Array(1));
    // With 62 letters the limit is 248, so bytes 248 to 255 are thrown away and drawn again. Byte
    // 100 is kept and gives letter 38, an "m".
    if (byte < limit) state += LETTERS[byte % LETTERS.length];
  }
  return state;
}

/** Where the marketplace sends the user back to, as it stands in addresses. */
function makeRedirectAddress(isDesktop: boolean): string {
  const { referencesManager, HttpService } = Services;
  if (isDesktop) return referencesManager.resolvePrefixedUrl('~website/mmf-callback');
  // Cuts off a query that the resolved address may have, since one with api-url may be added
  // below.
  const [page] = referencesManager.resolvePrefixedUrl('~website/app/mmf-callback').split('?');
  const apiUrl = HttpService.getParameterByName('api-url');
  // Escaped as a whole, because it becomes a single value inside the query of another address.
  return encodeURIComponent(apiUrl ? `${page}?api-url=${HttpService.binarizeValue(apiUrl)}` : page);
}

/** Signs the user in at the marketplace, in a window of its own or in the system's browser. */
export class MarketplaceSignIn {
  readonly #session: MarketplaceSession;
  readonly #state = makeState();
  readonly #bridge = globalThis.desktopBridge;
  /**
   * Fields are set from top to bottom, so #bridge has to stand above this one.
   */
  readonly #redirect = makeRedirectAddress(this.#bridge !== undefined);
  /**
   * Tells the popup's timer whether #complete has taken over the duty to unblock the editor.
   */
  #hasResult = false;
  #stopListening: (() => void) | undefined;

  constructor(session: MarketplaceSession) {
    this.#session = session;
  }

  async start(opensUpload: boolean): Promise<void> {
    this.#hasResult = false;
    const { signInRoot } = await this.#session.getSettings();
    const values = { client_id: CLIENT_ID, redirect_uri: this.#redirect, state: this.#state };
    const address = signInRoot + fillAddress(AUTHORIZATION, values);
    if (this.#bridge) this.#openSystemBrowser(this.#bridge, address, opensUpload);
    else this.#openPopup(address, opensUpload);
  }

  #openSystemBrowser(bridge: DesktopBridge, address: string, opensUpload: boolean): void {
    void bridge.openExternal(address);
    // A new start drops the listener of an earlier one that got no answer; both would accept the
    // same state and complete twice.
    this.#stopListening?.();
    const stop = bridge.addShellMessageListener('mmf-auth', (_event, code, state) => {
      // Any page can call the address that the marketplace calls; that must not end the wait.
      if (state !== this.#state) return;
      stop();
      void this.#complete({ code, state }, opensUpload);
    });
    this.#stopListening = stop;
  }

  #openPopup(address: string, opensUpload: boolean): void {
    const { blockingService } = Services;
    void blockingService.block(text('marketplace/signingIn'));
    const popup = window.open(address, '_blank', 'height=520,width=520');
    const listening = new AbortController();
    const hear = ({ source, origin, data }: MessageEvent<unknown>) => {
      // Only the opened window counts, and only once it is back on a page of the editor's own
      // origin.
      if (source !== popup || origin !== location.origin || !isRecord(data)) return;
      if (data.eventType !== 'MMF_AUTH_SUCCESS' || !isRecord(data.details)) return;
      // Ends the listening first, so that a repeated message can't start a second exchange.
      listening.abort();
      void this.#complete(data.details, opensUpload);
    };
    addEventListener('message', hear, { signal: listening.signal });
    // The window is looked at every half second. When none could be opened, it counts as closed at
    // the first look, and the editor is free again after about 5.5 seconds.
    const look = setInterval(() => {
      if (popup && !popup.closed) return;
      clearInterval(look);
      setTimeout(() => {
        listening.abort();
        if (!this.#hasResult) blockingService.unblock();
      }, PATIENCE_AFTER_POPUP);
    }, POPUP_LOOK_INTERVAL);
  }

  async #complete({ code, state }: SignInResult, opensUpload: boolean): Promise<void> {
    const { blockingService, myMiniFactoryPanelService: panel } = Services;
    // Set before the first await: the exchange may outlast the popup's timer, which would
    // otherwise unblock the editor in the middle of it.
    this.#hasResult = true;
    // Without a code, or with a state from elsewhere, the wait ends without a message and nothing
    // is exchanged.
    if (!code || state !== this.#state) {
      blockingService.unblock();
      return;
    }
    try {
      await this.#exchange(String(code));
    } catch (error) {
      globalThis.reportAppWarning('The sign-in at the marketplace failed.', error);
      blockingService.unblock(text('marketplace/signInFailed'), 'error');
      return;
    }
    if (opensUpload) {
      panel.openPopupForObject();
      void panel.userSignedIn();
    } else {
      void panel.openMyMiniFactoryPanel(true);
    }
    // The blocker stays for two more seconds over what was just opened.
    setTimeout(() => blockingService.unblock(), TIME_TO_SEE_RESULT);
  }

  async #exchange(code: string): Promise<void> {
    const { signInRoot } = await this.#session.getSettings();
    const client = await this.#session.getClient();
    // Only the code is escaped here: the state consists of letters and digits, and the web's
    // redirect address was escaped when it was made.
    const values = { code: encodeURIComponent(code), state: this.#state, redirect_uri: this.#redirect };
    client.saveAuthToken(await client.getAuthToken(signInRoot + fillAddress(CODE_EXCHANGE, values)));
    client.setCurrentUserInfo(await client.getUserDetails());
  }
}
