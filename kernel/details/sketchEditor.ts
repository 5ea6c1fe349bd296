import type { Vector3 } from 'three';
import type { ProfileEdge, ProfileGeometry } from '../geometry/contracts';
import { checkLastPrimitiveIntersection } from '../profile/crossings/lastPrimitive';
import { appendEdge, appendVertex } from '../profile/profileBuilder';
import type { MovedVertex } from './contracts';

/** Draws the sketch with nothing selected, ready to take the place of another. */
export function finishSketch(profile: ProfileGeometry): ProfileGeometry {
  const elements = [profile.getVertices(), profile.getEdges(), profile.getSplines(), profile.getArcs()];
  for (const element of elements.flat()) element._selected = false;
  profile.drawGeometry();
  profile.computeVertexRings();
  profile.computeBoundingBox();
  profile.computeBoundingSphere();
  return profile;
}

/** Collects new edges of a sketch, which itself stays as it is. */
export class SketchEditor {
  readonly #source: ProfileGeometry;
  readonly #places: Vector3[] = [];
  readonly #edges: [a: number, b: number, group: number][] = [];

  constructor(source: ProfileGeometry) {
    this.#source = source;
  }

  /** In the object's own space. */
  addVertex(place: Vector3): number {
    return this.#source.getVertexAmount() + this.#places.push(place) - 1;
  }

  addEdge(a: number, b: number, group: number): void {
    this.#edges.push([a, b, group]);
  }

  /** A copy with the new edges. They and all that they meet are cut at their crossings. */
  finish(): ProfileGeometry {
    const profile = this.#source.topologyClone();
    for (const place of this.#places) appendVertex(profile.getVertices(), place);
    for (const edge of this.#edges) {
      const [start, end] = edge;
      const isThere = ({ a, b }: ProfileEdge) => (a === start && b === end) || (a === end && b === start);
      if (start === end || profile.getEdges().some(isThere)) continue;
      appendEdge(profile.getEdges(), ...edge);
      checkLastPrimitiveIntersection(profile, 'edge', false, true);
      profile.computeVertexRings();
    }
    return finishSketch(profile);
  }

  /** With new vertices elsewhere: what the edges cross depends on where they run. */
  redraw = (moved: readonly MovedVertex[]): ProfileGeometry => {
    for (const { vertexId, place } of moved) this.#places[vertexId - this.#source.getVertexAmount()] = place;
    return this.finish();
  };
}
