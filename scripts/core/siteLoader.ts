import { Services } from './services';

interface EmbeddedScript {
  url: string;
  success: true;
  alreadyPresent?: true;
}

/** Decides what the page loads and from where, before any application code exists. */
export interface SiteLoader {
  bootstrapWebsite(): Promise<void>;
  whenError(listener: (error: unknown) => void): void;
  broadcastError(error: unknown): void;
  whenSiteLoaded(callback: () => void): void;
  /** Expands "~website/", "~deployment/" and "~currentDeployment/"; other addresses count as the deployment's. */
  resolveDeploymentUrl(address: string): string;
  embedScriptByUrl(address: string): Promise<EmbeddedScript>;
  isScriptPresent(address: string): boolean;
  isDesktopApp(): boolean;
}

declare module './services' {
  interface ServiceMap {
    siteLoader: SiteLoader;
  }
}

const errorListeners: ((error: unknown) => void)[] = [];
const siteLoadedCallbacks: (() => void)[] = [];
let siteLoaded = false;

function websiteRoot(): string {
  return document.querySelector<HTMLMetaElement>('meta[name="X-REFERENCE-WEBSITE"]')?.content ?? '/';
}

function findScript(address: string): HTMLScriptElement | undefined {
  return [...document.head.querySelectorAll('script')].find((script) => script.getAttribute('src') === address);
}

function attachStyle(address: string): void {
  const link = document.createElement('link');
  link.rel = 'stylesheet';
  link.href = address;
  document.head.append(link);
}

const siteLoader: SiteLoader = {
  async bootstrapWebsite() {
    try {
      for (const style of siteLoaderScenario.styles) attachStyle(siteLoader.resolveDeploymentUrl(style));
      for (const script of siteLoaderScenario.scripts) {
        await siteLoader.embedScriptByUrl(siteLoader.resolveDeploymentUrl(script));
      }
      siteLoaded = true;
      for (const callback of siteLoadedCallbacks) callback();
    } catch (error) {
      siteLoader.broadcastError(error);
    }
  },
  whenError: (listener) => void errorListeners.push(listener),
  broadcastError(error) {
    for (const listener of errorListeners) listener(error);
  },
  whenSiteLoaded(callback) {
    if (siteLoaded) callback();
    else siteLoadedCallbacks.push(callback);
  },
  resolveDeploymentUrl(address) {
    if (/^https?:\/\//.test(address)) return address;
    if (address.startsWith('~website/')) return address.replace('~website/', websiteRoot());
    const deployment = `${websiteRoot()}app/deployments/${siteLoaderScenario.deploymentManifest.deploymentId}/`;
    return deployment + address.replace(/^~(currentDeployment|deployment)\//, '');
  },
  embedScriptByUrl(address) {
    if (findScript(address)) return Promise.resolve({ url: address, success: true, alreadyPresent: true });
    return new Promise((resolve, reject) => {
      const script = document.createElement('script');
      script.type = 'module';
      script.src = address;
      script.onload = () => resolve({ url: address, success: true });
      script.onerror = () => reject(new Error(`Unable to load script ${address}`));
      document.head.append(script);
    });
  },
  isScriptPresent: (address) => findScript(address) !== undefined,
  isDesktopApp: () => 'desktopBridge' in globalThis,
};

Services.addConstant('siteLoader', siteLoader);
