/*
 * Puts a new vertex where the pointer meets a line of a sketch. Preview and click find the place
 * through the same lookup, so the marker stands where the vertex will go. That place is in the
 * scene, while the edit that the desk runs takes it in the object's own space.
 */
import { Vector3 } from 'three';
import type { Profile } from '../geometry/contracts';
import { NO_ID } from '../geometry/layout';
import { placeInScene } from '../geometry/meshElements';
import { listLines, onlyLine, verticesOfLine } from '../region/elements';
import type { DetailHit, DetailHits, DetailsDesk, EditOperation } from './contracts';
import { toLocal } from './elements';
import { ADDING, computeVertexAlphaValue } from './meshAddVertex';
import { LEAST_DISTANCE } from './offsets';
import { GOOD, PLAIN } from './preview';
import { addVertexToProfileEdge, findLine, nameLine } from './sketchPoints';

/** Puts a vertex on an edge, a spline or an arc. */
export class ProfileAddVertex implements EditOperation {
  readonly #desk: DetailsDesk;
  readonly #object: Profile;

  constructor(desk: DetailsDesk, object: Profile) {
    this.#desk = desk;
    this.#object = object;
  }

  preview({ object: [hit] }: DetailHits): void {
    const found = hit && this.#find(hit);
    if (found) this.#desk.preview.showMarker(found.place, found.isExact ? GOOD : PLAIN);
  }

  stroke({ object: [hit] }: DetailHits): Promise<void> | undefined {
    const line = hit && findLine(hit);
    if (!line) return undefined;
    const found = this.#find(hit);
    if (!found) {
      // Only a line that was hit but has no free place gives a warning; a click beside all lines
      // ends silently above.
      this.#desk.warn('exists');
      return undefined;
    }
    const place = toLocal(this.#object, found.place);
    return this.#desk.run({
      work: 'adding',
      refusal: 'exists',
      lesson: { kind: 'click', point: found.place, data: { ...nameLine(line), alpha: found.alpha }, purpose: ADDING },
      edit: () => ({ profile: addVertexToProfileEdge(this.#object.geometry, line, place) }),
    });
  }

  /** Where on the line the vertex would go, in the scene; nothing at a vertex that is there. */
  #find(hit: DetailHit): { place: Vector3; isExact: boolean; alpha: number } | undefined {
    const { geometry } = this.#object;
    const line = findLine(hit);
    if (!line) return undefined;
    const [element] = listLines(geometry, onlyLine(line.kind, line.id));
    const places = verticesOfLine(element).map((vertex) => placeInScene(this.#object, vertex));
    // A curve takes the hit point as it is, provided it is at least 0.1 mm from each of the
    // curve's vertices. Its alpha is always 1 and measures nothing.
    if (line.kind !== 'edge') {
      const isFree = places.every((place) => place.distanceTo(hit.point) >= LEAST_DISTANCE);
      return isFree ? { place: hit.point, isExact: false, alpha: 1 } : undefined;
    }
    // A share that came with the hit goes first; otherwise it is worked out from the two ends. It
    // counts from the first end: 0.25 on an edge from x = 0 to x = 8 gives x = 2, and exactly 0.5
    // gets the color of an exact place.
    const alpha = hit.alphaData?.alpha ?? computeVertexAlphaValue(places[0], places[1], hit.point);
    if (alpha === undefined || alpha === NO_ID) return undefined;
    return { place: new Vector3().lerpVectors(places[0], places[1], alpha), isExact: alpha === 0.5, alpha };
  }
}
