/*
 * Checks untyped data for the forms of profiles before it is used as such. Small predicates for
 * values, bounds and names combine into those for layers and lists. User profiles get a yes or no,
 * while a printer profile fails with an error that says which part is wrong.
 */
import { isRecord } from '../../kernel/base/isRecord';
import type { PrinterProfileData, UserProfileData } from './profileData';

const isMapOf = (map: unknown, isEntry: (entry: unknown) => boolean) =>
  isRecord(map) && Object.values(map).every(isEntry);
const isValue = (value: unknown) => ['number', 'boolean', 'string'].includes(typeof value);
const isBound = (bound: unknown) => bound === null || typeof bound === 'number';

const isNamed = (value: unknown): value is Record<string, unknown> =>
  isRecord(value) && typeof value['id'] === 'string' && typeof value['name'] === 'string';

/**
 * All four maps have to be there, though they may be empty. A lock is `true` or absent, never
 * `false`, because the editor goes by the presence of the key.
 */
const isLayer = (layer: unknown) =>
  isRecord(layer) &&
  isMapOf(layer['values'], isValue) &&
  isMapOf(layer['min'], isBound) &&
  isMapOf(layer['max'], isBound) &&
  isMapOf(layer['locked'], (lock) => lock === true);

/**
 * Ids must be unique, since a stored choice finds its profile by id. The entries are checked
 * first, as reading `id` from null would throw.
 */
const isSubProfileList = (list: unknown) =>
  Array.isArray(list) &&
  list.every((entry) => isNamed(entry) && isLayer(entry)) &&
  new Set(list.map(({ id }) => id)).size === list.length;

/**
 * An empty list fails, because the first entry is the fallback when an id is not found.
 */
export const isUserProfileList = (list: unknown): list is UserProfileData[] =>
  Array.isArray(list) && list.length > 0 && list.every((entry) => isNamed(entry) && isMapOf(entry['values'], isValue));

export function assertPrinterProfile(profile: unknown): asserts profile is PrinterProfileData {
  if (!isRecord(profile) || typeof profile['name'] !== 'string')
    throw new Error('it holds no printer profile with a name.');
  if (!isLayer(profile['defaultValues'])) throw new Error('its "defaultValues" lack values, min, max or locked.');
  for (const list of ['variance', 'quality', 'material']) {
    // Only `undefined` counts as absent; null fails like any other value that is no list.
    const mayBeAbsent = list !== 'variance' && profile[list] === undefined;
    if (!mayBeAbsent && !isSubProfileList(profile[list])) throw new Error(`its "${list}" is no list of profiles.`);
  }
}
