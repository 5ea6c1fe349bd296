import { Vector3 } from 'three';
import { GrowingNumbers } from '../../base/growingNumbers';
import { runInSlices } from '../../base/slices';
import type { Geometry } from '../../geometry/contracts';
import { RenderAttribute } from '../../geometry/drawn/renderAttribute';
import type { IntersectionPlane } from '../../geometry/intersectionPlane';
import { BEHIND, findCut, IN_FRONT, NO_CORNER, P } from './cutTable';

const SLICE = 2500;
const BLENDED = ['position', 'normal', 'color', 'uv'];
const TRIANGLE = [0, 1, 2];

const point = new Vector3();

/** Writes the drawn triangles anew; each corner lies between two old ones. */
class DrawnCutter {
  readonly inside = new GrowingNumbers(new Uint8Array(0));
  readonly #geometry: Geometry;
  readonly #plane: IntersectionPlane;
  readonly #columns;
  readonly #sides = [0, 0, 0, NO_CORNER];
  readonly #distances = [0, 0, 0];

  constructor(geometry: Geometry, plane: IntersectionPlane) {
    this.#geometry = geometry;
    this.#plane = plane;
    this.#columns = BLENDED.map((name) => {
      const { array, itemSize } = geometry.getAttribute(name);
      return { name, array, itemSize, written: new GrowingNumbers(new Float32Array(array.length)) };
    });
  }

  /** What lies outside already needs no further cut. */
  add(triangle: number, isInside: boolean): void {
    if (isInside) this.#classify(triangle);
    const cut = isInside ? findCut(this.#sides) : undefined;
    if (!cut) {
      this.#addPiece(triangle, TRIANGLE, [], isInside && !this.#sides.includes(BEHIND));
      return;
    }
    for (const [index, piece] of cut.pieces.entries()) {
      this.#addPiece(triangle, piece, cut.crossings, (index === 0) === (cut.firstSide === IN_FRONT));
    }
  }

  finish(): void {
    const geometry = this.#geometry;
    const corners = this.inside.length * 3;
    const barycentric = new Uint8Array(corners * 3);
    for (let corner = 0; corner < corners; corner++) barycentric[corner * 3 + (corner % 3)] = 1;
    geometry.dispose();
    for (const { name, itemSize, written } of this.#columns) {
      geometry.setAttribute(name, new RenderAttribute(written.finish(), itemSize));
    }
    geometry.setAttribute('barycentric', new RenderAttribute(barycentric, 3));
    geometry.setAttribute('edgestates', new RenderAttribute(new Uint8Array(corners * 3), 3));
    geometry.setAttribute('selection', new RenderAttribute(new Uint8Array(corners), 1));
  }

  #classify(triangle: number): void {
    for (let corner = 0; corner < 3; corner++) {
      point.fromArray(this.#geometry.getPositions(), triangle * 9 + corner * 3);
      this.#sides[corner] = this.#plane.classifyPointSide(point);
      this.#distances[corner] = this.#plane.distanceToVector(point);
    }
  }

  #addPiece(
    triangle: number,
    places: readonly number[],
    crossings: readonly (readonly number[])[],
    isInside: boolean,
  ): void {
    for (let last = 2; last < places.length; last++) {
      this.#addCorner(triangle, places[0], crossings);
      this.#addCorner(triangle, places[last - 1], crossings);
      this.#addCorner(triangle, places[last], crossings);
      this.inside.push(isInside ? 1 : 0);
    }
  }

  #addCorner(triangle: number, place: number, crossings: readonly (readonly number[])[]): void {
    const from = place < P ? place : crossings[place - P][0];
    const to = place < P ? place : crossings[place - P][1];
    const share = from === to ? 0 : this.#distances[from] / (this.#distances[from] + this.#distances[to]);
    for (const { array, itemSize, written } of this.#columns) {
      for (let item = 0; item < itemSize; item++) {
        const start = array[(triangle * 3 + from) * itemSize + item];
        written.push(start + (array[(triangle * 3 + to) * itemSize + item] - start) * share);
      }
    }
  }
}

/**
 * Cuts what is drawn of a geometry and leaves its topology alone. Takes and answers per drawn triangle 1 when it lies
 * in front of all planes so far; without earlier planes all do.
 */
export async function cutDrawnTriangles(
  geometry: Geometry,
  plane: IntersectionPlane,
  inside: Uint8Array | undefined,
): Promise<Uint8Array> {
  const count = geometry.getPositions().length / 9;
  const cutter = new DrawnCutter(geometry, plane);
  const oldToNewTriangle = new Uint32Array(count + 1);
  await runInSlices(count, SLICE, (from, to) => {
    for (let triangle = from; triangle < to; triangle++) {
      cutter.add(triangle, inside?.[triangle] !== 0);
      oldToNewTriangle[triangle + 1] = cutter.inside.length;
    }
  });
  cutter.finish();
  const newCorner = (corner: number) => oldToNewTriangle[Math.min(corner / 3, count)] * 3;
  geometry.groups = geometry.groups.map((group) => {
    const start = newCorner(group.start);
    return { ...group, start, count: newCorner(group.start + group.count) - start };
  });
  return cutter.inside.finish();
}
