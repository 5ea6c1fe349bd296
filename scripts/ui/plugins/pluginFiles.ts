import { Services } from '../../core/services';
import type { ApplicationPlugin } from './applicationPlugin';

const ABSOLUTE = 'https://';

/** Scripts of other origins run only when this setting lists their address with its integrity hash. */
function findIntegrity(url: string): string | undefined {
  if (new URL(url, location.href).origin === location.origin) return undefined;
  const { scripts } = Services.corvanePluginService.getPluginDefaultSettings('trustedPluginScripts') ?? {};
  const integrity = (scripts as Record<string, string> | undefined)?.[url];
  if (!integrity) throw new Error(`The script ${url} is not among the trusted ones, so it is not loaded.`);
  return integrity;
}

function append(element: HTMLScriptElement | HTMLLinkElement, failure: string): Promise<void> {
  return new Promise((resolve, reject) => {
    element.onload = () => resolve();
    element.onerror = () => {
      element.remove();
      reject(new Error(failure));
    };
    document.head.append(element);
  });
}

async function loadScript(url: string): Promise<void> {
  if ([...document.scripts].some((script) => script.src === new URL(url, location.href).href)) return;
  const integrity = findIntegrity(url);
  const script = document.createElement('script');
  script.async = true;
  script.src = url;
  if (integrity) {
    script.integrity = integrity;
    script.crossOrigin = 'anonymous';
  }
  await append(script, `failed to load script ${url}`);
}

export async function loadLibraries(plugin: ApplicationPlugin, libraries: readonly string[]): Promise<void> {
  for (const path of libraries) {
    await loadScript(path.startsWith(ABSOLUTE) ? path : plugin.getPluginFilePath(path));
  }
}

export async function loadServiceScript(plugin: ApplicationPlugin, serviceId: string, path: string): Promise<void> {
  if (Services.exists(serviceId)) return;
  await loadScript(path.includes(ABSOLUTE) ? path : plugin.getPluginFilePath(path));
}

export async function loadStyles(plugin: ApplicationPlugin, styles: readonly string[]): Promise<void> {
  for (const path of styles) {
    if (!path) throw new Error(`invalid the style path ${path}`);
    const url = path.startsWith(ABSOLUTE) ? path : plugin.getPluginFilePath(path);
    const { href } = new URL(url, location.href);
    if ([...document.styleSheets].some((sheet) => sheet.href === href)) continue;
    const link = document.createElement('link');
    link.rel = 'stylesheet';
    link.type = 'text/css';
    link.href = url;
    await append(link, `Failed to load CSS file ${url}`);
  }
}
