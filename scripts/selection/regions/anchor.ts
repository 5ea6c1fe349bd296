import type { SceneObject } from '../../../kernel/geometry/contracts';

let generation = 0;

function readTopology({ geometry }: SceneObject): unknown[] {
  const elements = geometry.isMesh() ? geometry.getFaces() : geometry.getEdges();
  return [generation, elements, geometry.getEdgeAmount(), geometry.getVertexAmount()];
}

/** The object that some remembered ids belong to, for as long as they mean anything. */
export class Anchor<Target extends SceneObject> {
  #object: Target | undefined;
  #topology: unknown[] = [];

  /** Nothing once its topology has changed. */
  get object(): Target | undefined {
    const object = this.#object;
    return object && readTopology(object).every((value, at) => value === this.#topology[at]) ? object : undefined;
  }

  hold(object: Target | undefined): void {
    this.#object = object;
    this.#topology = object ? readTopology(object) : [];
  }

  /** Lets go, and answers what was held. */
  release(): Target | undefined {
    const { object } = this;
    this.hold(undefined);
    return object;
  }
}

/** For a topology that was changed in place. */
export function releaseAllAnchors(): void {
  generation++;
}
