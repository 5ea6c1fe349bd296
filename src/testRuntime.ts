import type { ChannelHandler, DesktopRuntime, DesktopWindow, WindowOptions } from '../platform/desktop/contracts';

/** What a test sees of a window, and what it can do to it as its user or page. */
interface TestWindow extends DesktopWindow {
  options: WindowOptions;
  messages: unknown[][];
  /** The user's way to close it. */
  askToClose(): void;
  /** How the page answers messages: heard, not heard, or never. */
  hears: boolean | 'hangs';
}

/** A desktop runtime without a screen. */
export class TestRuntime {
  readonly windows: TestWindow[] = [];
  readonly boxes: { title: string; message: string }[] = [];
  readonly opened: string[] = [];
  readonly handlers = new Map<string, ChannelHandler>();
  readonly secondStarts = new Set<(args: readonly string[]) => void>();
  readonly quitRequests = new Set<() => boolean>();
  readonly quits = new Set<() => void>();
  /** What the next message box is answered with. */
  answer = 0;
  isFirst = true;
  hasEnded = false;
  relaunches = 0;
  savedTo: string | undefined;

  get open(): string[] {
    return this.windows.filter((window) => !window.isClosed).map((window) => window.options.title);
  }

  call(channel: string, ...values: unknown[]): unknown {
    const handler = this.handlers.get(channel);
    const [window] = this.windows;
    if (!handler || !window) throw new Error(`Nobody handles ${channel}.`);
    return handler(window, ...values);
  }

  startAgain(...args: string[]): void {
    for (const listener of [...this.secondStarts]) listener(args);
  }

  async quit(): Promise<void> {
    if (this.hasEnded || [...this.quitRequests].some((listener) => listener())) return;
    this.hasEnded = true;
    for (const listener of this.quits) listener();
  }

  #createWindow(options: WindowOptions): TestWindow {
    const closeRequests = new Set<() => void>();
    let settle = () => {};
    const closed = new Promise<void>((resolve) => {
      settle = resolve;
    });
    const state = { isClosed: false };
    const close = async () => {
      if (state.isClosed) return;
      state.isClosed = true;
      settle();
      if (this.open.length === 0) await this.quit();
    };
    const messages: unknown[][] = [];
    const window: TestWindow = {
      options,
      messages,
      closed,
      hears: true,
      get isClosed() {
        return state.isClosed;
      },
      close,
      openDevTools: async () => {},
      askToClose() {
        if (closeRequests.size === 0) void close();
        for (const listener of closeRequests) listener();
      },
      onCloseRequest: (listener) => subscribe(closeRequests, listener),
      onLeaving: () => () => {},
      send(...message) {
        messages.push(message);
        return window.hears === 'hangs' ? new Promise(() => {}) : Promise.resolve(window.hears);
      },
    };
    return window;
  }

  readonly runtime: DesktopRuntime = {
    application: {
      browserVersion: 'Chromium=150.0',
      quit: () => this.quit(),
      onQuitRequest: (listener) => subscribe(this.quitRequests, listener),
      onQuit: (listener) => subscribe(this.quits, listener),
      relaunch: () => {
        this.relaunches++;
        return new Promise(() => {});
      },
    },
    windows: {
      open: async (options) => {
        const window = this.#createWindow(options);
        this.windows.push(window);
        return window;
      },
    },
    channels: {
      handle: (channel, handler) => {
        this.handlers.set(channel, handler);
        return () => void this.handlers.delete(channel);
      },
    },
    dialogs: {
      save: async () => this.savedTo,
      write: async (path) => {
        throw new Error(`${path} cannot be written.`);
      },
      message: async (box) => {
        this.boxes.push(box);
        return this.answer;
      },
      error: async (title, message) => void this.boxes.push({ title, message }),
    },
    menu: { set: () => {} },
    clipboard: { writeText: async () => {} },
    links: { open: async (url) => void this.opened.push(url), register: async () => true },
    instance: {
      request: async () => this.isFirst,
      release: async () => {},
      onSecondStart: (listener) => subscribe(this.secondStarts, listener),
    },
    session: { setRules: () => {}, clearCache: async () => {}, clearServiceWorkers: async () => {} },
    keepAwake: { start: () => () => {} },
    updater: { check: () => {}, onDownloaded: () => () => {}, onError: () => () => {}, quitAndInstall: () => {} },
    folders: { userData: '', application: '', isInstalled: false },
  };
}

function subscribe<Listener>(listeners: Set<Listener>, listener: Listener): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}
