import { Services } from '../../core/services';

/** What is known of objects beside the objects themselves, by uuid; it outlives them. */
interface ObjectAttributesService {
  setAttribute(uuid: string, name: string, value: unknown): void;
  /** Null when there is none. */
  getAttribute(uuid: string, name: string): unknown;
  addNewUuid(uuid: string): void;
  /** Larger than every number before, for versions of objects and of their geometries. */
  getNewVersionId(): number;
}

declare module '../../core/services' {
  interface ServiceMap {
    objectAttributesService: ObjectAttributesService;
  }
}

Services.addFactory('objectAttributesService', (): ObjectAttributesService => {
  const attributes = new Map<string, Map<string, unknown>>();
  let latest = 0;
  const attributesOf = (uuid: string) => {
    const known = attributes.get(uuid) ?? new Map<string, unknown>();
    attributes.set(uuid, known);
    return known;
  };
  return {
    setAttribute: (uuid, name, value) => void attributesOf(uuid).set(name, value),
    getAttribute: (uuid, name) => attributes.get(uuid)?.get(name) ?? null,
    addNewUuid: (uuid) => void attributesOf(uuid),
    getNewVersionId() {
      const now = Date.now();
      // A clock that is set back must not repeat a version: the change would look saved.
      latest = Math.max(latest + 1, 1000 * now);
      globalThis.skipAppLog(`Generated version id as a number ${latest} within ${now} time moment`);
      if (latest >= Number.MAX_SAFE_INTEGER) {
        globalThis.reportAppWarning(
          `Object or geometry version ${latest} is too big, more than ${Number.MAX_SAFE_INTEGER}`,
        );
      }
      return latest;
    },
  };
});
