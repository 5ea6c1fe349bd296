import { Matrix4, type Vector3 } from 'three';
import { PairTable } from '../base/pairTable';
import { NearVertices } from '../drawing/nearVertices';
import type { ProfileGeometry } from '../geometry/contracts';
import { NEAR } from '../profile/crossings/edgeCrossings';
import { checkLastPrimitiveIntersection } from '../profile/crossings/lastPrimitive';
import { joins } from '../profile/edgePaths';
import { appendEdge, appendVertex } from '../profile/profileBuilder';
import type { MovedVertex, SketchEdit } from './contracts';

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

/** How many pairs of vertices have an edge; some sketches hold one twice. */
function countPairs(profile: ProfileGeometry): number {
  const pairs = new PairTable(profile.getEdgeAmount());
  for (const { a, b } of profile.getEdges()) if (a !== b) pairs.add(a, b);
  return pairs.size;
}

interface NewEdge {
  ends: [number, number];
  group: number;
  isSelected: boolean;
}

/** Collects new edges of a sketch, which itself stays as it is. */
export class SketchEditor {
  readonly #source: ProfileGeometry;
  readonly #places: Vector3[] = [];
  readonly #edges: NewEdge[] = [];

  constructor(source: ProfileGeometry) {
    this.#source = source;
  }

  /** In the object's own space. The id is for this editor only: each drawing joins the place to a vertex that is there. */
  addVertex(place: Vector3): number {
    return this.#source.getVertexAmount() + this.#places.push(place) - 1;
  }

  addEdge(a: number, b: number, group: number, isSelected = false): void {
    this.#edges.push({ ends: [a, b], group, isSelected });
  }

  /**
   * A copy with the new edges. They and all that they meet are cut at their crossings. Nothing when all of them lie on
   * edges that are there.
   */
  finish(): SketchEdit | undefined {
    const profile = this.#source.topologyClone();
    const ids = this.#placeVertices(profile);
    const selectedEdges: [number, number][] = [];
    for (const { ends, group, isSelected } of this.#edges) {
      const [start, end] = [ids[ends[0]], ids[ends[1]]];
      if (isSelected) selectedEdges.push([start, end]);
      if (start === end || profile.getEdges().some((edge) => joins(edge, start, end))) continue;
      appendEdge(profile.getEdges(), start, end, group);
      checkLastPrimitiveIntersection(profile, 'edge', false, true);
      profile.computeVertexRings();
    }
    if (countPairs(profile) <= countPairs(this.#source)) return undefined;
    return { profile: finishSketch(profile), selectedEdges, redraw: this.#redraw };
  }

  /** Answers where the vertices of the sketch, and then the new ones, are found. */
  #placeVertices(profile: ProfileGeometry): number[] {
    const vertices = profile.getVertices();
    const ids = [...vertices.keys()];
    const near = new NearVertices(vertices, new Matrix4());
    for (const place of this.#places) {
      const vertex = near.find(place, NEAR) ?? near.add(vertices[appendVertex(vertices, place)]);
      ids.push(vertex._ID);
    }
    return ids;
  }

  /** With new vertices elsewhere: what the edges cross depends on where they run. */
  #redraw = (moved: readonly MovedVertex[]): SketchEdit | undefined => {
    for (const { vertexId, place } of moved) this.#places[vertexId - this.#source.getVertexAmount()] = place;
    return this.finish();
  };
}
