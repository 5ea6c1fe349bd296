/** What a desktop program gets from the system it runs on. Another runtime can take this one's place behind it. */
export interface DesktopRuntime {
  readonly application: Application;
  readonly windows: Windows;
  readonly channels: Channels;
  readonly dialogs: Dialogs;
  readonly menu: ApplicationMenu;
  readonly clipboard: Clipboard;
  readonly links: Links;
  readonly instance: SingleInstance;
  readonly session: WebSession;
  readonly keepAwake: KeepAwake;
  readonly updater: Updater;
  readonly folders: Folders;
}

export interface RuntimeLog {
  info(...values: unknown[]): void;
  error(...values: unknown[]): void;
}

export interface RuntimeOptions {
  /** Also holds the browser's profile. */
  userDataFolder: string;
  /** Where the program's own files lie. */
  applicationFolder: string;
  log: RuntimeLog;
  /** The root of this program's own server, without a slash at the end. */
  localUrl: string;
  /** Stands in place of `localUrl` in an address that a page opens outside. */
  websiteUrl: string;
  /** Pages whose address begins so get a window of the program, without a bridge, when a page opens them. */
  ownPages: string;
  /** What a link starts in place of this process's script. */
  launcher: string | undefined;
}

/** Ends a subscription; a second call does nothing. */
export type Unsubscribe = () => void;

export interface Application {
  /** "Chromium=156.0.8078.159", for the user agent of the program's own requests. */
  readonly browserVersion: string;
  /**
   * Asks the listeners of `onQuitRequest`; unless one keeps the program alive, closes all windows and ends it. The
   * menu's Quit, Ctrl+C and the system's session end come here too, and so does the closing of the last window.
   */
  quit(): Promise<void>;
  /** The listener answers true to stay alive. It is not asked any more once no window is left. */
  onQuitRequest(listener: () => boolean): Unsubscribe;
  /** Runs last, just before the process ends. */
  onQuit(listener: () => void): Unsubscribe;
  /** Starts the program anew with the same arguments and ends this process; gives the instance lock back first. */
  relaunch(): Promise<never>;
}

export interface Size {
  width: number;
  height: number;
}

/**
 * What the page of a window sees of the program: one object with these members, in this order. A member either calls
 * a channel and returns the answer's promise, or subscribes listeners to the channels it names.
 */
export interface PageBridge {
  name: string;
  members: Record<string, { calls: string } | { listensTo: readonly string[] }>;
}

export interface WindowOptions {
  /** An address, or a page of the program's own as text (see `localPage`). */
  content: { url: string } | { html: string };
  title: string;
  size: Size | ((workArea: Size) => Size);
  /** Both true unless said otherwise. */
  resizable?: boolean;
  frame?: boolean;
  bridge?: PageBridge;
}

export interface DesktopWindow {
  /** Resolves when the window is gone, whoever closed it. */
  readonly closed: Promise<void>;
  readonly isClosed: boolean;
  /**
   * Sends a message to the page's listeners. Answers true once they have run, false when nothing listens, the page has
   * crashed or the window is gone; a page that hangs leaves the promise open.
   */
  send(channel: string, ...values: unknown[]): Promise<boolean>;
  /** While a listener is there, the user's closing is refused and handed to it. Reloads pass. */
  onCloseRequest(listener: () => void): Unsubscribe;
  /** The page is asked to make way. One that hangs never gets as far as a close request: `reacted` stays open then. */
  onLeaving(listener: (reacted: Promise<unknown>) => void): Unsubscribe;
  /** Closes without asking the page. */
  close(): Promise<void>;
  openDevTools(): Promise<void>;
}

export interface Windows {
  /**
   * Resolves when the page has loaded, or when the user has closed its window before that; rejects when the page can't
   * be loaded, with the window closed.
   */
  open(options: WindowOptions): Promise<DesktopWindow>;
}

