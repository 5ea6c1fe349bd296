import { BufferAttribute, BufferGeometry } from 'three';
import { runInSlices } from '../../kernel/base/slices';
import { PointTable } from '../../kernel/base/weld';
import { makeRounding } from '../../libs/qeec/rounding';

const SLICE = 10_000;

/** The vertices of a geometry by their place: several where texture or colour changes abruptly. */
class VerticesByPlace {
  readonly #positions: ArrayLike<number>;
  readonly #points: PointTable;
  readonly #round: (coordinate: number) => number;
  readonly #firstOfPoint: Int32Array;
  readonly #next: Int32Array;

  private constructor(positions: ArrayLike<number>) {
    const count = positions.length / 3;
    this.#positions = positions;
    this.#points = new PointTable(count);
    this.#round = makeRounding(positions);
    this.#firstOfPoint = new Int32Array(count).fill(-1);
    this.#next = new Int32Array(count);
  }

  static async of(positions: ArrayLike<number>): Promise<VerticesByPlace> {
    const places = new VerticesByPlace(positions);
    await runInSlices(positions.length / 3, SLICE, (from, to) => {
      for (let vertex = from; vertex < to; vertex++) places.#add(vertex);
    });
    return places;
  }

  #add(vertex: number): void {
    const [x, y, z] = [this.#positions[vertex * 3], this.#positions[vertex * 3 + 1], this.#positions[vertex * 3 + 2]];
    const point = this.#points.add(this.#round(x), this.#round(y), this.#round(z));
    this.#next[vertex] = this.#firstOfPoint[point];
    this.#firstOfPoint[point] = vertex;
  }

  list(x: number, y: number, z: number): number[] {
    const vertices: number[] = [];
    const known = this.#points.find(this.#round(x), this.#round(y), this.#round(z));
    // Where simplifying would pinch the surface, it sets a few vertices a little apart.
    const point = known < 0 ? this.#findNearest(x, y, z) : known;
    for (let vertex = this.#firstOfPoint[point]; vertex >= 0; vertex = this.#next[vertex]) vertices.push(vertex);
    return vertices;
  }

  #findNearest(x: number, y: number, z: number): number {
    let nearest = 0;
    let least = Number.POSITIVE_INFINITY;
    for (let point = 0; point < this.#points.size; point++) {
      const at = this.#firstOfPoint[point] * 3;
      const [dx, dy, dz] = [this.#positions[at] - x, this.#positions[at + 1] - y, this.#positions[at + 2] - z];
      const distance = dx * dx + dy * dy + dz * dz;
      if (distance >= least) continue;
      least = distance;
      nearest = point;
    }
    return nearest;
  }
}

function pickVertices({ array, itemSize }: BufferAttribute, vertices: ArrayLike<number>): BufferAttribute {
  const picked = new Float32Array(vertices.length * itemSize);
  for (let at = 0; at < picked.length; at++) {
    picked[at] = array[vertices[Math.floor(at / itemSize)] * itemSize + (at % itemSize)];
  }
  return new BufferAttribute(picked, itemSize);
}

const LOOK = ['position', 'uv', 'color'];

function takeVertices(source: BufferGeometry, vertices: ArrayLike<number>): BufferGeometry {
  const geometry = new BufferGeometry();
  for (const name of LOOK.filter((known) => source.hasAttribute(known))) {
    geometry.setAttribute(name, pickVertices(source.getAttribute(name) as BufferAttribute, vertices));
  }
  return geometry;
}

/** Joins the corners at one place that also show the same point of the picture. */
export async function joinCorners(source: BufferGeometry): Promise<BufferGeometry> {
  const { position, uv } = source.attributes;
  const round = makeRounding(position.array);
  const [places, points] = [new PointTable(position.count), new PointTable(position.count)];
  const vertices = new PointTable(position.count);
  const firstOfPlace: number[] = [];
  const firstOfVertex: number[] = [];
  const placeOfVertex: number[] = [];
  const joined = new Uint32Array(position.count);
  const join = (at: number) => {
    const place = places.add(round(position.getX(at)), round(position.getY(at)), round(position.getZ(at)));
    if (place === firstOfPlace.length) firstOfPlace.push(at);
    joined[at] = vertices.add(place, points.add(uv.getX(at), uv.getY(at), 0), 0);
    if (joined[at] !== firstOfVertex.length) return;
    firstOfVertex.push(at);
    placeOfVertex.push(firstOfPlace[place]);
  };
  await runInSlices(position.count, SLICE, (from, to) => {
    for (let at = from; at < to; at++) join(at);
  });
  const index = source.index ? Uint32Array.from(source.index.array, (corner) => joined[corner]) : joined;
  const geometry = takeVertices(source, firstOfVertex).setIndex(new BufferAttribute(index, 1));
  // Only corners at exactly one place count as a seam; others would tear open.
  return geometry.setAttribute('position', pickVertices(position as BufferAttribute, placeOfVertex));
}

type Distance = (a: number, b: number) => number;

const nearest = (vertex: number, others: readonly number[], distance: Distance): number =>
  others.reduce((best, other) => (distance(vertex, other) < distance(vertex, best) ? other : best), others[0]);

/** One vertex for each corner, so that the triangle covers the least of the picture: it must not cross a seam. */
function chooseVertices([first, second, third]: readonly number[][], distance: Distance): number[] {
  let best: number[] = [];
  let least = Number.POSITIVE_INFINITY;
  for (const a of first) {
    const [b, c] = [nearest(a, second, distance), nearest(a, third, distance)];
    const size = distance(a, b) + distance(a, c) + distance(b, c);
    if (size >= least) continue;
    least = size;
    best = [a, b, c];
  }
  return best;
}

/** Simplifying keeps only the shape: the corners that are left get back the texture points and colours they had. */
export async function restoreLook(source: BufferGeometry, simplified: BufferGeometry): Promise<BufferGeometry> {
  if (!source.hasAttribute('uv') && !source.hasAttribute('color')) return simplified;
  const uvs = source.getAttribute('uv');
  const distance: Distance = (a, b) => (uvs ? Math.hypot(uvs.getX(a) - uvs.getX(b), uvs.getY(a) - uvs.getY(b)) : 0);
  const places = await VerticesByPlace.of(source.getAttribute('position').array);
  const { position } = simplified.attributes;
  const corners = simplified.index?.array ?? Uint32Array.from({ length: position.count }, (_, at) => at);
  const chosen = new Uint32Array(corners.length);
  const known: number[][] = [];
  const verticesAt = (vertex: number): number[] => {
    known[vertex] ??= places.list(position.getX(vertex), position.getY(vertex), position.getZ(vertex));
    return known[vertex];
  };
  await runInSlices(corners.length / 3, SLICE, (from, to) => {
    for (let at = from * 3; at < to * 3; at += 3) {
      const candidates = [0, 1, 2].map((corner) => verticesAt(corners[at + corner]));
      chosen.set(chooseVertices(candidates, distance), at);
    }
  });
  return takeVertices(source, chosen).setAttribute('position', pickVertices(position as BufferAttribute, corners));
}
