import { Vector3 } from 'three';
import { GrowingNumbers } from '../../base/growingNumbers';
import type { Geometry } from '../../geometry/contracts';
import { NO_ID } from '../../geometry/layout';
import { endsOfEdge } from '../../geometry/meshElements';

/** Vertices and how much each of them counts. */
export type Blend = readonly (readonly [vertex: number, weight: number])[];

const point = new Vector3();

/** The vertices of a mesh and those that a cut adds. The ones on an edge are shared by all faces beside it. */
export class CutVertices {
  readonly #positions: GrowingNumbers<Float64Array>;
  readonly #colors: GrowingNumbers<Float32Array> | undefined;
  readonly #onEdge = new Map<number, { share: number; vertex: number }[]>();

  /** Points closer than `near` are one. */
  constructor(
    readonly geometry: Geometry,
    readonly near: number,
  ) {
    const length = geometry.getVertexAmount() * 3;
    const colors = geometry.areVertexColorsUsed() ? geometry.getVertexColors() : null;
    this.#positions = new GrowingNumbers(geometry.backupVertexBuffer(), length);
    this.#colors = colors ? new GrowingNumbers(colors.slice(0, length), length) : undefined;
  }

  readonly positionOf = (vertex: number): Vector3 => new Vector3().fromArray(this.#positions.view(), vertex * 3);

  add(position: Vector3, blend: Blend): number {
    for (let axis = 0; axis < 3; axis++) {
      this.#positions.push(position.getComponent(axis));
      const colors = this.#colors;
      colors?.push(blend.reduce((sum, [vertex, weight]) => sum + colors.at(vertex * 3 + axis) * weight, 0));
    }
    return this.#positions.length / 3 - 1;
  }

  /** The vertex at that share of the way along an edge: an end, one that is there, or a new one. */
  divide(edge: number, share: number): number {
    const [a, b] = endsOfEdge(this.geometry, edge);
    const [from, to] = [this.positionOf(a), this.positionOf(b)];
    const inner = this.#onEdge.get(edge) ?? [];
    const stops = [{ share: 0, vertex: a }, { share: 1, vertex: b }, ...inner];
    const known = stops.find((stop) => Math.abs(stop.share - share) * from.distanceTo(to) < this.near);
    if (known) return known.vertex;
    const vertex = this.add(point.lerpVectors(from, to, share), [
      [a, 1 - share],
      [b, share],
    ]);
    this.#onEdge.set(
      edge,
      [...inner, { share, vertex }].sort((one, other) => one.share - other.share),
    );
    return vertex;
  }

  isDivided(edge: number): boolean {
    return this.#onEdge.has(edge);
  }

  /** From the edge's first vertex to its second. */
  along(edge: number): number[] {
    const [a, b] = endsOfEdge(this.geometry, edge);
    return [a, ...(this.#onEdge.get(edge) ?? []).map(({ vertex }) => vertex), b];
  }

  /** Hands over the vertices that the geometry's faces use, numbered in the order of their first use. */
  writeInto(geometry: Geometry): void {
    const faces = geometry.getFaces();
    const oldToNewVertex = new Int32Array(this.#positions.length / 3).fill(NO_ID);
    const positions = new GrowingNumbers(new Float64Array(this.#positions.length));
    const colors = new GrowingNumbers(new Float32Array(this.#colors?.length ?? 0));
    for (let at = 0; at < faces.length; at++) {
      const old = faces[at];
      if (old === NO_ID) continue;
      if (oldToNewVertex[old] === NO_ID) {
        oldToNewVertex[old] = positions.length / 3;
        for (let place = old * 3; place < old * 3 + 3; place++) {
          positions.push(this.#positions.at(place));
          if (this.#colors) colors.push(this.#colors.at(place));
        }
      }
      faces[at] = oldToNewVertex[old];
    }
    geometry.setVertices(positions.finish());
    geometry.setVertexColors(this.#colors && colors.finish());
    geometry.setVertexColorsUsed(this.#colors !== undefined);
  }
}
