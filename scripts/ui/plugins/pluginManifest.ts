/*
 * Describes the sections of a plugin and converts their raw JSON into those shapes.
 * `SECTION_READERS` picks the reader by section name, and the readers differ in strictness:
 * dependencies, libraries, styles and services throw on a wrong outer shape, metadata and
 * dictionaries fall back to empty values, and hot keys report and drop single bad entries.
 * Variables, commands and menus pass through nearly unchanged, so their contents are still
 * unchecked when the installation gets them. Commands are flattened only then, by
 * `findCommandDefinitions`.
 */
import { isRecord } from '../../../kernel/base/isRecord';
import { readText } from '../../../kernel/base/readText';
import type { CodeReference, Condition, TextDefinition, TooltipCollection } from '../code/codeService';
import type { CommandDefinition } from '../commandsManager';

export interface PluginMetadata {
  id: string;
  name: string;
  description: string;
  version: string;
  preInstalled: boolean;
  author: { name?: string; url?: string; email?: string };
}

/**
 * The open index signature admits the updater and the refresh rule, each of which the installation
 * looks up under several alternative names.
 */
export interface PluginVariableDefinition {
  name?: string;
  id?: string;
  value?: unknown;
  [updaterOrRule: string]: unknown;
}

export interface MenuExtension {
  path: string;
  items: readonly object[];
}

export interface HotKeyDefinition {
  id?: string;
  /**
   * Both spellings are accepted, and an entry needs a non-empty value in at least one of them.
   */
  hotKey?: string;
  hotkey?: string;
  /** True takes the hot key's id. */
  command?: string | true;
  handler?: CodeReference;
  withParameters?: boolean;
  isMenuKey?: boolean;
  allowInInputs?: boolean;
  otherHotKeys?: readonly string[];
  context?: string;
  description?: TextDefinition;
  isEnabled?: Condition;
  messages?: TooltipCollection;
}

/** A dictionary's source: a file of the plugin, or the tree itself. */
type DictionarySource = string | object;

export interface DictionaryEntry {
  localeId: string;
  interfaceId: string;
  source: DictionarySource;
}

/** The sections of a plugin, as they are after loading. */
export interface PluginSections {
  metadata: PluginMetadata;
  dependencies: readonly string[];
  dictionaries: DictionaryEntry[];
  libraries: string[];
  services: Record<string, string>;
  styles: string[];
  UIVariables: readonly PluginVariableDefinition[] | Readonly<Record<string, PluginVariableDefinition>>;
  commands: readonly unknown[];
  menus: readonly Partial<MenuExtension>[];
  hotKeys: Map<string, HotKeyDefinition>;
  toolbars: Record<string, object>;
}

export type SectionName = keyof PluginSections;

function readMetadata(value: unknown): PluginMetadata {
  // Anything but a record is read as an empty one, so missing metadata gives an object with every
  // field filled instead of an error.
  const { id, name, description, version, preInstalled, author } = isRecord(value) ? value : {};
  return {
    id: readText(id),
    name: readText(name),
    description: readText(description),
    version: readText(version),
    preInstalled: id === 'core' || preInstalled === true,
    author: typeof author === 'string' ? { name: author } : isRecord(author) ? author : {},
  };
}

/**
 * A missing value throws as well, because `undefined` is no list.
 */
function readDependencies(value: unknown): readonly string[] {
  if (!Array.isArray(value)) throw new Error('plugins array is expected as dependencies');
  return value.map(String);
}

/**
 * Flattens locale, interface and source into one list. `{ en: { main: ['a.json', { ok: 'OK' }] }
 * }` gives two entries, both for 'en' and 'main', in the order of the sources. A level that is no
 * record adds nothing, but a source that is neither text nor record throws.
 */
function readDictionaries(value: unknown): DictionaryEntry[] {
  const entries: DictionaryEntry[] = [];
  for (const [localeId, interfaces] of Object.entries(isRecord(value) ? value : {})) {
    for (const [interfaceId, given] of Object.entries(isRecord(interfaces) ? interfaces : {})) {
      for (const source of Array.isArray(given) ? given : [given]) {
        if (typeof source !== 'string' && !isRecord(source)) {
          throw new Error(`Invalid dictionary data or reference${source}`);
        }
        entries.push({ localeId, interfaceId, source });
      }
    }
  }
  return entries;
}

