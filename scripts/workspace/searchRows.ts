import type { SearchEntry } from './searchEntries';

const FAVORITES_SHOWN = 4;

/** A text with the part that was searched for. */
interface MarkedText {
  before: string;
  hit: string;
  after: string;
}

export interface SearchRow extends MarkedText {
  text: string;
  group: string;
  isTool: boolean;
  isRecent: boolean;
  isFavorite: boolean;
  isDisabled: boolean;
  featureId: string | undefined;
  /** None for the row that says that nothing was found. */
  entry: SearchEntry | undefined;
}

const contains = (text: string, word: string) => text.toLowerCase().includes(word.toLowerCase());

function markHit(text: string, word: string): MarkedText {
  const at = word ? text.toLowerCase().indexOf(word.toLowerCase()) : -1;
  if (at < 0) return { before: text, hit: '', after: '' };
  return { before: text.slice(0, at), hit: text.slice(at, at + word.length), after: text.slice(at + word.length) };
}

function makeRow(entry: SearchEntry, favorites: readonly string[], word = '', text = entry.name): SearchRow {
  const isDisabled = !entry.canUseNow();
  return {
    ...markHit(text, word),
    text,
    group: (isDisabled && entry.explain?.()) || entry.group,
    isTool: entry.tool !== undefined,
    isRecent: false,
    isFavorite: entry.featureId !== undefined && favorites.includes(entry.featureId),
    isDisabled,
    featureId: entry.featureId,
    entry,
  };
}

/** The entries whose name or other names hold the word: favourites first, and the other names by themselves. */
export function findRows(entries: readonly SearchEntry[], word: string, favorites: readonly string[], none: string) {
  const matches = entries.filter(({ name, aliases }) => [name, ...aliases].some((text) => contains(text, word)));
  if (matches.length === 0) {
    const nothing = { before: none, hit: '', after: '', text: none, group: '', featureId: undefined, entry: undefined };
    const row: SearchRow = { ...nothing, isTool: false, isRecent: false, isFavorite: false, isDisabled: false };
    return { main: [row], aliases: [] };
  }
  const main = matches.map((entry) => makeRow(entry, favorites, word));
  const nameFully = ({ name, group }: SearchEntry) =>
    group && matches.filter((entry) => entry.name === name).length > 1 ? `${name}, ${group}` : name;
  const aliases = matches.flatMap((entry) =>
    entry.aliases.map((alias) => ({ ...makeRow(entry, favorites, word, alias), group: nameFully(entry) })),
  );
  return { main: [...main.filter((row) => row.isFavorite), ...main.filter((row) => !row.isFavorite)], aliases };
}

/** What an empty field offers: some favourite tools, then those used last. */
export function suggestRows(
  entries: readonly SearchEntry[],
  favorites: readonly string[],
  recent: readonly string[],
): SearchRow[] {
  const chosen = entries.filter(({ featureId }) => featureId !== undefined && favorites.includes(featureId));
  const used = recent.flatMap((id) => entries.find(({ featureId }) => featureId === id) ?? []);
  return [
    ...chosen.slice(0, FAVORITES_SHOWN).map((entry) => makeRow(entry, favorites)),
    ...used.map((entry) => ({ ...makeRow(entry, favorites), isRecent: true })),
  ];
}
