import { delay } from '../delay';
import { isDiskFull, markFatal, retry } from '../retry';

const FILES_AT_ONCE = 8;
/** Lets the user see the full bar. */
const LAST_LOOK = 150;
const CHOICE_WITHOUT_BUTTON = 60_000;

interface BundleManifest {
  count: number;
  files: string[];
}

interface MediaCacheOptions {
  isDesktopApp: boolean;
  addAntiCacheToken(url: string): string;
}

const isLocal = (deploymentId: string) => deploymentId === 'local';

function manifestAddress(deploymentId: string): string {
  if (isLocal(deploymentId)) return '/local_manifests/deployment-bundle.json';
  const root = globalThis.pageContext?.environment === 'production' ? '' : '/staging';
  return `${root}/app/deployments/${deploymentId}/deployment-bundle.json`;
}

function readManifest(content: unknown): BundleManifest {
  const { count, files } = content as { count?: unknown; files?: unknown };
  if (typeof count !== 'number' || !Array.isArray(files)) throw new Error('The list of files to cache is damaged.');
  return { count, files: files.map((entry) => String(Array.isArray(entry) ? entry[0] : entry)) };
}

const findPart = (selector: string) => document.querySelector<HTMLElement>(selector);

/** The bar over the page while files are copied. */
class Progress {
  total = 100;
  #done = 0;

  show(): void {
    document.body.classList.add('showing-progress-modal');
    findPart('#cache-progress-modal')?.removeAttribute('hidden');
    this.#draw();
  }

  step(): void {
    this.#done++;
    this.#draw();
    this.nameFile('');
  }

  /** A file that will not come holds everything up for minutes: say which. */
  nameFile(address: string): void {
    const detail = findPart('#cache-progress-modal .cache-progress-detail');
    if (detail) detail.textContent = address && `Trying again: ${address}`;
  }

  #draw(): void {
    const bar = findPart('#cache-progress-modal [data-value]');
    if (!bar) return;
    const percent = Math.min(100, Math.ceil((this.#done / this.total) * 100));
    bar.dataset['value'] = String(percent);
    bar.style.width = `${percent}%`;
  }
}

function hideCachingProgress(): void {
  document.body.classList.remove('showing-progress-modal');
  findPart('#cache-progress-modal')?.setAttribute('hidden', '');
}

/** Without a choice the start ends here; with one, the promise waits until the user takes it. */
function showCachingFailure(): void;
function showCachingFailure(offer: 'ignore'): Promise<void>;
function showCachingFailure(offer?: 'ignore'): Promise<void> | undefined {
  document.body.classList.add('showing-progress-modal');
  const dialog = findPart('#cache-failure-modal');
  dialog?.removeAttribute('hidden');
  if (!offer) return undefined;
  dialog?.querySelector('.ignore-caching-issue')?.removeAttribute('hidden');
  return new Promise((resolve) => {
    const button = dialog?.querySelector('.ignore-caching-issue button');
    if (button) {
      button.addEventListener('click', () => resolve(), { once: true });
      return;
    }
    globalThis.reportAppWarning(
      'The caching issue ignore button not available. Just will ignore it after a minute of timer',
    );
    setTimeout(resolve, CHOICE_WITHOUT_BUTTON);
  });
}

function closeCachingFailure(): void {
  document.body.classList.remove('showing-progress-modal');
  findPart('#cache-failure-modal')?.setAttribute('hidden', '');
}

async function fetchFile(address: string, deploymentId: string, request = address): Promise<Response> {
  const response = await fetch(request);
  if (response.status === 200) return response;
  const about = `${address} not found in deployment ${deploymentId}`;
  if (response.status === 404) throw markFatal(new Error(`Required file ${about}`));
  if (response.status === 403) throw markFatal(new Error(`Access denied to a required file ${about}`));
  throw new Error(`Request to ${address} failed with invalid status for deployment ${deploymentId}`);
}

async function storeLocalManifest(cache: Cache, address: string): Promise<void> {
  const query = `?_t${Date.now().toString(36)}=local`;
  await retry(async () => {
    const response = await fetch(address + query, { cache: 'no-store' });
    if (response.status === 404) throw markFatal(new Error('Failed to fetch properly the bundle manifest'));
    if (response.status === 200) await retry(() => cache.put(address, response.clone()));
  });
}

async function fillCache(deploymentId: string, { addAntiCacheToken }: MediaCacheOptions): Promise<void> {
  const name = `cache_${deploymentId}`;
  const cache = await caches.open(name);
  const progress = new Progress();
  progress.show();
  const address = manifestAddress(deploymentId);
  if (isLocal(deploymentId)) await storeLocalManifest(cache, address);
  else await retry(async () => cache.put(address, await fetchFile(address, deploymentId)));
  const { count, files } = readManifest(await (await fetch(address)).json());

  const outdated = (await caches.keys()).filter((other) => other !== name);
  progress.total = count + 1 + outdated.length;
  for (const other of outdated) {
    await caches.delete(other);
    progress.step();
  }

  async function copy(file: string): Promise<void> {
    const request = isLocal(deploymentId) ? addAntiCacheToken(file) : file;
    await retry(async () => cache.put(file, await fetchFile(file, deploymentId, request)), {
      onRetry: () => progress.nameFile(file),
    });
    progress.step();
  }
  for (let start = 0; start < files.length; start += FILES_AT_ONCE) {
    await Promise.all(files.slice(start, start + FILES_AT_ONCE).map(copy));
  }
  await delay(LAST_LOOK);
  hideCachingProgress();
}

/**
 * Copies a newly installed deployment's media into the browser. True when done or not needed, false when the start
 * must end, nothing when it may go on without the cache.
 */
export async function cacheDeploymentMedia(
  deploymentId: string,
  options: MediaCacheOptions,
): Promise<boolean | undefined> {
  // Without a cache there is nothing to fill: the feature checks tell the user what the browser lacks.
  if (options.isDesktopApp || !globalThis.caches) return true;
  if (isLocal(deploymentId)) {
    try {
      await caches.delete(`cache_${deploymentId}`);
    } catch (error) {
      if (isDiskFull(error)) {
        const { name } = error as Error;
        globalThis.reportAppWarning(`The local media files caching not available - got error ${name}`);
        hideCachingProgress();
        showCachingFailure();
        return undefined;
      }
    }
  }
  try {
    await fillCache(deploymentId, options);
    return true;
  } catch (error) {
    globalThis.reportAppError(error);
    hideCachingProgress();
    if (!isDiskFull(error)) {
      showCachingFailure();
      return false;
    }
    globalThis.reportAppWarning(`Unable cache media files due to error: ${(error as Error).name}`);
    await showCachingFailure('ignore');
    closeCachingFailure();
    return undefined;
  }
}
