import type { Protocol } from 'devtools-protocol';
import { BrowserProcess } from './browserProcess';
import { BrowserWindow, type WindowHost } from './browserWindow';
import type { ChannelHandler, DesktopWindow, WindowOptions, Windows } from './contracts';
import { zoomPage } from './pageZoom';
import type { ProtocolSession } from './protocol';

type Handlers = Record<string, ChannelHandler>;

export interface WindowsHost extends WindowHost {
  profileFolder: string;
  /** Runs for each browser that starts, before its first page loads. */
  attach(browser: ProtocolSession): Promise<void>;
  attachPage(page: ProtocolSession): Promise<void>;
  /** A page, or the browser itself, opened an ordinary browser window for this address. */
  openFromPage(url: string): void;
  /** No window is left that counts; boxes don't. */
  lastClosed(): void;
}

type Attached = Protocol.Target.AttachedToTargetEvent;

/** All windows of the program, in one Chromium that starts with the first. */
export class BrowserWindows implements Windows {
  private readonly all = new Map<string, BrowserWindow>();
  private readonly boxes = new Set<DesktopWindow>();
  private readonly expected = new Map<string, (attached: Attached) => void>();
  /** Addresses that pages have opened, and the windows still without one, in the order in which they came. */
  private readonly openedAddresses: string[] = [];
  private readonly namelessWindows: ((url: string) => void)[] = [];
  private process: Promise<BrowserProcess> | undefined;
  private lastMark = 0;
  private opening = 0;

  constructor(private readonly host: WindowsHost) {}

  async open(options: WindowOptions): Promise<BrowserWindow> {
    this.opening++;
    const window = await this.create(options).finally(() => this.opening--);
    await this.loadOrClose(window);
    return window;
  }

  /** A window that asks or tells something, with channels of its own. It doesn't keep the program alive. */
  async openBox(options: WindowOptions, handlers: Handlers): Promise<BrowserWindow> {
    const window = await this.create(options, handlers);
    await this.loadOrClose(window);
    return window;
  }

  /** Windows on their way count too. */
  get count(): number {
    return this.opening + [...this.all.values()].filter((window) => !this.boxes.has(window)).length;
  }

  async closeAll(): Promise<void> {
    await Promise.all([...this.all.values()].map((window) => window.close()));
    await (await this.process)?.ended;
  }

  kill(): void {
    this.process?.then((browser) => browser.kill()).catch(() => {});
  }

  async zoom(window: BrowserWindow, factor?: number): Promise<void> {
    const browser = await this.process;
    if (browser) await zoomPage(browser.pipe, window.windowId, factor);
  }

  private async loadOrClose(window: BrowserWindow): Promise<void> {
    try {
      await window.load();
    } catch (error) {
      await window.close();
      throw error;
    }
  }

  /** The window starts with an empty page that carries a mark, so that the right session is told from the others. */
  private async create(options: WindowOptions, handlers?: Handlers): Promise<BrowserWindow> {
    const mark = `corvane-window-${++this.lastMark}`;
    const title = encodeURIComponent(options.title.replaceAll('<', '&lt;'));
    const address = `data:text/html;charset=utf-8,<meta name=color-scheme content=dark><title>${title}</title><body id=${mark}>`;
    const attached = new Promise<Attached>((resolve) => this.expected.set(mark, resolve));
    const browser = await this.startBrowser(address);
    const { sessionId, targetInfo } = await Promise.race([
      attached,
      browser.ended.then(() => {
        throw new Error(`The browser ended before the window "${options.title}" opened.`);
      }),
    ]);
    const { pipe } = browser;
    const session = pipe.session(sessionId);
    const window = new BrowserWindow(options, session, pipe.browser, targetInfo.targetId, {
      ...this.host,
      call: async (caller, channel, values) =>
        handlers ? handlers[channel]?.(caller, ...values) : this.host.call(caller, channel, values),
    });
    this.all.set(sessionId, window);
    if (handlers) this.boxes.add(window);
    session.on('Page.windowOpen', ({ url }) => this.noticeOpened(url));
    await this.host.attachPage(session);
    await window.prepare();
    return window;
  }

  private async startBrowser(address: string): Promise<BrowserProcess> {
    const running = await this.process;
    if (running && this.all.size > 0) {
      running.openAnotherWindow(address);
      return running;
    }
    // Its last window is gone, so it is about to end and would take a new one along.
    await running?.ended;
    this.process = this.launch(address);
    this.process.catch(() => {
      this.process = undefined;
    });
    return this.process;
  }

  private async launch(address: string): Promise<BrowserProcess> {
    const started = await BrowserProcess.start(this.host.profileFolder, address);
    const { browser } = started.pipe;
    browser.on('Target.attachedToTarget', (event) => this.receive(started, event));
    browser.on('Target.detachedFromTarget', ({ sessionId }) => this.forget(started, sessionId));
    void started.ended.then(() => {
      this.process = undefined;
      for (const sessionId of [...this.all.keys()]) this.forget(started, sessionId);
    });
    await this.host.attach(browser);
    await browser.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true });
    return started;
  }

  private forget(browser: BrowserProcess, sessionId: string): void {
    browser.pipe.endSession(sessionId);
    const window = this.all.get(sessionId);
    if (!window) return;
    this.all.delete(sessionId);
    window.markClosed();
    if (!this.boxes.delete(window) && this.count === 0) this.host.lastClosed();
  }

  private receive(browser: BrowserProcess, event: Attached): void {
    const { url, type } = event.targetInfo;
    const mark = /corvane-window-\d+/.exec(url)?.[0] ?? '';
    const expect = this.expected.get(mark);
    if (expect && type === 'page') {
      this.expected.delete(mark);
      expect(event);
      return;
    }
    const session = browser.pipe.session(event.sessionId);
    if (type === 'page' && !url.startsWith('devtools:')) void this.redirect(browser, event);
    else session.send('Runtime.runIfWaitingForDebugger').catch(() => {});
  }

  private noticeOpened(url: string): void {
    const take = this.namelessWindows.shift();
    if (take) take(url);
    else this.openedAddresses.push(url);
  }

  private addressOfNext(): Promise<string> {
    const known = this.openedAddresses.shift();
    if (known !== undefined) return Promise.resolve(known);
    return new Promise((resolve) => this.namelessWindows.push(resolve));
  }

  /** An ordinary browser window never stays: its address goes where it belongs. */
  private async redirect(browser: BrowserProcess, event: Attached): Promise<void> {
    const { targetInfo, sessionId } = event;
    const address = targetInfo.openerId ? this.addressOfNext() : targetInfo.url;
    const { browser: session } = browser.pipe;
    const closing = session.send('Target.closeTarget', { targetId: targetInfo.targetId });
    // The page that opened it waits together with it.
    const resuming = browser.pipe.session(sessionId).send('Runtime.runIfWaitingForDebugger');
    await Promise.allSettled([closing, resuming]);
    this.host.openFromPage(await address);
  }
}
