import type { Vector3 } from 'three';
import type { ProfileGeometry } from '../geometry/contracts';
import { checkLastPrimitiveIntersection } from '../profile/crossings/lastPrimitive';
import { appendEdge, appendVertex } from '../profile/profileBuilder';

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

/** Works on a copy, so that a failure leaves the sketch as it is. */
export class SketchEditor {
  readonly profile: ProfileGeometry;

  constructor(source: ProfileGeometry) {
    this.profile = source.topologyClone();
  }

  /** In the object's own space. */
  addVertex(place: Vector3): number {
    return appendVertex(this.profile.getVertices(), place);
  }

  /** Cuts the new edge and all that it meets at their crossings. */
  addEdge(a: number, b: number, group: number): void {
    appendEdge(this.profile.getEdges(), a, b, group);
    checkLastPrimitiveIntersection(this.profile, 'edge');
    this.profile.computeVertexRings();
  }

  finish = (): ProfileGeometry => finishSketch(this.profile);
}