function readServices(value: unknown): Record<string, string> {
  if (!isRecord(value)) throw new Error('Invalid section data for services');
  // A service whose path is empty or `null` is left out. The type guard tests only for a truthy
  // value, so a number would pass as a path.
  return Object.fromEntries(Object.entries(value).filter((entry): entry is [string, string] => Boolean(entry[1])));
}

function readTexts(value: unknown): string[] {
  if (!Array.isArray(value)) throw new Error('A list of paths is expected');
  return value.map(String);
}

/**
 * A single value becomes a list of one, and so does `undefined`. For commands that is harmless, as
 * the search below yields nothing for it.
 */
const toList = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : [value]);

/** An entry without a key, or without anything to do, is named and left out. */
function isUsableHotKey(id: string, { hotKey, hotkey, command, handler }: HotKeyDefinition): boolean {
  if (!(hotKey || hotkey)) globalThis.reportAppError(`invalid hotkey entry data ${id}`);
  else if (!command && !handler) {
    globalThis.reportAppWarning(`This hotkey is mis-configured. It is a bug: ${id}`);
  } else return true;
  return false;
}

/**
 * A list or a record is accepted; any other value gives an empty map. In a record the key is the
 * id, even if the entry has an `id` of its own.
 */
function readHotKeys(value: unknown): Map<string, HotKeyDefinition> {
  const hotKeys = new Map<string, HotKeyDefinition>();
  let count = 0;
  const add = (id: string, entry: HotKeyDefinition) => {
    // A later entry with the same id replaces the earlier one.
    if (isUsableHotKey(id, entry)) hotKeys.set(id, entry);
  };
  if (Array.isArray(value)) {
    for (const entry of value as HotKeyDefinition[]) {
      // Tests only that the property is present. An entry with an empty key gets past this, is
      // counted, and is then turned down by `isUsableHotKey`.
      if (!('hotKey' in entry || 'hotkey' in entry)) {
        globalThis.reportAppError('Skipped invalid hotkey entry ', entry);
        continue;
      }
      // Entries with an id are counted too, so a generated id shows the position among the entries
      // that have a key property. Of three such entries where only the second has an id, 'x', the
      // ids are 'hotKey1', 'x' and 'hotKey3'.
      count++;
      add(entry.id || `hotKey${count}`, entry);
    }
  } else if (isRecord(value)) {
    for (const [id, entry] of Object.entries(value)) add(id, entry as HotKeyDefinition);
  }
  return hotKeys;
}

function readToolbars(value: unknown): Record<string, object> {
  // A record without an `id` is taken to be keyed by toolbar id already. One with an `id` is a
  // single definition: `{ id: 'main' }` becomes `{ main: { id: 'main' } }`.
  if (isRecord(value) && !('id' in value)) return value as Record<string, object>;
  const definitions = toList(value).filter(isRecord);
  // If two definitions share an id, the last one stays.
  return Object.fromEntries(definitions.map((definition) => [String(definition['id']), definition]));
}

/** Turns each section's JSON, which comes from a file, into what the installation works on. */
export const SECTION_READERS: { readonly [Name in SectionName]: (value: unknown) => PluginSections[Name] } = {
  metadata: readMetadata,
  dependencies: readDependencies,
  dictionaries: readDictionaries,
  libraries: readTexts,
  services: readServices,
  styles: readTexts,
  UIVariables: (value) => value as PluginSections['UIVariables'],
  commands: toList,
  // Incomplete extensions are let through, which is why the type is partial; the installation
  // warns about them and skips them.
  menus: (value) => toList(value) as PluginSections['menus'],
  hotKeys: readHotKeys,
  toolbars: readToolbars,
};

/** Command definitions may be nested in lists and records of any depth. */
export function* findCommandDefinitions(value: unknown): Generator<CommandDefinition> {
  if (Array.isArray(value)) for (const item of value) yield* findCommandDefinitions(item);
  else if (isRecord(value)) {
    if (value['id']) yield value as unknown as CommandDefinition;
    else for (const item of Object.values(value)) yield* findCommandDefinitions(item);
  }
}
