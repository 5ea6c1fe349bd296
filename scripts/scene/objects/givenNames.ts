import type { SceneObject } from '../../../kernel/geometry/contracts';

export interface GivenName {
  readonly name: string;
}

const latest = new WeakMap<SceneObject, GivenName>();

/** Another record after each renaming, so that a tool sees whether its object was renamed meanwhile. */
export const readGivenName = (object: SceneObject): GivenName | undefined => latest.get(object);

export const noteGivenName = (object: SceneObject, name: string): unknown => latest.set(object, { name });