/** Bytes that a page handed over: they stay with the browser until they are read, slice by slice. */
export interface PageBytes {
  readonly size: number;
  read(): AsyncIterable<Uint8Array>;
  /** Frees the bytes; who keeps them unread calls this too. */
  release(): void;
}

export type ChannelHandler = (window: DesktopWindow, ...values: unknown[]) => unknown;

export interface Channels {
  /**
   * Answers the calls of pages whose bridge names the channel. Bytes and blobs arrive as `PageBytes`. What the handler
   * throws rejects the page's promise, and so does a call that nobody handles.
   */
  handle(channel: string, handler: ChannelHandler): Unsubscribe;
}

export interface SaveDialogOptions {
  fileName: string;
  filter: { name: string; extension: string };
  button: string;
}

export interface MessageOptions {
  title: string;
  message: string;
  detail?: string;
  /** The last one also stands for closing the box. */
  buttons: readonly string[];
}

export interface Dialogs {
  /** The chosen path, or nothing when the user cancels. */
  save(options: SaveDialogOptions): Promise<string | undefined>;
  /** Writes beside the target and renames, so that a failure leaves an older file whole. */
  write(path: string, bytes: PageBytes): Promise<void>;
  /** The index of the pressed button. An open box doesn't keep the program alive. */
  message(options: MessageOptions): Promise<number>;
  error(title: string, message: string): Promise<void>;
}

export type MenuRole = 'quit' | 'resetZoom' | 'zoomIn' | 'zoomOut' | 'toggleFullScreen' | 'minimize';
export type MenuItem = { label: string; run(): void } | { role: MenuRole } | 'separator';

export interface ApplicationMenu {
  set(menus: readonly { label: string; items: readonly MenuItem[] }[]): void;
}

export interface Clipboard {
  writeText(window: DesktopWindow, text: string): Promise<void>;
}

export interface Links {
  /** Opens a web address in the system's browser; rejects with the reason when that fails. */
  open(url: string): Promise<void>;
  /** Asks to be the system's program for a scheme; false when the system keeps another one. */
  register(scheme: string): Promise<boolean>;
}

export interface SingleInstance {
  /** False when another process runs on the same user-data folder; that one gets these arguments. */
  request(args: readonly string[]): Promise<boolean>;
  release(): Promise<void>;
  /** The system's hand-over of an address on macOS arrives here too. */
  onSecondStart(listener: (args: readonly string[]) => void): Unsubscribe;
}

/** Headers that the browser writes over those of requests, or of their replies. */
export interface HeaderRule {
  /** Host names, on any port; without them every address. */
  hosts?: readonly string[];
  request?: Readonly<Record<string, string>>;
  reply?: Readonly<Record<string, string>>;
}

export interface RequestRules {
  /** Asked for anew before each page that a window loads from an address. */
  headers(): readonly HeaderRule[];
  /** What goes out as the origin where the browser names none. */
  missingOrigin: string;
  finished(request: { method: string; url: string; status: number; statusText: string }): void;
  failed(request: { method: string; url: string; error: string }): void;
}

export interface WebSession {
  /** For every request of every window and worker from now on. */
  setRules(rules: RequestRules): void;
  clearCache(): Promise<void>;
  /** Before the first window only. */
  clearServiceWorkers(): Promise<void>;
}

export interface KeepAwake {
  /** Holds off the system's sleep until the result is called. */
  start(): () => void;
}

export interface Updater {
  /** Checks the release at a feed location and reports through the listeners. */
  check(feed: string): void;
  onDownloaded(listener: () => void): Unsubscribe;
  onError(listener: (error: Error) => void): Unsubscribe;
  /**
   * Quits as `Application.quit` does and starts the new version whenever the program ends after this. A downloaded
   * update is installed at the program's end without it, too.
   */
  quitAndInstall(): void;
}

export interface Folders {
  readonly userData: string;
  readonly application: string;
  /** True for a program folder that was made by a release. */
  readonly isInstalled: boolean;
}
