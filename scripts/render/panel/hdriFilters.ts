/*
 * Narrows the catalogue by the chosen filters and formats slugs and file sizes for display.
 */
import type { HdriCatalogueEntry } from '../hdriCatalogue';

export type HdriFilters = Record<'categories' | 'resolutions' | 'tags', readonly string[]>;

const UNITS = ['Bytes', 'KB', 'MB', 'GB'];

/**
 * An entry must meet every chosen item, also within one group: with 2k and 4k chosen it needs both
 * files. An empty group lets everything pass.
 */
export function filterEntries(entries: readonly HdriCatalogueEntry[], filters: HdriFilters): HdriCatalogueEntry[] {
  return entries.filter(
    ({ categories, files, tags }) =>
      filters.categories.every((category) => categories.includes(category)) &&
      filters.resolutions.every((resolution) => resolution in files) &&
      filters.tags.every((tag) => tags.includes(tag)),
  );
}

/** "natural-light" reads "Natural Light". */
export const formatSlug = (slug: string) =>
  slug.replace('-', ' ').replace(/(?<=^| )./g, (first) => first.toUpperCase());

export function formatHdriFileSize(bytes: number, decimals = 2, keepsZeros = false): string {
  if (bytes < 1) return `0 ${UNITS[0]}`;
  // 1536 bytes give log2 of about 10.58, so power 1 and 1.5 KB. The cap keeps sizes beyond the
  // last unit in GB.
  const power = Math.min(UNITS.length - 1, Math.floor(Math.log2(bytes) / 10));
  const number = (bytes / 1024 ** power).toFixed(Math.max(0, decimals));
  return `${keepsZeros ? number : Number(number)} ${UNITS[power]}`;
}
