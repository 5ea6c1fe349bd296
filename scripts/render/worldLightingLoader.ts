import type { WorldLighting } from './contracts';
import type { HdriCatalogue } from './hdriCatalogue';
import type { LoadingJob } from './hdriDownload';

const ended = (when: LoadingJob['when']): LoadingJob => ({ when, inProgress: () => false, abort() {} });

/** Fetches the environment map that a profile names, where the backend lacks it. */
export function worldLightingLoader(
  catalogue: HdriCatalogue,
  { world_lighting, hdri_id }: Partial<WorldLighting>,
): LoadingJob {
  if (world_lighting !== 'hdri' || !hdri_id) return ended(async () => {});
  if (catalogue.data.length > 0 && catalogue.installed.includes(hdri_id)) return ended(async () => {});
  const url = catalogue.findUrl(hdri_id);
  return url
    ? catalogue.load(hdri_id, url)
    : ended(() => Promise.reject(new Error(`The catalogue has no "${hdri_id}".`)));
}
