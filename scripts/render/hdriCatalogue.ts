/*
 * Joins the web site's list of environment maps with the files the backend holds. `init` has to
 * finish before the lists and `findUrl` have anything to offer; `load` and `remove` then change
 * the backend's files and the installed names together. Both go through `#setInstalled`, which
 * renews the "downloaded" category and calls `onchange`.
 */
import { Services } from '../core/services';
import { decodeName, hdriFileName } from './backendNames';
import { HdriDownload } from './hdriDownload';
import type { RenderSession } from './renderSession';

declare module '../core/services' {
  interface ServiceMap {
    backendRenderer_hdriDataSource: typeof HdriCatalogue;
  }
}

export interface HdriCatalogueEntry {
  id: string;
  name: string;
  categories: string[];
  tags: string[];
  /** By resolution, such as "4k". */
  files: Record<string, { url: string; size: number }>;
}

const DOWNLOADED = 'downloaded';

/**
 * "sunset_4k" gives "sunset" and "4k". A name without such an ending is the id as a whole, with an
 * empty resolution.
 */
export function splitInstalledName(name: string): { id: string; resolution: string } {
  const [, id = name, resolution = ''] = /^(.+)_(\d+k)$/.exec(name) ?? [];
  return { id, resolution };
}

/**
 * Compares the leading numbers, so "2k" comes before "16k", which an order by text would reverse.
 */
export const byResolution = (one: string, other: string) => Number.parseInt(one, 10) - Number.parseInt(other, 10);

const onSite = (place: string) => new URL(place, Services.referencesManager.getReferences().hdriSiteUrl);

export const findPictureUrl = (id: string) => onSite(`/downloads/hdri/${encodeURIComponent(id)}.jpg`).href;

function findCatalogueUrl(): string {
  const { href, origin } = onSite('/downloads/hdri/data.json');
  // A catalogue on the page's own origin is read directly; one from elsewhere goes through the
  // fetch proxy.
  if (origin === location.origin) return href;
  return new URL(`/api/fetch?url=${encodeURIComponent(href)}`, Services.referencesManager.getReferences().fetchProxyUrl)
    .href;
}

function readEntries(bytes: Uint8Array): HdriCatalogueEntry[] {
  const members: Record<string, Partial<HdriCatalogueEntry>> = JSON.parse(new TextDecoder().decode(bytes));
  // Fields that an entry lacks get empty defaults, and its key serves as the name. The key is set
  // last, so it also wins over an `id` within the entry.
  return Object.entries(members)
    .map(([id, entry]) => ({ name: id, categories: [], tags: [], files: {}, ...entry, id }))
    .sort((one, other) => one.name.localeCompare(other.name));
}

/** The environment maps that the web site offers, and those of them that the backend has. */
export class HdriCatalogue {
  onchange: (() => void) | undefined;
  data: HdriCatalogueEntry[] = [];
  installed: string[] = [];
  readonly #session: Pick<RenderSession, 'listFiles' | 'updateHDRI' | 'deleteHDRI'>;

  constructor(session: Pick<RenderSession, 'listFiles' | 'updateHDRI' | 'deleteHDRI'>) {
    this.#session = session;
  }

  get categories(): string[] {
    // Taken out before sorting and added at the end, so it is listed last, and also when nothing
    // is installed.
    return [...this.#gather((entry) => entry.categories.filter((name) => name !== DOWNLOADED)).sort(), DOWNLOADED];
  }

  get tags(): string[] {
    return this.#gather((entry) => entry.tags).sort();
  }

  get resolutions(): string[] {
    return this.#gather((entry) => Object.keys(entry.files)).sort(byResolution);
  }

  async init(): Promise<void> {
    const entries = await new HdriDownload(findCatalogueUrl(), readEntries).when();
    const files = await new Promise<string[] | undefined>((resolve) => this.#session.listFiles(resolve));
    if (!files) throw new Error('The renderer did not list its files.');
    // Assigned only after both requests have succeeded, so a failure leaves the previous lists in
    // place.
    this.data = entries;
    this.installed = files
      .filter((file) => /_\d+k\.exr$/.test(file))
      .map((file) => decodeName(file.slice(0, -'.exr'.length)));
    this.#markDownloaded();
  }

  /** Where the catalogue offers the file of an installed name. */
  findUrl(name: string): string | undefined {
    const { id, resolution } = splitInstalledName(name);
    return this.data.find((entry) => entry.id === id)?.files[resolution]?.url;
  }

  load(name: string, address: string): HdriDownload<Uint8Array> {
    return new HdriDownload(onSite(address).href, (buffer) => {
      this.#session.updateHDRI({ name: hdriFileName(name), buffer });
      // `installed` is read when the download ends, not when it starts, so downloads that overlap
      // keep each other's names. The set prevents a duplicate when a map is loaded again.
      this.#setInstalled([...new Set([...this.installed, name])]);
      return buffer;
    });
  }

  remove(name: string): void {
    this.#session.deleteHDRI(hdriFileName(name));
    // Only this resolution goes: without "sunset_2k", an installed "sunset_4k" still keeps the
    // entry marked.
    this.#setInstalled(this.installed.filter((other) => other !== name));
  }

  #gather(read: (entry: HdriCatalogueEntry) => string[]): string[] {
    return [...new Set(this.data.flatMap(read))];
  }

  #setInstalled(names: string[]): void {
    this.installed = names;
    this.#markDownloaded();
    this.onchange?.();
  }

  #markDownloaded(): void {
    const ids = new Set(this.installed.map((name) => splitInstalledName(name).id));
    for (const entry of this.data) {
      // The old mark is removed first, so repeated calls neither pile up marks nor keep outdated
      // ones.
      entry.categories = entry.categories.filter((name) => name !== DOWNLOADED);
      if (ids.has(entry.id)) entry.categories.push(DOWNLOADED);
    }
  }
}

Services.addFactory('backendRenderer_hdriDataSource', () => HdriCatalogue);
