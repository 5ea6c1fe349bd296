import { rm } from 'node:fs/promises';
import path from 'node:path';
import type { Protocol } from 'devtools-protocol';
import type { RequestRules, WebSession } from './contracts';
import type { ProtocolSession } from './protocol';

export interface BrowserSession extends WebSession {
  /** Puts the rules on a browser that has just started. */
  attach(browser: ProtocolSession): Promise<void>;
  /** Reports what becomes of a page's requests. */
  attachPage(page: ProtocolSession): Promise<void>;
}

const CACHES = ['Cache', 'Code Cache'];
/** A folder that the browser is just letting go of can refuse for a moment. */
const FORCE = { recursive: true, force: true, maxRetries: 10, retryDelay: 50 };

function withReplyHeaders(headers: Protocol.Fetch.HeaderEntry[], laidOver: Record<string, string>) {
  const names = new Set(Object.keys(laidOver).map((name) => name.toLowerCase()));
  const kept = headers.filter(({ name }) => !names.has(name.toLowerCase()));
  return [...kept, ...Object.entries(laidOver).map(([name, value]) => ({ name, value }))];
}

function answerPaused(browser: ProtocolSession, rules: RequestRules, event: Protocol.Fetch.RequestPausedEvent): void {
  const { requestId, request } = event;
  const isReply = event.responseStatusCode !== undefined || event.responseErrorReason !== undefined;
  const { method, url } = request;
  const done = (() => {
    if (!isReply) {
      const headers = Object.entries(rules.requestHeaders({ method, url, headers: request.headers }));
      return browser.send('Fetch.continueRequest', {
        requestId,
        headers: headers.map(([name, value]) => ({ name, value })),
      });
    }
    if (event.responseErrorReason) return browser.send('Fetch.continueRequest', { requestId });
    return browser.send('Fetch.continueResponse', {
      requestId,
      responseCode: event.responseStatusCode,
      responsePhrase: event.responseStatusText || undefined,
      responseHeaders: withReplyHeaders(event.responseHeaders ?? [], rules.replyHeaders(url)),
    });
  })();
  // A page that is gone has taken its requests along.
  done.catch(() => {});
}

export function createWebSession(profileFolder: string): BrowserSession {
  let rules: RequestRules | undefined;
  let browser: ProtocolSession | undefined;

  async function enable(): Promise<void> {
    if (!rules || !browser) return;
    const replies = rules.replyPatterns.map((urlPattern) => ({ urlPattern, requestStage: 'Response' as const }));
    await browser.send('Fetch.enable', { patterns: [{ urlPattern: 'http*' }, ...replies] });
  }

  return {
    setRules(next) {
      rules = next;
      enable().catch(() => {});
    },
    async clearCache() {
      if (browser) throw new Error('The cache is cleared before the first window opens.');
      await Promise.all(CACHES.map((name) => rm(path.join(profileFolder, 'Default', name), FORCE)));
    },
    async clearServiceWorkers() {
      if (browser) throw new Error('Service workers are cleared before the first window opens.');
      await rm(path.join(profileFolder, 'Default/Service Worker'), FORCE);
    },
    async attach(started) {
      browser = started;
      started.on('Fetch.requestPaused', (event) => {
        if (rules) answerPaused(started, rules, event);
        else started.send('Fetch.continueRequest', { requestId: event.requestId }).catch(() => {});
      });
      await enable();
    },
    async attachPage(page) {
      const underWay = new Map<string, { method: string; url: string; status: number; statusText: string }>();
      page.on('Network.requestWillBeSent', ({ requestId, request: { method, url } }) => {
        if (url.startsWith('http')) underWay.set(requestId, { method, url, status: 0, statusText: '' });
      });
      page.on('Network.responseReceived', ({ requestId, response: { status, statusText } }) => {
        const request = underWay.get(requestId);
        if (request) Object.assign(request, { status, statusText });
      });
      page.on('Network.loadingFinished', ({ requestId }) => {
        const request = underWay.get(requestId);
        if (underWay.delete(requestId) && request) rules?.finished(request);
      });
      page.on('Network.loadingFailed', ({ requestId, errorText }) => {
        const request = underWay.get(requestId);
        if (underWay.delete(requestId) && request) rules?.failed({ ...request, error: errorText });
      });
      // Nobody asks for the bodies, so the browser need not keep them.
      await page.send('Network.enable', { maxTotalBufferSize: 0, maxResourceBufferSize: 0, maxPostDataSize: 0 });
    },
  };
}
