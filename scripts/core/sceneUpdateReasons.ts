/** Why the scene changed; listeners ask it what they need to refresh. */
export class SceneUpdateReason {
  readonly name: string;
  /** Whether the set of objects changed, and not only something about them. */
  readonly objectsCollectionAffected: boolean;

  constructor(name: string, objectsCollectionAffected: boolean) {
    this.name = name;
    this.objectsCollectionAffected = objectsCollectionAffected;
  }
}

export const SceneUpdateReasons = {
  ObjectAdded: new SceneUpdateReason('ObjectAdded', true),
  ObjectsAdded: new SceneUpdateReason('ObjectsAdded', true),
  VisibilityChange: new SceneUpdateReason('VisibilityChange', false),
} as const;
