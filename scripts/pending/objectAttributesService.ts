/*
 * Keeps named attributes per object uuid in a map of maps and hands out rising version numbers.
 * Both live in the factory's closure, so they last as long as the service object and are not
 * written anywhere else.
 */
import { Services } from '../core/services';

/** What is known of an object beside the object itself, by its uuid. */
interface PendingObjectAttributes {
  setAttribute(uuid: string, name: string, value: unknown): void;
  getAttribute(uuid: string, name: string): unknown;
  addNewUuid(uuid: string): void;
  getNewVersionId(): number;
}

declare module '../core/services' {
  interface ServiceMap {
    objectAttributesService: PendingObjectAttributes;
  }
}

Services.addFactory('objectAttributesService', () => {
  const attributes = new Map<string, Map<string, unknown>>();
  let latestVersion = 0;
  // Finds or creates the inner map for a uuid. Storing a known map again is harmless, so adding
  // the same uuid twice keeps its attributes.
  const attributesOf = (uuid: string) => {
    const known = attributes.get(uuid) ?? new Map<string, unknown>();
    attributes.set(uuid, known);
    return known;
  };
  return {
    setAttribute: (uuid, name, value) => void attributesOf(uuid).set(name, value),
    // Reads the outer map directly so that a query does not create an entry. An unknown uuid, an
    // unknown name and a stored undefined or null all give null.
    getAttribute: (uuid, name) => attributes.get(uuid)?.get(name) ?? null,
    addNewUuid: (uuid) => void attributesOf(uuid),
    getNewVersionId: () => {
      // Numbers strictly increase even within one millisecond or when the clock steps back: with a
      // clock at 5, two calls give 5000 and 5001, and at 6 the next gives 6000.
      latestVersion = Math.max(Date.now() * 1000, latestVersion + 1);
      return latestVersion;
    },
  };
});
