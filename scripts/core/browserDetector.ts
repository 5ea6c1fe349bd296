export interface WebGLSupportLevel {
  none: boolean;
  experimental: boolean;
  webGL1: boolean;
  webGL2: boolean;
  highPrecisionShaders: boolean;
  level: number;
  name: string;
}

export interface WebGLRecord {
  generalSupport: boolean;
  supportLevel: WebGLSupportLevel;
  supportedFeaturesList: string[];
  supportForFeatures: Record<string, boolean>;
  /** When true, a mesh is drawn in segments that 16-bit indices can address. */
  requireSegmentalDraws: boolean;
  isFeatureSupported(name: string): boolean;
  createIndexBuffer(count: number): Uint16Array | Uint32Array;
  createIndexBufferFrom(indices: ArrayLike<number>): Uint16Array | Uint32Array;
}

/** What the editor knows about the browser and computer it runs on. */
export interface BrowserDetector {
  version: { engine: string; version: string };
  isVersionUnknown: boolean;
  isFirefox: boolean;
  isChrome: boolean;
  isEdge: boolean;
  isInternetExplorer: boolean;
  isSafari: boolean;
  isOpera: boolean;
  isOpenGLAvailable: boolean;
  webGL: WebGLRecord;
  getWebGLContextForCanvas(canvas: HTMLCanvasElement): WebGLRenderingContext | WebGL2RenderingContext | null;
  isTouchDevice: boolean;
  platformToken: string;
  platformModifierKey: 'command' | 'ctrl';
  osVersion: { productId: string; version: string };
  isOSUnknown: boolean;
  isOSWindows: boolean;
  isOSMacOSX: boolean;
  isOsAndroid: boolean;
  isOSiOS: boolean;
  userAgent: string;
  isWindows: boolean;
  isAndroid: boolean;
  isiOS: boolean;
  isMobile: boolean;
  environment: string | undefined;
  isCodeScrambled: string | undefined;
  isLocal: boolean;
  isDeployment: boolean;
  deploymentInformation: { deploymentVersion: string | undefined; deploymentDate: string | undefined };
  browserEngine: { productName: string; name: string; version: string };
  forceAdvancedLogging: boolean;
  ignoreCachingIssues: boolean;
  typedArraysEnabled: boolean;
  emulatedFromFunction: boolean;
  emulatedOfFunction: boolean;
  emulatedPerformance: boolean;
  /** Positive when the wheel turns away from the user. */
  computeMouseWheelPercentage(event: Event): number;
  useReversedMouseScroll: boolean;
  hasTimeoutsLimit: boolean;
  maxTimeouts: number;
  getTimestampFromDate(date?: Date): number;
  addAntiCacheTagToUrl(url: string): string;
  /** Runs the callback once the site has loaded, after those given before. */
  whenPageLoaded(callback: (detector: BrowserDetector) => void, onError?: (error: unknown) => void): void;
  canUseFullScreen(): boolean;
  activateFullScreen(): Promise<void>;
  deactivateFullScreen(): Promise<void>;
  getFullScreenElement(): Element | undefined;
  isFullscreenActive(): boolean;
  toggleFullScreen(): Promise<void>;
  /** Asks before the page is left, until the returned function is called. */
  blockPageUnloading(text?: string | (() => string)): () => void;
  unblockPageUnloading(): void;
  isPageUnloadingBlocked(): boolean;
}

declare module './services' {
  interface ServiceMap {
    browserDetector: BrowserDetector;
  }
}

declare module './root' {
  interface RootMembers {
    BrowserDetector: BrowserDetector;
  }
}
